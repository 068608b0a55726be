import { withFields } from '@/basics/fields'
import { groupBy } from '@/basics/grouping'
import { memoize, memoizePair } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { hh3PhotoKey } from '@/basics/photoKeys'
import type {
  HH3BattleRules,
  HH3Data,
  HH3DetachmentKind,
  HH3LegionStateRecord,
  HH3Model,
  HH3RitePackage,
  HH3Unit,
} from '../data/records'
import { modelsAsEquipped } from '../datasheets/profiles'
import { detLegion, legionOfUnit, unitOfFill } from '../lists/force'
import { primarchsIn, withoutBarredWeapons } from '../lists/gates'
import { modelCount, subUnitCount, subUnitModelCount } from '../lists/modelCounts'
import { detOaths, ritePackageFor } from '../lists/muster'
import { withCurrentNames } from '../lists/nameChanges'
import { ruleStem } from '../lists/names'
import { detachmentDef } from '../lists/pack'
import type { HH3Roster } from '../lists/records'
import { effectiveRules } from '../lists/rulesInEffect'
import { fillsInSlotOrder } from '../lists/slots'
import { modelsAsFielded } from '../lists/statMods'
import type { UnitInSlot } from '../lists/unitInSlot'
import { abilitySourcesOf } from './abilitySources'
import { forceOfUnit } from './doubles'
import { bundleFor } from './reactions'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3Side,
  type HH3UnitCondition,
  unitKey,
} from './records'
import { newCondition } from './statuses'
import { isFlyerUnit, isVehicleUnit } from './unitModels'

/** A unit of one of the two armies, as a battle knows it. */
export interface HH3BattleUnitRow {
  key: string
  side: HH3Side
  /** The unit's English name. */
  label: string
  /** Numbers units of the same name; absent if there is only one. */
  number?: number
  /** The name of the unit's force, if another force has a unit with the same name. */
  force?: string
  /** The name of the unit's force, if two forces fight as one side. */
  partner?: string
  photoKey: string
  /** The legion whose rules the unit uses, which may differ from its force's. */
  legion?: string
  /** The rite under which the unit's legion fights. */
  rite: HH3RitePackage
  /** Names of the unit's rules, including those from its legion's rite. */
  rules: readonly string[]
  /** The oaths of the unit's detachment. */
  oaths: readonly string[]
  vehicle: boolean
  flyer: boolean
  /** The unit with only the models chosen in its list; `min` is how many of each it has. */
  unit: HH3Unit
  /** Names of the unit's rules, types, wargear and whatever else can grant it powers, gambits and reactions. */
  gifts: ReadonlySet<string>
  /** The kind of the unit's detachment. */
  within?: HH3DetachmentKind
}

/** Numbers the names that occur more than once, in their order. Other names get no number. */
export function numbersOfNamesakes(names: readonly string[]): (number | undefined)[] {
  const met = new Map<string, number>()
  return names.map((name, at) => {
    const number = (met.get(name) ?? 0) + 1
    met.set(name, number)
    return names.some((other, place) => place !== at && other === name) ? number : undefined
  })
}

function numbered(rows: HH3BattleUnitRow[]): HH3BattleUnitRow[] {
  const numbers = numbersOfNamesakes(rows.map(({ label }) => label))
  return rows.map((row, at) => withFields(row, { number: numbers[at] }))
}

function asMustered(seat: UnitInSlot): HH3Unit {
  const { unit } = seat
  const { config } = seat.fill
  const changed = (models: HH3Model[]): HH3Model[] => {
    const counts = models.map(({ min = 0 }) => min)
    return [...modelsAsFielded(models, counts, seat)]
  }
  const counted = (models: readonly HH3Model[], countOf: (model: HH3Model) => number): HH3Model[] =>
    models.map((model) => ({ ...model, min: countOf(model) })).filter(({ min }) => min > 0)
  const own = counted(modelsAsEquipped(unit, config), ({ name }) => modelCount(unit, config, name))
  const subUnits = unit.subUnits?.map((sub) => {
    const copies = subUnitCount(unit, config, sub.name)
    return { ...sub, models: changed(counted(sub.models, (model) => copies * subUnitModelCount(model))) }
  })
  return { ...unit, models: own.length ? changed(own) : unit.models, ...(subUnits && { subUnits }) }
}

