/*
 * Works out the patches for units that are destroyed or revived, for single models lost or
 * regained, and for units that join during the battle. The operations don't write to the battle:
 * they return the session fields to replace, or undefined when nothing changes. Destroyed marks,
 * model losses and the destroyed log have to agree, so marking a whole unit and stepping its
 * models both go through `toggled`, which updates the marks and the log together. Other code
 * shares `unitInstancesOf`, since marks are matched against that list of units.
 */
import { randomText } from '@/basics/ids'
import type { BySide, Side } from '@/battle/sides'
import { isMarkedDead, type MarkedUnit, parseMark, type UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleSession, DestroyedLogEntry, ModelLossMap, SessionPatch, SpawnedUnit } from '../records'
import { marksByUnit, sideInstances, toggleMark, type UnitInstance, type UnitList } from '../rules/marks'
import { type LossRow, lostTotal, stepLoss, withoutLosses } from '../rules/modelLosses'
import { type Battle, type BattleChange, isLinked } from './battle'
import { forcesOf } from './forces'

// The units and models that a side loses during the battle, and the units that it gains.

/** On a linked phone, only the player's own units can be changed. */
export const canMarkDestroyed = ({ session }: Battle, side: Side): boolean =>
  side === 'me' || !isLinked(session)

/** The player's own units can be changed only while the battle's list is available. */
const canChange = (battle: Battle, side: Side): boolean =>
  canMarkDestroyed(battle, side) &&
  (side === 'opponent' || battle.session.rosterId === undefined || battle.roster !== undefined)

/** A side's units, including a teammate's in doubles. */
export function unitInstancesOf({ session, roster }: Battle, side: Side): UnitInstance[] {
  const shared = (army: BattleSession['opponentArmy']): UnitList | undefined =>
    army && { units: army.units, list: army.listId }
  const partner = side === 'me' ? session.myPartnerArmy : session.opponentPartnerArmy
  // The teammate's army is passed separately from the side's own, and only in doubles. Without a
  // roster or a shared army, that part is undefined.
  return sideInstances(
    side === 'me' ? roster && { units: roster.units, list: roster.id } : shared(session.opponentArmy),
    session.doubles ? shared(partner) : undefined,
  )
}

const NO_MARKS: BySide<UnitMark[]> = { me: [], opponent: [] }

const momentOf = ({ round, activeTurn: turn, phase }: BattleSession) => ({ round, turn, phase })
/**
 * The time alone could repeat for rows made in the same millisecond, so random text follows it.
 */
const newId = (kind: string, length: number) => `${kind}-${Date.now().toString(36)}-${randomText(length)}`

/**
 * Log entries for units that were just marked as destroyed, or no longer are. `now`: the battle after the change, if an
 * army has changed too.
 */
export function destroyedRows(
  battle: Battle,
  side: Side,
  marks: readonly UnitMark[],
  now = battle,
): DestroyedLogEntry[] {
  const { session } = battle
  // Both sets of marks go through `marksByUnit` before they are compared, each with the units of
  // its own moment: the old marks with `battle`, the new ones with `now`. A mark found in both
  // gives no log entry.
  const before = marksByUnit(session.deadCpUnits?.[side] ?? [], unitInstancesOf(battle, side))
  const after = marksByUnit(marks, unitInstancesOf(now, side))
  const at = new Date().toISOString()
  const rows = (marks: readonly UnitMark[], dead: boolean): DestroyedLogEntry[] =>
    marks.flatMap((token) => {
      const unit = parseMark(token)
      // Marks that can't be parsed, or are malformed, get no log entry.
      if (!unit || unit.malformed) return []
      const { name, uid, list } = unit
      // `uid` and `list` are left out when empty, rather than stored as undefined.
      const names = { name, ...(uid && { uid }), ...(list && { list }) }
      return [{ id: newId('de', 5), side, ...names, dead, ...momentOf(session), at }]
    })
  // New losses come first, with `dead` true, then revivals with `dead` false. If the marks go from
  // A and B to B and C, the log gets C as destroyed and A as revived.
  return [
    ...rows(
      after.filter((mark) => !before.includes(mark)),
      true,
    ),
    ...rows(
      before.filter((mark) => !after.includes(mark)),
      false,
    ),
  ]
}

