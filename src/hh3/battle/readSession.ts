/*
 * Rebuilds a battle from a value of unknown shape, field by field, so that just the known fields
 * come through, with numbers kept in range. `readHH3Session` first checks the parts without which
 * there is no battle and gives undefined if one of them is unreadable; the remaining parts fall
 * back to an empty value or to undefined. Maps go through `mapOf`, which drops bad entries one at
 * a time, so a damaged entry doesn't cost its neighbours. The memoized readers take a single
 * object, the one that their result is cached by, so an option such as `isOwn` has to be applied
 * outside them.
 */
import { exhaustiveRecord, unlessEmpty } from '@/basics/fields'
import { memoize } from '@/basics/memoize'
import { asRecord, asText, finiteNumber, isNumber, type UnknownRecord } from '@/basics/readers'
import { phraseOf } from '@/i18n/phrase'
import { HH3_ALLEGIANCES, type HH3SecondaryKey } from '../data/records'
import type { HH3Roster } from '../lists/records'
import { readForce } from '../lists/savedForces'
import { SECONDARIES } from './missions'
import { poolAndOwedPoints } from './reactions'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3MissionState,
  type HH3ReactionLedger,
  type HH3Side,
  type HH3Sortie,
  type HH3TurnState,
  type HH3UnitCondition,
  LEGION_STATES,
  UNIT_STATUSES,
} from './records'
import { HH3_SEQUENCE } from './turns'

// Checks every battle that comes from another phone or from the device's store. Cleaned parts are cached by the objects
// that they were read from, so that neighbouring undo steps keep sharing them.

/** How many lines of a received log are kept. */
const LINES_KEPT = 500
/**
 * Counted in characters: a key of exactly 200 is kept, one of 201 is dropped together with its
 * entry.
 */
const LONGEST_KEY = 200

/**
 * Compares strictly, so "1" or true isn't a side.
 */
const isSide = (value: unknown): value is HH3Side => value === 0 || value === 1
const sideOrNone = (value: unknown): HH3Side | null => (isSide(value) ? value : null)

/** The value as a whole number, rounded down and kept within bounds. */
const whole = (value: unknown, from = 0, to = Number.MAX_SAFE_INTEGER): number =>
  Math.min(to, Math.max(from, Math.floor(finiteNumber(value, from))))

/**
 * Checks the length alone. The two elements stay unknown, so callers still have to test each one.
 */
const isPair = (value: unknown): value is [unknown, unknown] => Array.isArray(value) && value.length === 2

/** The readable entries of a map. Drops `__proto__`, which would change the map itself. */
function mapOf<T>(value: unknown, read: (entry: unknown, key: string) => T | undefined): Record<string, T> {
  // Just an undefined result drops an entry; null is a value and stays. `control` relies on this,
  // because `sideOrNone` gives null for a marker that nobody holds.
  const entries = Object.entries(asRecord(value) ?? {}).flatMap(([key, entry]) => {
    const known = key === '__proto__' || key.length > LONGEST_KEY ? undefined : read(entry, key)
    return known === undefined ? [] : [[key, known] as const]
  })
  return Object.fromEntries(entries)
}

/**
 * For optional maps: an empty one is left undefined. `conditions` must exist in a session, so it
 * doesn't go through here.
 */
const whenFilled = <T extends object>(map: T): T | undefined => (Object.keys(map).length ? map : undefined)

/**
 * The sides and numbers have to be present, but a number out of range is moved to the nearest
 * bound: battle turn 0 becomes 1 and 12 becomes 9. `step` ends at the last index of
 * `HH3_SEQUENCE`, so looking it up there finds an entry. The two turn counts aren't compared with
 * each other.
 */
function readTurn(value: unknown): HH3TurnState | undefined {
  const { battleTurn, totalTurns, firstSide, activeSide, step, over } = asRecord(value) ?? {}
  if (!isSide(firstSide) || !isSide(activeSide)) return
  if (![battleTurn, totalTurns, step].every(isNumber)) return
  return exhaustiveRecord<HH3TurnState>({
    battleTurn: whole(battleTurn, 1, 9),
    totalTurns: whole(totalTurns, 1, 9),
    firstSide,
    activeSide,
    step: whole(step, 0, HH3_SEQUENCE.length - 1),
    over: over === true,
  })
}

/**
 * Gives true or undefined, never false, so an entry that is stored as false disappears from a map
 * of marks.
 */
