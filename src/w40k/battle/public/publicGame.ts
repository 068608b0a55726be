import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { GameSource, GameStatsRow, ScoredSecondary } from '@/events/gameStats'
import { EVENT_KIND_LABEL, type EventKind } from '@/events/kinds'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { ArchivedList } from '@/w40k/lists/archive'
import type { BattleRecord } from '../records'
import { isFreeSecondary } from '../rules/cards/secondaryEvents'
import { editionOfRecord, isKotcGame, isPatrolGame } from '../rules/formats/gameTypes'

// Converts a logged battle to a row of the public statistics, in which its player is side A.

const isEventKind = (kind: string | undefined): kind is EventKind =>
  kind !== undefined && Object.hasOwn(EVENT_KIND_LABEL, kind)

/** Whether the public statistics count the battle. King of the Colosseum is a game of its own, and isn't counted. */
export const entersPublicStats = (battle: BattleRecord): boolean =>
  battle.myFactionId !== '' && !isKotcGame(battle)

function sourceOf(battle: BattleRecord): GameSource {
  if (isEventKind(battle.eventKind)) return battle.eventKind
  if (battle.doubles) return 'doubles'
  return isPatrolGame(battle) ? 'combat-patrol' : 'personal'
}

/** Identifies the game. Both phones of a linked game get the same key. */
export const gameKeyFor = ({ id, roomCode, startedOn, date }: BattleRecord): string =>
  roomCode ? `room:${roomCode}:${startedOn ?? date}` : `solo:${id}`

/** The side's scored cards; undefined if the points were entered without cards. */
function secondariesOf({ secondaryEvents }: BattleRecord, side: Side): ScoredSecondary[] | undefined {
  if (!secondaryEvents?.length) return undefined
  return secondaryEvents.flatMap(({ side: whose, name, roundScored, discarded, points = 0 }) =>
    whose === side && roundScored !== undefined && !discarded && !isFreeSecondary(name)
      ? [{ name, round: roundScored, points }]
      : [],
  )
}

const RESULTS = { win: 'a', loss: 'b', draw: 'draw' } as const
const SIDES = { me: 'a', opponent: 'b' } as const

/** The battle's row in the public statistics, still without the lists. Names players only in event games. */
export const toStatsRow = (battle: BattleRecord): GameStatsRow =>
  withFields<GameStatsRow>({
    source: sourceOf(battle),
    edition: editionOfRecord(battle) ?? EDITION_IF_UNNAMED,
    pointsLimit: battle.pointsLimit,
    factionA: battle.myFactionId,
    detachmentsA: battle.myDetachments?.length ? battle.myDetachments : (battle.myList?.detachments ?? []),
    factionB: battle.opponentFactionId || undefined,
    detachmentsB: battle.opponentDetachments ?? [],
    scoreA: battle.myScore,
    scoreB: battle.opponentScore,
    missionA: battle.primaryMission || undefined,
    missionB: battle.opponentPrimaryMission || battle.primaryMission || undefined,
    result: RESULTS[battle.result],
    conceded: battle.conceded && SIDES[battle.conceded],
    playedOn: battle.date,
    gameKey: gameKeyFor(battle),
    completed: battle.completed === true,
    roundsPlayed: battle.roundsPlayed,
    primaryRoundsA: battle.primaryByRound?.me,
    primaryRoundsB: battle.primaryByRound?.opponent,
    secondariesA: secondariesOf(battle, 'me'),
    secondariesB: secondariesOf(battle, 'opponent'),
    ...(isEventKind(battle.eventKind) && {
      playerA: battle.myName || undefined,
      playerB: battle.opponentName || undefined,
      eventName: battle.eventName || undefined,
    }),
  })

/** The opponent's list, unless a friend has shared it: then it isn't the player's to publish. */
export const opponentListToPublish = (battle: BattleRecord): ArchivedList | undefined =>
  battle.opponentListPrivate ? undefined : battle.opponentList
