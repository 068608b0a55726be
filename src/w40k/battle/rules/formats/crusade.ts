import { groupBy } from '@/basics/grouping'
import type { Side } from '@/battle/sides'
import { dayOfTime } from '@/ui/dates'
import { AGENDAS, type AgendaOrBlessing, CRUSADE_BLESSINGS } from '@/w40k/data/crusadeTables'
import type { ArchivedList } from '@/w40k/lists/archive'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { blessingsFor, forceCrusadePoints } from '@/w40k/lists/crusade/cards'
import { type CrusadeList, isCrusadeForce } from '@/w40k/lists/crusade/records'
import { hasSettledBattle } from '@/w40k/lists/crusade/settle'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { isMarkedDead, markKey, markToken, parseMark, type UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleCrusade, BattleRecord, CpLogEntry } from '../../records'
import { pushCp } from '../ledger'
import { unitNumberSuffixes } from '../unitLabels'

// How a Crusade campaign affects a battle, and what the force gains from it.

const AGENDAS_KEPT = 2
const HIGH_STRATEGY_BLESSING = 'High Strategy'
const SECRET_ORDERS = 'Secret Orders'
const TYRANIDS = 'tyranids'

type FindList = (id: string) => Roster | undefined

// ---- Before the battle ----

/** The list that holds the campaign: the list itself, or the one from which it was mustered. */
function crusadeForceOf(list: Roster | undefined, find: FindList): CrusadeList | undefined {
  const force = list?.crusadeArmyOf && !list.crusade ? find(list.crusadeArmyOf) : list
  return isCrusadeForce(force) ? force : undefined
}

export interface CrusadeSetup {
  force: Roster
  /** The list that goes to battle. */
  army: Roster
  points: number
}

export function crusadeSetupFor(list: Roster | undefined, find: FindList): CrusadeSetup | undefined {
  const force = crusadeForceOf(list, find)
  return list && force && { force, army: list, points: forceCrusadePoints(list.units) }
}

export function theirCrusadePoints(army: SharedArmy | undefined): number | undefined {
  const points = army?.crusade?.points
  return Number.isFinite(points) ? points : undefined
}

export const newBattleCrusade = (
  { force, points }: CrusadeSetup,
  theirPoints: number | undefined,
): BattleCrusade => ({
  forceId: force.id,
  agendas: [],
  blessings: [],
  points,
  ...(theirPoints !== undefined && { theirPoints }),
})

/** Number of blessings that a side may pick for having fewer Crusade points than the other. */
export const blessingsOwed = (points: number, theirPoints: number | undefined): number =>
  theirPoints === undefined || points >= theirPoints ? 0 : blessingsFor(theirPoints - points)

export const agendasAllowed = ({ blessings }: BattleCrusade): number =>
  AGENDAS_KEPT + (blessings.includes(SECRET_ORDERS) ? 1 : 0)

export const allowedFor = ({ needs, bars }: AgendaOrBlessing, factionId: string | undefined): boolean =>
  factionId === TYRANIDS ? !bars : !needs

const offered = (picks: readonly AgendaOrBlessing[], factionId: string | undefined) =>
  picks.filter((pick) => allowedFor(pick, factionId))

export const agendasFor = (factionId: string | undefined): AgendaOrBlessing[] => offered(AGENDAS, factionId)
export const blessingsAvailableFor = (factionId: string | undefined): AgendaOrBlessing[] =>
  offered(CRUSADE_BLESSINGS, factionId)

export function toggleAgenda(choice: BattleCrusade, name: string): BattleCrusade {
  const { agendas } = choice
  if (agendas.includes(name)) return { ...choice, agendas: agendas.filter((kept) => kept !== name) }
  if (agendas.length >= agendasAllowed(choice)) return choice
  return { ...choice, agendas: [...agendas, name] }
}

/** If the blessings allow fewer agendas, keeps the ones picked last. */
function withBlessings(choice: BattleCrusade, blessings: string[]): BattleCrusade {
  const next = { ...choice, blessings }
  return { ...next, agendas: choice.agendas.slice(-agendasAllowed(next)) }
}

/** Changes the Crusade points and clears the blessings, whose number depends on them. */
export const withCrusadePoints = (
  choice: BattleCrusade,
  points: Partial<Pick<BattleCrusade, 'points' | 'theirPoints'>>,
): BattleCrusade => withBlessings({ ...choice, ...points }, [])

export function toggleBlessing(choice: BattleCrusade, name: string): BattleCrusade {
  const { blessings, points, theirPoints } = choice
  if (blessings.includes(name))
    return withBlessings(
      choice,
      blessings.filter((taken) => taken !== name),
    )
  if (blessings.length >= blessingsOwed(points, theirPoints)) return choice
  return { ...choice, blessings: [...blessings, name] }
}

/** The command-point ledger at the start of a battle. */
export const startingCpLog = (choice: BattleCrusade | undefined): CpLogEntry[] =>
  choice?.blessings.includes(HIGH_STRATEGY_BLESSING)
    ? pushCp([], { side: 'me', delta: 2, reason: HIGH_STRATEGY_BLESSING, kind: 'manual', round: 1 })
    : []

// ---- After the battle ----

