/*
 * Makes records of finished battles, keeps them small, repairs them when they are read back, and
 * works out statistics from them. Units and log lines pass through `hh3RecordDetail` into a
 * record, both at first and when late changes arrive, while battles entered by hand have neither.
 * Scores, armies and partners are stored in order of side number, and `mySide` tells which is the
 * player's; the fields named `my` and `their` are relative to the player and have to be swapped
 * when the side changes. The statistics go through `victoryPointsOf` and `listsOf`, which
 * translate between the two.
 */
import { exhaustiveRecord, withFields } from '@/basics/fields'
import { type GameResult, resultFromScores } from '@/basics/gameResult'
import { groupBy } from '@/basics/grouping'
import {
  asRecord,
  asText,
  isListOf,
  isNumber,
  isPairOf,
  isText,
  rowOf,
  type UnknownRecord,
} from '@/basics/readers'
import {
  type FieldRulesOf,
  isOneOf,
  LONG_AGO,
  optionalField,
  repairedRecord,
  requiredField,
} from '@/basics/repaired'
import { trk } from '@/i18n/tr'
import { HH3_ALLEGIANCES, type HH3Allegiance, type HH3Data } from '../../data/records'
import { detLegion, unitOfFill } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import { isHH3DoublesPartner } from '../../lists/savedForces'
import { fillsInSlotOrder } from '../../lists/slots'
import { unitCost } from '../../lists/unitCost'
import { endingOf } from '../battleRecord'
import {
  type BothSides,
  type HH3BattleRecord,
  type HH3BattleSession,
  type HH3NewBattleRecord,
  type HH3RecordUnit,
  type HH3Side,
  otherSide,
  unitKey,
} from '../records'
import { withoutRepeatedCorrections } from '../session'
import { unitConditionOf } from '../units'

// Records of finished battles, including those that were played without the app.

/** How many of the newest records keep their armies and their log. */
export const HH3_DETAIL_KEPT = 12
/** How many lines of a battle's log are kept. */
export const HH3_LOG_KEPT = 200

/* ---- From a battle played in the app ---- */

/** The units of both sides as they were at the end. */
export function hh3LoggedArmies(
  data: HH3Data,
  forces: BothSides<HH3Roster>,
  isDestroyed: (side: HH3Side, detachmentKey: string, slotKey: string) => boolean,
): BothSides<HH3RecordUnit[]> {
  // Keeps the slot order of the battle, since units of the same name are numbered by their place
  // in the list.
  const unitsOf = (side: HH3Side): HH3RecordUnit[] =>
    forces[side].detachments.flatMap((detachment) =>
      fillsInSlotOrder(data, forces[side], detachment).flatMap((fill) => {
        const unit = unitOfFill(data, fill)
        // A fill whose unit isn't in the data is left out, so the list can be shorter than the
        // detachment.
        if (!unit) return []
        // Name and points are copied, so the record can be shown without looking the unit up
        // again. `destroyed` is either true or undefined, never false.
        return exhaustiveRecord<HH3RecordUnit>({
          key: unitKey(side, detachment.key, fill.slotKey),
          name: unit.name,
          points: unitCost(unit, fill.config),
          factionId: fill.factionId,
          unitId: unit.id,
          legion: detLegion(forces[side], detachment),
          destroyed: isDestroyed(side, detachment.key, fill.slotKey) || undefined,
        })
      }),
    )
  // The place in the pair is the side number, not mine and theirs, so a record can change sides
  // without touching its armies.
  return [unitsOf(0), unitsOf(1)]
}

type Detail = Pick<HH3BattleSession, 'log' | 'turn'> & { armies: BothSides<HH3RecordUnit[]> }

/**
 * The repeated corrections have to go before the cut: the other way round, they would use up some
 * of the 200 lines and leave fewer. Of 350 lines without repeats, the last 200 stay.
 */
export const hh3RecordDetail = ({ armies, log, turn }: Detail) => ({
  armies,
  log: withoutRepeatedCorrections(log).slice(-HH3_LOG_KEPT),
  turn: { reached: turn.battleTurn, of: turn.totalTurns },
})

