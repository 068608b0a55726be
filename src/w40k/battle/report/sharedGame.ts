/*
 * Turns a logged battle into the payload of a feed card, and turns a card, with or without the
 * author's full log, back into a record that the report can show. The card's record is the base,
 * and valid fields of the log are laid over it one by one, so damaged or missing data falls back
 * to the card. The result is settled last, from the merged values. `sharedWords` then words that
 * record for one reader, depending on whether they are its author. The spreads rely on
 * `withFields` leaving out undefined fields.
 */
import { withFields } from '@/basics/fields'
import { asGameResult, resultFromScores } from '@/basics/gameResult'
import { asRecord, finiteNumber, type UnknownRecord, type ValueCheck, within } from '@/basics/readers'
import type { BySide, Side } from '@/battle/sides'
import { playerLabel } from '@/community/labels'
import type { FeedItem } from '@/community/records'
import {
  gamePlaceText,
  readDate,
  readDetachments,
  readFactionId,
  readPointsLimit,
  readScore,
  readSide,
  readText,
  type SharedGamePayload,
  venueNameOf,
} from '@/community/sharedGames'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { dayOfTime } from '@/ui/dates'
import type { BattleRecord, SecondaryEvent } from '../records'
import { asGameType, isPatrolGame } from '../rules/formats/gameTypes'
import { RESULT_META } from '../rules/results'
import { isArmyChoicePick, isDestroyedLogEntry, isLedgerRow } from '../store/readers'

// Logged battles in the community's feed: what leaves the phone, and how others read it.

/**
 * Everything that a shared card says about a battle. The name of a known venue is left out, since it may be a private
 * home; the service has it.
 */
export const gamePayloadFor = (battle: BattleRecord): Partial<SharedGamePayload> =>
  withFields<Partial<SharedGamePayload>>({
    gameKey: battle.id,
    date: battle.date,
    result: battle.result,
    myScore: battle.myScore,
    opponentScore: battle.opponentScore,
    myFactionId: battle.myFactionId,
    myName: battle.myName || undefined,
    rosterName: battle.rosterName || undefined,
    myDetachments: battle.myDetachments?.length ? battle.myDetachments : undefined,
    opponentName: battle.opponentName || '',
    opponentFactionId: battle.opponentFactionId || undefined,
    opponentDetachments: battle.opponentDetachments?.length ? battle.opponentDetachments : undefined,
    pointsLimit: isPatrolGame(battle) ? undefined : battle.pointsLimit,
    primaryMission: battle.primaryMission || undefined,
    doubles: battle.doubles,
    venueName: battle.venueId ? undefined : battle.venueName || undefined,
    conceded: readSide(battle.conceded),
  })

// ---- Reading ----

/** The battle as far as the card describes it, in a form that the report can show. */
export const cardRecord = (card: SharedGamePayload, item: FeedItem): BattleRecord =>
  withFields<BattleRecord>({
    id: card.gameKey ?? item.id,
    date: card.date ?? dayOfTime(item.createdAt),
    completed: true,
    myName: card.myName,
    opponentName: card.opponentName ?? '',
    opponentFactionId: card.opponentFactionId ?? '',
    rosterName: card.rosterName ?? '',
    myFactionId: card.myFactionId ?? '',
    myDetachments: card.myDetachments,
    opponentDetachments: card.opponentDetachments,
    doubles: card.doubles || undefined,
    result: card.result,
    conceded: card.conceded,
    myScore: card.myScore,
    opponentScore: card.opponentScore,
    primaryMission: card.primaryMission ?? '',
    secondaryMission: '',
    pointsLimit: card.pointsLimit,
    createdAt: item.createdAt,
    updatedAt: item.createdAt,
  })

/**
 * Limits round numbers, the length of the primary lists and `roundsPlayed`.
 */
const MOST_ROUNDS = 8

/**
 * The range is checked before rounding: 1.5 becomes 2, but 8.2 is refused although it would round
 * to 8. Anything that is not a number fails the lower bound, which is what makes the cast valid.
 */
const readRound = (value: unknown): number | undefined =>
  finiteNumber(value) >= 1 && finiteNumber(value) <= MOST_ROUNDS ? Math.round(value as number) : undefined

/**
 * Both sides are always present in the result, with an empty list for one that is missing. A value
 * that is no record gives undefined, so the field is left out.
 */
function readPrimary(value: unknown): BySide<number[]> | undefined {
  const sides = asRecord(value)
  // A bad entry becomes 0 instead of being removed, so that the entries after it keep their
  // positions: [3.4, 'x'] is read as [3, 0].
  const points = (side: unknown) =>
    Array.isArray(side) ? side.slice(0, MOST_ROUNDS).map((entry) => Math.round(finiteNumber(entry))) : []
  return sides && { me: points(sides.me), opponent: points(sides.opponent) }
}

