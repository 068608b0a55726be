import { exhaustiveRecord, isSameJson, withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import type { ChannelClient } from '@/battle/channel'
import { createRoomLink } from '@/battle/roomLink'
import { flip } from '@/battle/sides'
import { BATTLE_READY_VP } from '@/w40k/data/missions'
import type { BattleRecord, DestroyedLogEntry, SecondaryEvent } from '../records'
import { secondaryTotal } from '../rules/cards/secondaryEvents'
import { editionOfRecord } from '../rules/formats/gameTypes'
import { LAST_ROUND } from '../rules/positions'
import { resultOf } from '../rules/results'
import { MAX_LEDGER_ENTRIES } from '../store/battleRecord'
import type { BattleStore } from '../store/battleStore'
import { asOpponentEntry, isFromOwnDevice, isOfThisBattle, withOpponentEntries } from './adopt'
import type { BattleEnding } from './messages'
import { readBattleEnding } from './readers'

// The phone that ends a linked battle first misses what the other player scores after that. So once a phone has ended
// the battle, it sends its player's final scores and log to the room, and adds the other player's to its record.

/** How long to wait for the other player to end the battle. */
const WAIT_MS = 60 * 60_000

const isMine = ({ side }: { side: string }) => side === 'me'

/** Points that the opponent has scored with their missions. */
function missionPoints(record: BattleRecord): number {
  const { primaryByRound, secondaryEvents = [] } = record
  const primary = (primaryByRound?.opponent ?? []).reduce((total, vp) => total + vp, 0)
  return primary + secondaryTotal({ edition: editionOfRecord(record), secondaryEvents }, 'opponent')
}

/** The opponent's other points, such as for a painted army. */
function otherPoints(record: BattleRecord, { battleReady }: BattleEnding): number {
  if (battleReady === undefined) return record.opponentScore - missionPoints(record)
  return battleReady ? BATTLE_READY_VP : 0
}

/** When the record's scores were last set. */
const timeOf = ({ scoredAt, createdAt }: BattleRecord): string => scoredAt ?? createdAt

/** This player's final scores and log, taken from the record. */
export const battleEndingOf = (record: BattleRecord): BattleEnding =>
  exhaustiveRecord<BattleEnding>({
    log: (record.cpLog ?? []).filter(isMine),
    secondaryEvents: (record.secondaryEvents ?? []).filter(isMine),
    primaryRounds: record.primaryByRound?.me ?? [],
    destroyedLog: (record.destroyedLog ?? []).filter(isMine),
    rounds: record.linkedRounds,
    battleReady: record.battleReady,
    conceded: record.conceded === 'me' || undefined,
    at: timeOf(record),
    isSettled: !record.awaitsOpponent || undefined,
  })

const hasRows = ({ log, secondaryEvents }: BattleEnding): boolean => log.length + secondaryEvents.length > 0

/** Adds the other player's final scores to the record. Rounds begun after the link had ended don't count. */
export function withEnding(record: BattleRecord, ending: BattleEnding): Partial<BattleRecord> {
  const last = Math.max(record.roundsPlayed ?? LAST_ROUND, ending.rounds ?? 0)
  const { primaryByRound = { me: [], opponent: [] }, secondaryEvents = [], cpLog = [] } = record
  const rounds = ending.primaryRounds.slice(0, last)
  const cards = ending.secondaryEvents
    .filter(({ roundDrawn }) => roundDrawn <= last)
    .map((card): SecondaryEvent => {
      const isLater = (card.roundScored ?? 0) > last
      return withFields(card, {
        side: 'opponent',
        ...(isLater && { roundScored: undefined, points: undefined }),
      })
    })
  const entries = ending.log.filter(({ round }) => round <= last).map(asOpponentEntry)
  const lost = ending.destroyedLog
    ?.filter(({ round }) => round <= last)
    .map((row): DestroyedLogEntry => ({ ...row, side: 'opponent', turn: flip(row.turn) }))
  const events = withOpponentEntries(secondaryEvents, cards)
  const scored = { primaryByRound: { ...primaryByRound, opponent: rounds }, secondaryEvents: events }
  const scores = {
    me: record.myScore,
    opponent: missionPoints({ ...record, ...scored }) + otherPoints(record, ending),
  }
  // Forget a concession that came from the other phone: that player can take it back.
  const known = record.followsOpponent === 'conceded' ? undefined : record.conceded
  const conceded = known ?? (ending.conceded && 'opponent')
  return {
    ...scored,
    followsOpponent: conceded === known ? true : 'conceded',
    roundsPlayed: last,
    opponentScore: scores.opponent,
    conceded,
    result: resultOf({ ...record, conceded }, scores),
    cpLog: withOpponentEntries(cpLog, entries).slice(-MAX_LEDGER_ENTRIES),
    destroyedLog: lost ? [...(record.destroyedLog ?? []).filter(isMine), ...lost] : record.destroyedLog,
  }
}

const isChanged = (record: BattleRecord, next: Partial<BattleRecord>): boolean =>
  (Object.keys(next) as (keyof BattleRecord)[]).some((field) => !isSameJson(record[field], next[field]))

export function createFinalScoreSync(store: BattleStore, client: ChannelClient) {
  const clientId = randomText(10)
  /**
   * Times of the scores that the other phone has confirmed. A battle can have several, since it can be resumed and
   * ended again.
   */
  const known = new Set<string>()
  /** By record: when the latest scores from the other phone were set. */
  const latest = new Map<string, string>()
  /** By record: when to stop waiting for the other phone, as a time of `performance.now()`. */
  const waits = new Map<string, number>()
  let record: BattleRecord | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  /**
   * Time left to wait for the other phone's final scores: an hour from the battle's end, even if the clock is changed
   * meanwhile. No time is left if the record is dated more than an hour into the past or future.
   */
  function leftFor({ id, createdAt }: BattleRecord): number {
    const now = performance.now()
    const age = Date.now() - Date.parse(createdAt)
    const until = waits.get(id + createdAt) ?? now + (Math.abs(age) < WAIT_MS ? WAIT_MS - age : 0)
    waits.set(id + createdAt, until)
    return until - now
  }

  function followNextRecord(): void {
    const { battles } = store.data.getState()
    const open = battles.filter((one) => one.roomCode && leftFor(one) > 0)
    record =
      open.find((one) => one.awaitsOpponent || !known.has(timeOf(one))) ??
      open.find(({ followsOpponent }) => followsOpponent)
    clearTimeout(timer)
    if (record) timer = setTimeout(followNextRecord, leftFor(record))
    room.follow(record?.roomCode)
    if (room.isJoined()) tellUnknown()
  }

  function tell(): void {
    if (record) room.send('ending', { ...battleEndingOf(record), _from: clientId })
  }

  /** Sends this player's final scores again, unless the other phone has confirmed them. */
  function tellUnknown(): void {
    if (record && !known.has(timeOf(record))) tell()
  }

  function learn(time: string): void {
    known.add(time)
    followNextRecord()
  }

  function hear(ending: BattleEnding): void {
    if (!record || isFromOwnDevice(record, ending) || !isOfThisBattle(record, ending)) return
    // Ignore the message if neither player has log entries: it may come from another window of this device.
    if (!hasRows(ending) && !hasRows(battleEndingOf(record))) return
    const { id, awaitsOpponent, followsOpponent } = record
    const { at = '', isSettled } = ending
    // Ignore an older message that arrives after a newer one.
    if (at && at < (latest.get(id) ?? '')) return
    latest.set(id, at)
    const next = withEnding(record, ending)
    if (awaitsOpponent || (followsOpponent && isChanged(record, next))) store.updateBattle(id, next)
    if (at) void store.saved().then(() => room.send('heard', { at }))
    if (at || !isSettled) return
    // Send our scores again: the other phone may have been away when they were corrected.
    tellUnknown()
    learn(timeOf(record))
  }

  const room = createRoomLink(client, {
    clientId,
    channelOf: (code) => `quorvel-ending-${code}`,
    events: { here: 'here', want: 'want' },
    about: () => ({}),
    isPeer: () => true,
    handlers: {
      ending(payload) {
        const ending = payload._from !== clientId && readBattleEnding(payload)
        if (ending) hear(ending)
      },
      heard({ at }) {
        if (record && at === timeOf(record)) learn(at)
      },
    },
    onWant: tell,
    onJoined: tell,
    onHere: tellUnknown,
  })
  const end = store.data.subscribe((now, before) => {
    if (now.battles !== before.battles) followNextRecord()
  })
  followNextRecord()

  return {
    stop(): void {
      end()
      clearTimeout(timer)
      room.follow(undefined)
    },
  }
}