/**
 * Updates a record with all that both players have entered, up to the moment when the last of them ended the battle.
 */
export function withFinalBattleState(record: HH3BattleRecord, session: HH3BattleSession): HH3BattleRecord {
  const { mission, log, turn } = session
  // Units without a key can't be looked up in the session and stay as they are. For the others the
  // mark is set anew, so a unit that is no longer destroyed loses it. The result is undefined if
  // the record has no armies.
  const armies = record.armies?.map((units) =>
    units.map((unit) =>
      unit.key === undefined
        ? unit
        : withFields(unit, { destroyed: unitConditionOf(session, unit.key).destroyed || undefined }),
    ),
  ) as HH3BattleRecord['armies']
  // Score and ending are always brought up to date. Log and turn only follow if the record still
  // has its armies; otherwise a record that has been cut down would get its log back.
  return withFields(record, {
    vp: mission.vp,
    ...endingOf(session),
    ...(armies && hh3RecordDetail({ armies, log, turn })),
  })
}

/**
 * Drops the armies and logs of all but the newest records, which come first. Returns the same list if there is nothing
 * to drop.
 */
export function capHH3Detail(records: readonly HH3BattleRecord[]): readonly HH3BattleRecord[] {
  // Goes by the place in the list, so the newest have to come first: place 12, the thirteenth
  // record, is the first to lose anything. One that has nothing left to drop isn't heavy.
  const isHeavy = ({ armies, log }: HH3BattleRecord, place: number) =>
    place >= HH3_DETAIL_KEPT && (armies !== undefined || log !== undefined)
  if (!records.some(isHeavy)) return records
  // Score, turn and partners stay, so the statistics come out the same for a record that has been
  // cut down.
  return records.map((record, place) =>
    isHeavy(record, place) ? withFields(record, { armies: undefined, log: undefined }) : record,
  )
}

/** The record from the view of the player on this side. */
export function recordFromSide(record: HH3BattleRecord, side: HH3Side): HH3BattleRecord {
  // Without this check, a record that is already on the right side would have its names and
  // legions swapped.
  if (record.mySide === side) return record
  const { firstTurn, clock } = record
  // `vp`, `armies` and `partners` go by side number, so changing `mySide` is enough for them: [14,
  // 9] turns from 14 to 9 into 9 to 14. Switching back restores the fields, and one that is
  // undefined on one side ends up undefined on the other.
  return withFields(record, {
    mySide: side,
    myForceName: record.theirForceName,
    theirForceName: record.myForceName,
    myLegion: record.theirLegion,
    theirLegion: record.myLegion,
    myAllegiance: record.theirAllegiance,
    theirAllegiance: record.myAllegiance,
    firstTurn: firstTurn && (firstTurn === 'me' ? 'them' : 'me'),
    clock: clock && { me: clock.opponent, opponent: clock.me },
  })
}

/* ---- Entered by hand ---- */

export interface HH3LogForm {
  date: string
  pointsLimit: number
  missionId: string
  /**
   * As entered, so it may be negative, a fraction or not a number; `points` puts that right.
   */
  myVp: number
  theirVp: number
  myForceName: string
  myLegion?: string
  myAllegiance?: HH3Allegiance
  /**
   * May be blank, in which case the legion or a general name takes its place.
   */
  opponentName: string
  theirLegion?: string
  theirAllegiance?: HH3Allegiance
  /**
   * If it is left open, the battle is missing from the statistics by first turn.
   */
  firstTurn?: 'me' | 'them'
}

/**
 * Whole points, rounded down and never below 0: 7.9 gives 7, while -3, NaN and Infinity give 0.
 */
const points = (vp: number): number => (Number.isFinite(vp) && vp > 0 ? Math.floor(vp) : 0)

/**
 * Makes the record of a battle entered by hand. `nobody`: the opponent's name if neither a name nor a legion was
 * entered.
 */
