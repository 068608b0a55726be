import { ownValue } from '@/basics/ownValue'
import { rememberPair } from '@/basics/remember'
import type { HH3Data, HH3RitePackage, HH3Unit } from '../data/records'
import { detLegion, unitOfFill } from '../lists/force'
import { ritePackageFor } from '../lists/muster'
import { ruleStem } from '../lists/names'
import { type HH3Roster, PRIMARY_KEY } from '../lists/records'
import { effectiveRules } from '../lists/rulesInEffect'
import { inSlotOrder } from '../lists/slots'
import { giftsOf } from './gifts'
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
  /** Its English name. */
  label: string
  /** Counts those of one name; absent where there is only one. */
  number?: number
  /** The name of its force, where the other one has units of this name too. */
  force?: string
  factionId: string
  unitId: string
  legion?: string
  /** The rite under which its legion fights here. */
  rite: HH3RitePackage
  rules: readonly string[]
  vehicle: boolean
  flyer: boolean
  unit: HH3Unit
  /** By which it has powers and gambits. */
  gifts: ReadonlySet<string>
  inPrimary: boolean
}

function numbered(rows: HH3BattleUnitRow[]): HH3BattleUnitRow[] {
  const met = new Map<string, number>()
  return rows.map((row) => {
    const number = (met.get(row.label) ?? 0) + 1
    met.set(row.label, number)
    const isAlone = rows.every((other) => other === row || other.label !== row.label)
    return isAlone ? row : { ...row, number }
  })
}

const rowsOf = (side: HH3Side) =>
  rememberPair((data: HH3Data, force: HH3Roster): readonly HH3BattleUnitRow[] =>
    numbered(
      force.detachments.flatMap((detachment) => {
        const legion = detLegion(force, detachment)
        return inSlotOrder(data, force, detachment).flatMap((fill): HH3BattleUnitRow[] => {
          const unit = unitOfFill(data, fill)
          if (!unit) return []
          const { slotKey, config, factionId } = fill
          const rules = [
            ...effectiveRules({ data, force, detachment, fill, unit }),
            ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? []),
          ]
          return [
            {
              key: unitKey(side, detachment.key, slotKey),
              side,
              label: unit.name,
              factionId,
              unitId: unit.id,
              ...(legion && { legion }),
              rite: ritePackageFor(force, legion),
              rules: rules.map(({ name }) => name),
              vehicle: isVehicleUnit(unit),
              flyer: isFlyerUnit(unit),
              unit,
              gifts: giftsOf(unit, config),
              inPrimary: detachment.key === PRIMARY_KEY,
            },
          ]
        })
      }),
    ),
  )

const ROWS = [rowsOf(0), rowsOf(1)] as const

/** Remembered for each force as it was mustered. A unit that the pack lacks has no row. */
export const battleUnits = (data: HH3Data, force: HH3Roster, side: HH3Side): readonly HH3BattleUnitRow[] =>
  ROWS[side](data, force)

export function bothArmies(
  data: HH3Data,
  forces: BothSides<HH3Roster>,
): BothSides<readonly HH3BattleUnitRow[]> {
  const [one, two] = [battleUnits(data, forces[0], 0), battleUnits(data, forces[1], 1)]
  const toldFrom = (rows: readonly HH3BattleUnitRow[], others: readonly HH3BattleUnitRow[]) => {
    const labels = new Set(others.map(({ label }) => label))
    return rows.map((row) => (labels.has(row.label) ? { ...row, force: forces[row.side].name } : row))
  }
  return [toldFrom(one, two), toldFrom(two, one)]
}

export const conditionOf = (
  { conditions }: Pick<HH3BattleSession, 'conditions'>,
  key: string,
): HH3UnitCondition => ownValue(conditions, key) ?? newCondition()

/** Rules that bring their side one more reaction point while a unit with them is in play. */
const MORE_POINTS = [
  { stem: 'master of war' },
  { stem: 'golden exemplar', inPrimary: true },
  { stem: 'champion of the ruinstorm', inPrimary: true },
]

export function extraReactionPoints(rows: readonly HH3BattleUnitRow[], session?: HH3BattleSession): number {
  return MORE_POINTS.filter(({ stem, inPrimary }) =>
    rows.some(
      (row) =>
        (row.inPrimary || !inPrimary) &&
        !(session && conditionOf(session, row.key).destroyed) &&
        row.rules.some((rule) => ruleStem(rule) === stem),
    ),
  ).length
}