/**
 * Rebuilds each event from its checked fields, so unknown properties are not carried over.
 */
function readSecondaries(value: unknown): SecondaryEvent[] | undefined {
  if (!Array.isArray(value)) return undefined
  // The cut comes before the checks, so invalid entries count towards the 80. `place` is the index
  // in the original list, which keeps substitute ids distinct from each other even if entries are
  // dropped.
  return value.slice(0, 80).flatMap((entry, place) => {
    const event = asRecord(entry)
    const side = readSide(event?.side)
    const name = readText(event?.name, 80)
    const roundDrawn = readRound(event?.roundDrawn)
    // An event needs a side, a name and a valid round in which it was drawn. Returning an empty
    // list lets `flatMap` drop it without losing the rest. The other rounds and the points are
    // optional.
    if (!event || !side || !name || !roundDrawn) return []
    return withFields<SecondaryEvent>({
      id: readText(event.id, 64) ?? `s${place}`,
      side,
      name,
      roundDrawn,
      roundScored: readRound(event.roundScored),
      points: Number.isFinite(event.points) ? Math.round(event.points as number) : undefined,
      discarded: event.discarded === true || undefined,
      roundDiscarded: readRound(event.roundDiscarded),
    })
  })
}

/**
 * Filters first and cuts afterwards, so invalid rows do not use up the limit. Rows that pass are
 * kept as they are, which means `check` alone vouches for the type `T`. A value that is no array
 * gives undefined, not an empty log.
 */
const rows = <T>(value: unknown, check: ValueCheck, most: number): T[] | undefined =>
  Array.isArray(value) ? (value.filter(check).slice(0, most) as T[]) : undefined

/**
 * Only a finite number reaches `readScore`. Anything else gives undefined, so that the card's
 * score stays in place.
 */
const score = (value: unknown) => (Number.isFinite(value) ? readScore(value) : undefined)

/** The valid fields; anything missing or invalid is taken from the shared card instead. */
const readFields = (full: UnknownRecord): Partial<BattleRecord> =>
  withFields<Partial<BattleRecord>>({
    date: readDate(full.date),
    myName: readText(full.myName, 80),
    opponentName: readText(full.opponentName, 80),
    opponentFactionId: readFactionId(full.opponentFactionId),
    rosterName: readText(full.rosterName, 120),
    myFactionId: readFactionId(full.myFactionId),
    myDetachments: readDetachments(full.myDetachments),
    opponentDetachments: readDetachments(full.opponentDetachments),
    doubles: full.doubles === true || undefined,
    conceded: readSide(full.conceded),
    myScore: score(full.myScore),
    opponentScore: score(full.opponentScore),
    primaryMission: readText(full.primaryMission, 120),
    secondaryMission: readText(full.secondaryMission, 40),
    pointsLimit: readPointsLimit(full.pointsLimit),
    gameType: asGameType(full.gameType),
    myPartnerFactionId: readFactionId(full.myPartnerFactionId),
    opponentPartnerFactionId: readFactionId(full.opponentPartnerFactionId),
    opponentPrimaryMission: readText(full.opponentPrimaryMission, 120),
    twist: readText(full.twist, 120),
    firstTurn: readSide(full.firstTurn),
    defender: readSide(full.defender),
    roundsPlayed: Number.isFinite(full.roundsPlayed) ? within(full.roundsPlayed, 0, MOST_ROUNDS) : undefined,
    primaryByRound: readPrimary(full.primaryByRound),
    secondaryEvents: readSecondaries(full.secondaryEvents),
    cpLog: rows(full.cpLog, isLedgerRow, 3000),
    destroyedLog: rows(full.destroyedLog, isDestroyedLogEntry, 1000),
    armyChoices: rows(full.armyChoices, isArmyChoicePick, 400),
  })

/** The shared battle in full, as far as its author's log could be read. */
export function readSharedRecord(full: unknown, card: SharedGamePayload, item: FeedItem): BattleRecord {
  // The complete base record: every required field has a value here, which is why `readFields` may
  // return just a part.
  const record = cardRecord(card, item)
  const fields = asRecord(full)
  // With no readable log, the card's own result is kept and not worked out again.
  if (!fields) return record
  // The log's fields must come second to win over the card's. `notes` and other fields that
  // `readFields` does not name cannot get in this way.
  const battle = { ...record, ...readFields(fields) }
  // A valid result in the log comes first. Otherwise it follows from the merged scores and
  // concession, not from the card: with 84 from the card and 90 from the log, a card that says win
  // becomes a loss.
  const result =
    asGameResult(fields.result) ?? resultFromScores(battle.myScore, battle.opponentScore, battle.conceded)
  return { ...battle, result }
}