export function loggedGameRecord(
  form: HH3LogForm,
  legionName: (id: string) => string,
  nobody: string,
): HH3NewBattleRecord {
  // These three are taken out because the record holds them in another form; the rest of the form
  // goes into it unchanged.
  const { myVp, theirVp, opponentName, ...kept } = form
  const theirs = form.theirLegion ? legionName(form.theirLegion) : nobody
  // The player is put on side 0, so the pair starts with the player's points. What follows `kept`
  // wins over fields of the same name in the form.
  return withFields<HH3NewBattleRecord>({
    ...kept,
    vp: [points(myVp), points(theirVp)],
    mySide: 0,
    theirForceName: opponentName.trim() || theirs,
    completed: true,
    logged: true,
  })
}

/* ---- Reading stored records ---- */

const isUnit = rowOf({ name: isText, points: isNumber, factionId: isText, unitId: isText })
const isFlag = (value: unknown) => typeof value === 'boolean'

/**
 * The second argument of a required field replaces a value that fails its check. `vp` is optional
 * on purpose: a made-up 0 to 0 would count as a draw, whereas a record without a score is left out
 * of the statistics. The id isn't listed, since `readRecord` checks it first.
 */
const RECORD: FieldRulesOf<HH3BattleRecord, 'id'> = {
  createdAt: requiredField(isText, LONG_AGO),
  updatedAt: optionalField(isText),
  date: requiredField(isText, ''),
  pointsLimit: requiredField(isNumber, 0),
  missionId: requiredField(isText, ''),
  vp: optionalField(isPairOf(isNumber)),
  mySide: requiredField(isOneOf(0, 1), 0),
  myForceName: requiredField(isText, ''),
  myLegion: optionalField(isText),
  theirForceName: requiredField(isText, ''),
  theirLegion: optionalField(isText),
  myAllegiance: optionalField(isOneOf(...HH3_ALLEGIANCES)),
  theirAllegiance: optionalField(isOneOf(...HH3_ALLEGIANCES)),
  partners: optionalField(isPairOf(isListOf(isHH3DoublesPartner))),
  completed: requiredField(isFlag, true),
  suddenDeath: optionalField(isFlag),
  logged: optionalField(isOneOf(true)),
  firstTurn: optionalField(isOneOf('me', 'them')),
  clock: optionalField(rowOf({ me: isNumber, opponent: isNumber })),
  armies: optionalField(isPairOf(isListOf(isUnit))),
  log: optionalField(isListOf(rowOf({ at: isText, text: isText }))),
  turn: optionalField(rowOf({ reached: isNumber, of: isNumber })),
  title: optionalField(isText),
  notes: optionalField(isText),
}

/** The only reader of stored records. Returns the same object if nothing had to be repaired. */
export function readRecord(value: unknown): HH3BattleRecord | undefined {
  // The log finds its records by id, so one without an id is dropped, not repaired.
  const record = asRecord(value)
  return record && asText(record.id)
    ? (repairedRecord(record as UnknownRecord, RECORD) as unknown as HH3BattleRecord)
    : undefined
}

/* ---- Results and statistics ---- */

/** The player's points and the opponent's; undefined for a damaged record. */
export function victoryPointsOf({
  vp,
  mySide,
}: HH3BattleRecord): { mine: number; theirs: number } | undefined {
  // For `mySide` 1, [4, 7] gives 7 for the player and 4 for the opponent. A score of 0 to 0 is
  // still a score, as the pair itself is never falsy.
  return vp && { mine: vp[mySide], theirs: vp[otherSide(mySide)] }
}

export function outcomeOf(record: HH3BattleRecord): GameResult {
  // A record without a score is rated as 0 to 0, so callers that count results have to leave such
  // records out first, as `computeHH3Stats` does.
  const { mine, theirs } = victoryPointsOf(record) ?? { mine: 0, theirs: 0 }
  return resultFromScores(mine, theirs)
}