/** What is needed to enter the outcome of a logged battle in the campaign. */
export interface CrusadeGame {
  force: CrusadeList
  /** Units with the same name are numbered as in the battle. */
  fielded: { uid: string; name: string; nickname?: string; destroyed: boolean }[]
  /**
   * Number of destroyed enemy units; undefined if the battle was played without the enemy's list, since nobody could
   * mark its units.
   */
  enemyDestroyed?: number
  settled: boolean
}

/** The units marked as destroyed at the end of the battle. The log also contains marks that were taken back. */
function finalMarks({ destroyedLog = [] }: BattleRecord, side: Side): UnitMark[] {
  const marks = new Set<UnitMark>()
  for (const row of destroyedLog) {
    if (row.side !== side) continue
    if (row.dead) marks.add(markToken(row))
    else marks.delete(markToken(row))
  }
  return [...marks]
}

/**
 * Counts the destroyed enemy units. If only a name was marked as destroyed, without a unit's id, all units of that name
 * count.
 */
function enemiesDestroyed(record: BattleRecord): number | undefined {
  const marks = finalMarks(record, 'opponent')
  if (!marks.length && (!record.opponentList || record.opponentListAdded)) return undefined
  const units = groupBy(record.opponentList?.units ?? [], ({ name }) => markKey(name))
  return marks.reduce((count, mark) => {
    const { name = '', uid } = parseMark(mark) ?? {}
    return count + (uid === undefined ? (units.get(markKey(name))?.length ?? 1) : 1)
  }, 0)
}

/** Whether the battle is in the force's log, or was settled in an earlier Crusade of the same list. */
const isSettled = ({ id, crusade: mark }: BattleRecord, { crusade }: CrusadeList): boolean =>
  hasSettledBattle(crusade, id) || (mark !== undefined && mark.settledAt < crusade.startedAt)

/** Tests whether a unit is in the record's copy of the list. Each copied unit matches only once. */
function inCopy({ units }: ArchivedList) {
  const left = units.map(({ unitId, name }) => unitId ?? name)
  return ({ unitId }: RosterUnit): boolean => {
    const at = left.indexOf(unitId)
    if (at >= 0) left.splice(at, 1)
    return at >= 0
  }
}

/**
 * The list's units that were in the battle, according to the record's copy of the list. Units added since are left out.
 */
function unitsFielded({ myList, createdAt }: BattleRecord, { units }: Roster): readonly RosterUnit[] {
  if (!myList) return units
  const isCopied = inCopy(myList)
  return units.filter(
    (unit) => isCopied(unit) || (unit.crusade !== undefined && unit.crusade.addedAt <= createdAt),
  )
}

/** The units that fought, found in the Crusade force: the list that was played has been deleted. */
function unitsMustered({ rosterId, myList }: BattleRecord, { units, crusade }: CrusadeList) {
  const { armyRosterId, mustered } = crusade
  if (mustered && armyRosterId === rosterId) return units.filter(({ uid }) => mustered.includes(uid))
  return myList ? units.filter(inCopy(myList)) : units
}

/** The units that fought, even if the army has changed since. Older records don't name them. */
function unitsFought(record: BattleRecord, force: CrusadeList, army: Roster | undefined) {
  if (!record.myUnits) return army ? unitsFielded(record, army) : unitsMustered(record, force)
  const units = new Map([...force.units, ...(army?.units ?? [])].map((unit) => [unit.uid, unit]))
  return Object.keys(record.myUnits).flatMap((uid) => units.get(uid) ?? [])
}

/** The list that was played, unless it was deleted, and the Crusade force that it belongs to. */
function foughtBy({ rosterId, crusadeGame }: BattleRecord, find: FindList) {
  if (rosterId === undefined) return undefined
  const army = find(rosterId)
  const force = army ? crusadeForceOf(army, find) : crusadeGame && find(crusadeGame.forceId)
  return isCrusadeForce(force) ? { army, force } : undefined
}

export function crusadeGameOf(record: BattleRecord, find: FindList): CrusadeGame | undefined {
  const by = foughtBy(record, find)
  if (!by) return undefined
  const { army, force } = by
  const marks = finalMarks(record, 'me')
  const fought = unitsFought(record, force, army)
  const numbers = unitNumberSuffixes(fought)
  return {
    force,
    fielded: fought.map(({ uid, name, nickname }, at) => ({
      uid,
      name: name + numbers[at],
      nickname,
      // A unit that was renamed after the battle is marked as destroyed under its old name.
      destroyed: isMarkedDead(marks, { name: record.myUnits?.[uid] ?? name, uid, list: record.rosterId }),
    })),
    enemyDestroyed: enemiesDestroyed(record),
    settled: isSettled(record, force),
  }
}

const timeOf = ({ date, createdAt }: BattleRecord): string => date + createdAt

/**
 * Battles whose outcome still has to be entered for a Crusade force, oldest first. Leaves out those from before its
 * Crusade.
 */
export function unsettledCrusadeGames(
  records: readonly BattleRecord[],
  force: CrusadeList,
  find: FindList,
): BattleRecord[] {
  const since = dayOfTime(force.crusade.startedAt)
  return records
    .filter(
      (record) =>
        record.date >= since && foughtBy(record, find)?.force.id === force.id && !isSettled(record, force),
    )
    .sort((a, b) => (timeOf(a) < timeOf(b) ? -1 : timeOf(a) > timeOf(b) ? 1 : 0))
}