// ---- Texts ----

export interface SharedGameTexts {
  /** Whether the reader has shared the game. */
  own: boolean
  /** Name of the player who shared the game. */
  author: string
  /**
   * `left` is the side of the player who shared the game, which is `me` in the record, whoever is
   * reading. `right` is their opponent.
   */
  left: string
  right: string
  headline: string
  /**
   * The winning side, absent after a draw.
   */
  headlineSide?: Side
  concession?: string
  place?: string
  byline: string
  authorHandle?: string
  leftArmy: string
  rightArmy: string
}

/**
 * Applies to names in the headline alone; other texts show them in full.
 */
const LONGEST_SHORT_NAME = 12

/**
 * The ellipsis counts towards the limit, so a longer name keeps 11 characters.
 */
const shortForm = (name: string) =>
  name.length > LONGEST_SHORT_NAME ? `${cutText(name, LONGEST_SHORT_NAME - 1)}…` : name

/**
 * Results are stored from the author's point of view, so a win belongs to `me`. A draw has no
 * side, which makes the headline fall back to the plain result label.
 */
const SIDE_OF_RESULT = { win: 'me', loss: 'opponent', draw: undefined } as const

/**
 * Any visibility other than friends or club is described as shared with everyone.
 */
const byAudience = ({ visibility }: FeedItem): string => {
  if (visibility === 'friends') return tr('Shared with friends')
  return visibility === 'club' ? tr('Shared with a club') : tr('Shared with everyone')
}

/**
 * A venue's name is worded as "Played at The Bunker", while other place texts, such as the club
 * name Dojo, stand alone. An empty text becomes undefined so that the field is dropped.
 */
function placeOf(item: FeedItem): string | undefined {
  const place = gamePlaceText(item)
  return (venueNameOf(item) ? tr('Played at {venue}', { venue: place }) : place) || undefined
}

/** The texts that describe a shared game to its reader, who is called "You" if they have shared it themselves. */
export function sharedWords(
  item: FeedItem,
  battle: BattleRecord,
  viewerId: string | null | undefined,
  factionName: (id: string) => string | undefined,
): SharedGameTexts {
  // The first check keeps a reader without an id from ever counting as the author.
  const own = !!viewerId && viewerId === item.authorId
  const author = playerLabel({ displayName: item.authorName, username: item.authorHandle }, tr('A player'))
  // An empty name falls through to the faction, and an unknown faction to the general word.
  const opponent = battle.opponentName || factionName(battle.opponentFactionId) || tr('Opponent')
  // In doubles, the name recorded for the author's side replaces the author's own on the left. The
  // byline and the army label still use `author`.
  const left = own ? tr('You') : (battle.doubles && battle.myName) || author
  const right = own ? tr('Opponent') : opponent
  const headlineSide = SIDE_OF_RESULT[battle.result]
  // The author reads the label of their own result, such as VICTORY. Other readers would not know
  // whose victory is meant, so they are told who won, except after a draw.
  const outcome =
    own || !headlineSide
      ? tr(RESULT_META[battle.result].label)
      : tr('{name} won', { name: shortForm(headlineSide === 'me' ? left : right) })
  const gaveUp = (oppName: string) => tr('By concession: {oppName} conceded the battle.', { oppName })
  // The left side conceded. A reader who is the author is addressed directly; for others the left
  // name is filled in.
  const mine = () => (own ? tr('By concession: you conceded the battle.') : gaveUp(left))
  // `right` may hold a faction or a general word instead of a name. The army label uses it only if
  // a real opponent name exists, so NECRONS on the right still goes with "Opponent's army".
  const named = !battle.doubles && battle.opponentName && !own
  // `concession` stays undefined unless a side conceded, and is then dropped with the other
  // undefined fields.
  return withFields<SharedGameTexts>({
    own,
    author,
    left,
    right,
    headline: outcome.toUpperCase(),
    headlineSide,
    concession: battle.conceded && (battle.conceded === 'me' ? mine() : gaveUp(opponent)),
    place: placeOf(item),
    byline: own ? byAudience(item) : tr('Shared by {name}', { name: author }),
    authorHandle: own ? undefined : item.authorHandle,
    leftArmy: own ? tr('Your army') : tr('{v}’s army', { v: author }),
    rightArmy: named ? tr('{v}’s army', { v: right }) : tr('Opponent’s army'),
  })
}