/** The army lists of the player's side, or of the opponent's: a doubles side can have two. */
export function listsOf(record: HH3BattleRecord, whose: 'mine' | 'theirs'): string[] {
  const { mySide, myLegion, theirLegion, partners } = record
  const isMine = whose === 'mine'
  // Partners are stored by side, so the player's are found through `mySide`. Without them, the
  // single legion of that side is used.
  const lists = partners?.[isMine ? mySide : otherSide(mySide)].map(({ legion }) => legion)
  // Two partners with the same legion count once, or the battle would appear twice in one row.
  return [...new Set(lists ?? [isMine ? myLegion : theirLegion])].filter((list) => list !== undefined)
}

export interface HH3Tally {
  games: number
  wins: number
  draws: number
  losses: number
  /** In percent; a draw is half a win. */
  winRate: number
}

export interface HH3StatsRow extends HH3Tally {
  /**
   * Depends on the list: the id of a legion or mission, an allegiance, or who went first.
   */
  key: string
  label: string
}

export interface HH3Stats {
  overall: HH3Tally
  byLegion: HH3StatsRow[]
  byOpponent: HH3StatsRow[]
  byMission: HH3StatsRow[]
  byAllegiance: HH3StatsRow[]
  byFirstTurn: HH3StatsRow[]
  /**
   * Both are 0 if no record has a score.
   */
  averageVp: { mine: number; theirs: number }
}

function tallyOf(records: readonly HH3BattleRecord[]): HH3Tally {
  const count = (outcome: GameResult) => records.filter((record) => outcomeOf(record) === outcome).length
  const games = records.length
  const [wins, draws, losses] = [count('win'), count('draw'), count('loss')]
  // Without games the rate is 0, as the division would give NaN. With 2 wins and 1 draw in 4 games
  // it is 100 * 2.5 / 4 = 62.5.
  return { games, wins, draws, losses, winRate: games ? (100 * (wins + draws / 2)) / games : 0 }
}

function rowsBy(
  records: readonly HH3BattleRecord[],
  keysOf: (record: HH3BattleRecord) => string | undefined | readonly string[],
  labelOf: (key: string) => string,
): HH3StatsRow[] {
  // Makes a single key and a list of keys alike. A record with two keys is counted under both, so
  // the games of the rows can add up to more than the battles played.
  const counted = records.flatMap((record) => [keysOf(record)].flat().map((key) => ({ key, record })))
  // An empty key becomes undefined like a missing one, and gets no row. Rows with more games come
  // first; among equals, the higher win rate does.
  return [...groupBy(counted, ({ key }) => key || undefined)]
    .map(([key, group]) => ({ key, label: labelOf(key), ...tallyOf(group.map(({ record }) => record)) }))
    .sort((a, b) => b.games - a.games || b.winRate - a.winRate)
}

export function computeHH3Stats(
  all: readonly HH3BattleRecord[],
  legionLabel: (id: string) => string,
  missionLabel: (id: string) => string,
): HH3Stats {
  // Has to come first: the average below relies on a score in each record, and the tallies would
  // take a missing one for a draw.
  const records = all.filter(({ vp }) => vp !== undefined)
  const average = (side: 'mine' | 'theirs') =>
    records.length
      ? records.reduce((sum, record) => sum + victoryPointsOf(record)![side], 0) / records.length
      : 0
  // `overall` counts a doubles battle once, even where `byLegion` or `byOpponent` lists it under
  // both partners.
  return {
    overall: tallyOf(records),
    byLegion: rowsBy(records, (record) => listsOf(record, 'mine'), legionLabel),
    byOpponent: rowsBy(records, (record) => listsOf(record, 'theirs'), legionLabel),
    byMission: rowsBy(records, ({ missionId }) => missionId, missionLabel),
    byAllegiance: rowsBy(
      records,
      ({ myAllegiance }) => myAllegiance,
      (key) => (key === 'traitor' ? trk('Traitor') : trk('Loyalist')),
    ),
    byFirstTurn: rowsBy(
      records,
      ({ firstTurn }) => firstTurn,
      (key) => (key === 'me' ? trk('Going first') : trk('Going second')),
    ),
    averageVp: { mine: average('mine'), theirs: average('theirs') },
  }
}