const rowsOf = (side: HH3Side) =>
  memoizePair((data: HH3Data, force: HH3Roster): readonly HH3BattleUnitRow[] =>
    numbered(
      force.detachments.flatMap((detachment) =>
        fillsInSlotOrder(data, force, detachment).flatMap((fill): HH3BattleUnitRow[] => {
          const printed = unitOfFill(data, fill)
          if (!printed) return []
          const unit = withoutBarredWeapons(printed, primarchsIn(data, force))
          const seat = { data, force, detachment, fill, unit }
          const legion = legionOfUnit(data, force, detachment, fill)
          const rite = ritePackageFor(force, legion, detachment)
          const rules = [
            ...effectiveRules(seat),
            ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? []),
            ...(bundleFor(data.battle, legion, rite)?.rules ?? []),
          ]
          return [
            {
              key: unitKey(side, detachment.key, fill.slotKey),
              side,
              label: unit.name,
              photoKey: hh3PhotoKey(fill.factionId, unit.id, detLegion(force, detachment)),
              ...(legion && { legion }),
              rite,
              rules: rules.map(({ name }) => name),
              oaths: detOaths(data, force, detachment).oaths,
              vehicle: isVehicleUnit(unit),
              flyer: isFlyerUnit(unit),
              unit: asMustered(seat),
              gifts: abilitySourcesOf(seat, legion),
              within: detachmentDef(data, detachment.defId)?.kind,
            },
          ]
        }),
      ),
    ),
  )

const ROWS = [rowsOf(0), rowsOf(1)] as const

/** The units of a force, computed once for each mustered force. Units missing from the data are left out. */
export const battleUnits = (data: HH3Data, force: HH3Roster, side: HH3Side): readonly HH3BattleUnitRow[] =>
  ROWS[side](data, withCurrentNames(data, force))

export function unitsOfBothSides(
  data: HH3Data,
  forces: BothSides<HH3Roster>,
): BothSides<readonly HH3BattleUnitRow[]> {
  const [one, two] = [battleUnits(data, forces[0], 0), battleUnits(data, forces[1], 1)]
  const forceOf = ({ side, key }: HH3BattleUnitRow) => forceOfUnit(forces[side], key)
  const fielding = groupBy([...one, ...two], ({ label }) => label)
  const told = (row: HH3BattleUnitRow): HH3BattleUnitRow => {
    const force = forceOf(row)
    const hasNamesake = fielding
      .get(row.label)!
      .some((other) => other.side !== row.side || forceOf(other) !== force)
    return withFields(row, {
      force: hasNamesake ? force : undefined,
      partner: forces[row.side].partners && force,
    })
  }
  return [one.map(told), two.map(told)]
}

export const unitConditionOf = (
  { conditions }: Pick<HH3BattleSession, 'conditions'>,
  key: string,
): HH3UnitCondition => ownPropertyOf(conditions, key) ?? newCondition()

interface MorePoints {
  stem: string
  /** The army list that the primary detachment must have. */
  primary?: string
  /** The kinds of detachment in which the unit has to be; undefined if any will do. */
  kinds?: readonly HH3DetachmentKind[]
  /** How many reaction points the rule brings; 1 by default. */
  points?: number
}

/** Rules that bring their side more reaction points while a unit with them is in play. */
const MORE_POINTS: readonly MorePoints[] = [
  { stem: 'master of war' },
  { stem: 'golden exemplar', primary: 'legio-custodes' },
  {
    stem: 'champion of the ruinstorm',
    primary: 'daemons-of-the-ruinstorm',
    kinds: ['primary', 'lord-of-war'],
  },
  // The player rolls a D3 for reaction points instead of getting the usual 1, so the rule brings up to 2 more.
  { stem: 'tides of change', points: 2 },
]

/** For each of the `MORE_POINTS` rules, the units that have it. */
const bringingPoints = memoize((rows: readonly HH3BattleUnitRow[]) => {
  const leading = rows.find(({ within }) => within === 'primary')?.legion
  return MORE_POINTS.map(({ stem, primary = leading, kinds }) =>
    rows.filter(
      ({ within, rules }) =>
        primary === leading &&
        (!kinds || (within && kinds.includes(within))) &&
        rules.some((rule) => ruleStem(rule) === stem),
    ),
  )
})

export const extraReactionPoints = (rows: readonly HH3BattleUnitRow[], session?: HH3BattleSession): number =>
  bringingPoints(rows)
    .map((bearers, at) => {
      const isInPlay = bearers.some(({ key }) => !(session && unitConditionOf(session, key).destroyed))
      return isInPlay ? (MORE_POINTS[at]?.points ?? 1) : 0
    })
    .reduce((sum, points) => sum + points, 0)

/**
 * The legion states that a unit can enter: those of its legion's rite, and those that another unit of the legion
 * brings.
 */
export function legionStatesFor(
  battle: HH3BattleRules | undefined,
  { legion, rite }: HH3BattleUnitRow,
  kin: readonly HH3BattleUnitRow[],
): HH3LegionStateRecord[] {
  const bundle = bundleFor(battle, legion, rite)
  return (battle?.legionStates ?? []).filter(
    ({ id, broughtBy, ...state }) =>
      state.legion === legion &&
      (!bundle ||
        bundle.rules.some((rule) => rule.state === id) ||
        kin.some((row) => row.legion === legion && row.rules.some((rule) => rule === broughtBy))),
  )
}