const readTrue = (value: unknown): true | undefined => value === true || undefined
const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

/**
 * Left-over and owed points are first netted, then split again by `poolAndOwedPoints`: a pool of 1
 * with 3 owed goes in as -2. A ledger without a numeric pool gives undefined, which makes the
 * whole battle unreadable.
 */
const readLedger = memoize((ledger: UnknownRecord): HH3ReactionLedger | undefined =>
  isNumber(ledger.pool)
    ? exhaustiveRecord<HH3ReactionLedger>({
        ...poolAndOwedPoints(whole(finiteNumber(ledger.pool) - finiteNumber(ledger.owed), -20, 20)),
        unitReacted: mapOf(ledger.unitReacted, readTrue),
        onceUsed: mapOf(ledger.onceUsed, readTrue),
      })
    : undefined,
)

const cleanCondition = memoize((record: UnknownRecord): HH3UnitCondition => {
  const { statuses, hullPointsLost, hullPoints, hits } = record
  const gained = Array.isArray(statuses) ? statuses : []
  // Walks the received list, not `UNIT_STATUSES`, because the order gained has to survive. The set
  // keeps the first of any duplicates: stunned, an unknown word, stunned, pinned becomes stunned,
  // pinned.
  const known = [...new Set(gained)].flatMap((status) => UNIT_STATUSES.filter((each) => each === status))
  // A negative loss is treated as absent, not raised to 0, while a loss of 0 is kept as 0.
  const isLost = isNumber(hullPointsLost) && (hullPointsLost as number) >= 0
  return exhaustiveRecord<HH3UnitCondition>({
    // By the rules, a routed unit has no other status.
    statuses: known.includes('routed') ? ['routed'] : known,
    legionState: LEGION_STATES.find((state) => state === record.legionState),
    lockedInCombat: readTrue(record.lockedInCombat),
    destroyed: readTrue(record.destroyed),
    embarked: readTrue(record.embarked),
    hullPointsLost: isLost ? whole(hullPointsLost, 0, 99) : undefined,
    hullPoints: isNumber(hullPoints) ? whole(hullPoints, 1, 99) : undefined,
    hits: Array.isArray(hits) ? unlessEmpty(hits.flatMap((id) => asText(id) ?? []).slice(-99)) : undefined,
  })
})

/**
 * An entry that isn't a record is dropped, and its unit then counts as unharmed.
 */
const readConditions = memoize((conditions: UnknownRecord) =>
  mapOf(conditions, (entry) => {
    const record = asRecord(entry)
    return record && cleanCondition(record)
  }),
)

const readSorties = memoize((sorties: UnknownRecord) =>
  whenFilled(
    mapOf(sorties, (entry): HH3Sortie | undefined => {
      const { tn, assignment, retired } = asRecord(entry) ?? {}
      // The roll is the one part a sortie can't do without. Others are moved into 2 to 6, so 1 is
      // read as 2.
      if (!isNumber(tn)) return
      return exhaustiveRecord<HH3Sortie>({
        tn: whole(tn, 2, 6),
        assignment: textOf(assignment),
        retired: readTrue(retired),
      })
    }),
  ),
)

const readTexts = memoize((texts: UnknownRecord) => whenFilled(mapOf(texts, textOf)))

const readMarks = memoize((marks: UnknownRecord) => whenFilled(mapOf(marks, readTrue)))

const keysOf = (value: unknown): HH3SecondaryKey[] => {
  const scored = new Set(Array.isArray(value) ? value : [])
  // Filters the known objectives by the received ones: unknown keys and duplicates fall away, and
  // the result has the order of `SECONDARIES`, not the order of scoring.
  return SECONDARIES.map(({ key }) => key).filter((key) => scored.has(key))
}