function toggled(battle: Battle, side: Side, unit: MarkedUnit): SessionPatch | undefined {
  const { session } = battle
  const marks = session.deadCpUnits ?? NO_MARKS
  const next = toggleMark(marks[side], unitInstancesOf(battle, side), unit)
  if (!next) return undefined
  const rows = destroyedRows(battle, side, next)
  // Replaces only this side's marks. The log is appended to, so a unit that is destroyed and then
  // revived leaves two entries.
  return {
    deadCpUnits: { ...marks, [side]: next },
    ...(rows.length && { destroyedLog: [...(session.destroyedLog ?? []), ...rows] }),
  }
}

const withLosses = ({ modelsLost }: BattleSession, side: Side, losses: ModelLossMap): SessionPatch => ({
  modelsLost: { ...modelsLost, [side]: losses },
})

/** Clears the losses of revived units that had lost all models one by one: they come back whole. */
function revivedWhole(battle: Battle, side: Side, marks: readonly UnitMark[]): SessionPatch {
  const { session } = battle
  const losses = session.modelsLost?.[side]
  const before = session.deadCpUnits?.[side]
  if (!losses || !before) return {}
  const revived = (forcesOf(battle)[side]?.units ?? []).filter(
    (unit) => isMarkedDead(before, unit) && !isMarkedDead(marks, unit),
  )
  // A unit without a model count is taken as one model. With 5 models, 5 recorded losses are
  // cleared on revival, but a unit that was marked as destroyed after losing 2 keeps those 2.
  const whole = revived.filter((unit) => lostTotal(losses, unit) >= (unit.models ?? 1))
  const left = whole.reduce<ModelLossMap>((map, unit) => withoutLosses(map, unit), losses)
  // Returns an empty patch when no unit qualifies, so that `modelsLost` isn't replaced for
  // nothing.
  return whole.length ? withLosses(session, side, left) : {}
}

function toggleUnitDestroyed(
  battle: Battle,
  side: Side,
  name: string,
  uid?: string,
  list?: string,
): BattleChange {
  const patch = canChange(battle, side) ? toggled(battle, side, { name, uid, list }) : undefined
  // `revivedWhole` compares the new marks with those still in `battle`, so it must get the battle
  // from before the patch.
  return patch && { ...patch, ...revivedWhole(battle, side, patch.deadCpUnits?.[side] ?? []) }
}

/** Records that the unit loses a model (`step` 1) or gets one back (-1). Losing the last one destroys the unit. */
function stepModelLoss(
  battle: Battle,
  side: Side,
  unit: MarkedUnit,
  rows: readonly LossRow[],
  loadout: string,
  step: 1 | -1,
): BattleChange {
  const { session } = battle
  if (!canChange(battle, side)) return undefined
  const destroyed = isMarkedDead(session.deadCpUnits?.[side], unit)
  const next = stepLoss(session.modelsLost?.[side] ?? {}, unit, rows, loadout, step, destroyed)
  if (!next) return undefined
  // The mark is toggled only when it disagrees with the models: losing the last one adds it,
  // regaining one in a destroyed unit removes it. This calls `toggled`, not `toggleUnitDestroyed`,
  // because the latter would also clear the old losses, and its `modelsLost` would overwrite the
  // one just stepped. A 5-model unit that regains one must come back with 4 lost, not whole.
  return {
    ...withLosses(session, side, next.losses),
    ...(next.allGone !== destroyed && toggled(battle, side, unit)),
  }
}

type NewUnit = Pick<SpawnedUnit, 'factionId' | 'unitId' | 'name' | 'fromUid' | 'fromName'>

const spawnUnit = (
  battle: Battle,
  side: Side,
  factionId: NewUnit['factionId'],
  unitId: NewUnit['unitId'],
  name: NewUnit['name'],
  fromUid: NewUnit['fromUid'],
  fromName: NewUnit['fromName'],
): BattleChange => {
  const { session } = battle
  // Unlike `canChange`, this doesn't need the player's list to be available: a new unit is stored
  // in the session itself.
  if (!canMarkDestroyed(battle, side)) return undefined
  const unit = { id: newId('sp', 4), side, factionId, unitId, name, fromUid, fromName, ...momentOf(session) }
  return { spawned: [...(session.spawned ?? []), unit] }
}

function removeSpawnedUnit({ session: { spawned = [] } }: Battle, id: string): BattleChange {
  const left = spawned.filter((unit) => unit.id !== id)
  // An equal length means that no unit had this id, so nothing is changed.
  return left.length === spawned.length ? undefined : { spawned: left }
}

export const lossOperations = { toggleUnitDestroyed, stepModelLoss, spawnUnit, removeSpawnedUnit }

export const lossQueries = {
  canMarkDestroyed: (battle: Battle) => (side: Side) => canMarkDestroyed(battle, side),
}