const readMission = memoize((mission: UnknownRecord): HH3MissionState | undefined => {
  const { missionId, markers, control, vp, secondaries, counterOffensive } = mission
  // Without these three the mission is undefined and the battle is refused. Points and secondaries
  // that are missing are read as 0 and as empty lists instead.
  if (typeof missionId !== 'string' || !Array.isArray(markers) || !asRecord(control)) return
  const points = Array.isArray(vp) ? vp : []
  const scored = Array.isArray(secondaries) ? secondaries : []
  const ending = asRecord(mission.suddenDeath)
  // Null is a real ending in which nobody survived, so it has to be told apart from an unreadable
  // survivor. Without this test, `sideOrNone` below would turn a survivor of 7 into null and end
  // the battle.
  const ended = ending && (ending.survivor === null || isSide(ending.survivor))
  return exhaustiveRecord<HH3MissionState>({
    missionId,
    markers: markers.flatMap((marker) => {
      const { id, value } = asRecord(marker) ?? {}
      return typeof id === 'string' ? [{ id, value: whole(value, 0, 9) }] : []
    }),
    control: mapOf(control, sideOrNone),
    vp: [whole(points[0]), whole(points[1])],
    secondaries: [keysOf(scored[0]), keysOf(scored[1])],
    counterOffensive: sideOrNone(counterOffensive),
    suddenDeath: ended ? { survivor: sideOrNone(ending.survivor) } : null,
  })
})

const readLine = memoize((line: UnknownRecord): HH3LogEntry | undefined => {
  const { at, text } = line
  if (typeof at !== 'string' || typeof text !== 'string') return
  return exhaustiveRecord<HH3LogEntry>({ at, text, said: phraseOf(line.said) ?? undefined })
})

function readLog(value: unknown): HH3LogEntry[] {
  const lines = Array.isArray(value) ? value : []
  // Lines are cached one by one: the list is new on each call, but its entries are shared.
  // Unreadable lines are left out and the others keep their order.
  return lines.flatMap((line) => {
    const record = asRecord(line)
    return (record && readLine(record)) ?? []
  })
}

/** Reads a force, unless it is too damaged to show its detachments. */
const readWholeForce = memoize((value: UnknownRecord): HH3Roster | undefined => {
  const { detachments } = value
  // Tested before `readForce` is called, so one detachment without a list of fills refuses the
  // force. An empty list of detachments passes.
  const isWhole =
    typeof value.name === 'string' &&
    HH3_ALLEGIANCES.some((allegiance) => allegiance === value.allegiance) &&
    isNumber(value.pointsLimit) &&
    Array.isArray(detachments) &&
    detachments.every((detachment) => Array.isArray(asRecord(detachment)?.fills))
  return isWhole ? readForce(value) : undefined
})

const readForces = memoize((value: object): BothSides<HH3Roster> | undefined => {
  if (!isPair(value)) return
  const [one, two] = value.map((force) => {
    const record = asRecord(force)
    return record && readWholeForce(record)
  })
  // Both forces or none: if one is damaged, `linkedRosters` is undefined, but the battle itself is
  // still read.
  return one && two && [one, two]
})

const readRecord = <T>(value: unknown, read: (record: UnknownRecord) => T): T | undefined => {
  const record = asRecord(value)
  return record && read(record)
}

/** Reads a battle. `isOwn`: it is this device's own battle, so its whole log is kept. */
export function readHH3Session(value: unknown, isOwn = false): HH3BattleSession | undefined {
  const record = asRecord(value)
  if (!record) return
  const { id, rosterIds, pointsLimit, ledgers, lastScored, linkCode, linkedRosters } = record
  if (typeof id !== 'string' || id.length > 64 || !isNumber(pointsLimit)) return
  // The cast to `BothSides<string>` below rests on this check.
  if (!isPair(rosterIds) || !rosterIds.every((each) => typeof each === 'string')) return
  if (!isPair(ledgers)) return
  const turn = readTurn(record.turn)
  const [one, two] = ledgers.map((ledger) => readRecord(ledger, readLedger))
  const mission = readRecord(record.mission, readMission)
  if (!turn || !one || !two || !mission) return
  // Unreadable lines are gone before the log is cut. The log is oldest first, so of 700 readable
  // lines from another phone the first 200 are dropped.
  const log = readLog(record.log)
  return exhaustiveRecord<HH3BattleSession>({
    id,
    rosterIds: rosterIds as BothSides<string>,
    pointsLimit: whole(pointsLimit),
    turn,
    ledgers: [one, two],
    conditions: readRecord(record.conditions, readConditions) ?? {},
    sorties: readRecord(record.sorties, readSorties),
    psychicUsed: readRecord(record.psychicUsed, readTexts),
    mission,
    lastScored: textOf(lastScored),
    scored: readRecord(record.scored, readMarks),
    log: isOwn ? log : log.slice(-LINES_KEPT),
    linkedRosters: Array.isArray(linkedRosters) ? readForces(linkedRosters) : undefined,
    linkCode: typeof linkCode === 'string' && linkCode.length <= 12 ? linkCode : undefined,
  })
}
