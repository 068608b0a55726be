import { groupBy } from '@/basics/grouping'
import { tg } from '@/i18n/content'
import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import type { RosterUnit } from '@/w40k/lists/records'
import {
  isMarkedDead,
  listsAgree,
  type MarkedUnit,
  markKey,
  markToken,
  type ParsedMark,
  parseMark,
  type UnitMark,
} from '@/w40k/lists/unitMarks'
import { unitChoiceLabels, withNickname } from './unitLabels'

// Marks that tell which units of a side are destroyed. In doubles, a side has two armies.

export type ListUnit = RosterUnit | SharedArmyUnit

/** One unit of a side. */
export interface UnitInstance extends MarkedUnit {
  uid: string
  /** 1 for the army of the side's second player. */
  army: 0 | 1
  /** The unit's index in its army. */
  index: number
  unit: ListUnit
}

export interface UnitList {
  units?: readonly ListUnit[]
  list?: string
}

/** The unit's id, or a substitute made from its index: an army from another phone may have units without an id. */
export const sharedUnitUid = (unit: { uid?: string }, index: number): string => unit.uid || `opp-${index}`

const armyInstances = (units: readonly ListUnit[] = [], list?: string, army: 0 | 1 = 0): UnitInstance[] =>
  units.map((unit, index) => ({
    name: unit.name,
    uid: sharedUnitUid(unit, index),
    list,
    army,
    index,
    unit,
  }))

export const sideInstances = (first?: UnitList, partner?: UnitList): UnitInstance[] => [
  ...armyInstances(first?.units, first?.list, 0),
  ...armyInstances(partner?.units, partner?.list, 1),
]

export const everyUnitDead = (marks: readonly UnitMark[], units: readonly UnitInstance[]): boolean =>
  units.length > 0 && units.every((unit) => isMarkedDead(marks, unit))

const covers = (mark: UnitMark, unit: MarkedUnit) => isMarkedDead([mark], unit)

/**
 * Marks the unit as destroyed, or all units of its name if it has no id. If they are all marked already, revives them.
 */
export function toggleMark(
  marks: readonly UnitMark[],
  instances: readonly UnitInstance[],
  target: MarkedUnit,
): UnitMark[] | undefined {
  const key = markKey(target.name)
  const namesakes = instances.filter(({ name }) => markKey(name) === key)
  const chosen = namesakes.filter(
    ({ uid, list }) => !target.uid || (uid === target.uid && listsAgree(list, target.list)),
  )
  if (!chosen.length) return undefined
  const kill = !everyUnitDead(marks, chosen)
  const dead = namesakes.filter((unit) => (chosen.includes(unit) ? kill : isMarkedDead(marks, unit)))
  const others = marks.filter((mark) => {
    const parsed = parseMark(mark)
    return parsed && markKey(parsed.name) !== key
  })
  if (dead.length === namesakes.length) return [...others, namesakes[0]!.name]
  return [...others, ...new Set(dead.map(markToken))]
}

/** Splits marks that stand for several units of one name into one mark per unit. */
export function marksByUnit(marks: readonly UnitMark[], instances: readonly UnitInstance[]): UnitMark[] {
  const groups = groupBy(instances, ({ name }) => markKey(name))
  const namesakes = [...groups.values()].filter(({ length }) => length > 1).flat()
  const single = marks.flatMap((mark) => {
    const units = namesakes.filter((unit) => covers(mark, unit))
    return units.length ? units.map(markToken) : [mark]
  })
  return [...new Set(single)]
}

// ---- Army lists on screen ----

/** Finds the unit of a list row. In a list merged from two armies, row ids begin with "a:" or "b:". */
function unitOfRow(instances: readonly UnitInstance[], uid: string, defaultArmy: number) {
  const [, letter, rest] = /^([ab]):(.*)$/.exec(uid) ?? []
  if (letter) {
    const own = instances.filter(({ army }) => army === (letter === 'a' ? 0 : 1))
    const found =
      own.find(({ unit }) => unit.uid === rest) ??
      own.find(({ unit, index }) => !unit.uid && rest === `u${index}`)
    if (found) return found
  }
  return instances.find((unit) => unit.army === defaultArmy && unit.uid === uid)
}

export function deadRowUids(
  marks: readonly UnitMark[],
  instances: readonly UnitInstance[],
  rows: readonly { uid: string }[],
  defaultArmy = 0,
): Set<string> {
  const isDead = ({ uid }: { uid: string }) => {
    const unit = unitOfRow(instances, uid, defaultArmy)
    return unit !== undefined && isMarkedDead(marks, unit)
  }
  return new Set(marks.length ? rows.filter(isDead).map(({ uid }) => uid) : [])
}

/**
 * Labels for a side's units, which tell even units with the same name apart. The keys are the units' marks: the texts
 * that are stored when a unit is destroyed.
 */
export function markRowLabels(instances: readonly UnitInstance[]): Map<UnitMark, string> {
  const namesakes = groupBy(instances, ({ name }) => markKey(name))
  const choices = unitChoiceLabels(instances.map(({ unit }) => unit))
  const shown = (label: string, { unit }: UnitInstance) => withNickname(tg(label), unit)
  return new Map(
    instances.map((unit, at) => {
      const token = markToken(unit)
      if (namesakes.get(markKey(unit.name))?.length === 1) return [token, shown(unit.name, unit)]
      const { attachedToUid } = unit.unit
      const squad = attachedToUid
        ? instances.findIndex(({ army, uid }) => army === unit.army && uid === attachedToUid)
        : -1
      const places = squad < 0 ? [at] : [at, squad]
      return [token, places.map((place) => shown(choices[place]!, instances[place]!)).join(' + ')]
    }),
  )
}

// ---- When a list is replaced ----

export function sameArmyList(a: SharedArmy | undefined, b: SharedArmy | undefined): boolean {
  if (!a || !b) return a === b
  const namesOf = ({ units }: SharedArmy) =>
    units.map((unit, index) => [sharedUnitUid(unit, index), markKey(unit.name)])
  return (a.listId ?? '') === (b.listId ?? '') && JSON.stringify(namesOf(a)) === JSON.stringify(namesOf(b))
}

interface Armies {
  from: readonly UnitInstance[]
  to: readonly UnitInstance[]
  /** The other army of a doubles team, which stays the same. */
  other?: readonly UnitInstance[]
}

const inOrder = (marks: Iterable<UnitMark>): UnitMark[] => [...new Set(marks)].sort()

/** Transfers the marks of destroyed units from the old list to the new one. All of these units have the same name. */
function carryNamesakes(marks: readonly UnitMark[], { from, to, other = [] }: Required<Armies>): UnitMark[] {
  const before = [...from, ...other]
  const after = [...to, ...other]
  if (!before.length || !after.length) return [...marks]
  const dead = new Set<UnitInstance>()
  const homeless: UnitMark[] = []
  for (const mark of marks) {
    if (parseMark(mark)?.uid === undefined || before.some((unit) => covers(mark, unit))) continue
    const covered = after.filter((unit) => covers(mark, unit))
    for (const unit of covered) dead.add(unit)
    if (!covered.length) homeless.push(mark)
  }
  for (const unit of other) if (isMarkedDead(marks, unit)) dead.add(unit)

  const places: ((unit: UnitInstance) => UnitInstance | undefined)[] = [
    (unit) => to.find((next) => next.uid === unit.uid && listsAgree(next.list, unit.list) && !dead.has(next)),
    (unit) => [to[from.indexOf(unit)]].find((next) => next && !dead.has(next)),
    () => to.find((next) => !dead.has(next)),
  ]
  let unplaced = from.filter((unit) => isMarkedDead(marks, unit))
  for (const placeOf of places) {
    unplaced = unplaced.filter((unit) => {
      const next = placeOf(unit)
      if (next) dead.add(next)
      return !next
    })
  }
  homeless.push(...unplaced.map(markToken))
  if (after.some((unit) => !dead.has(unit))) return inOrder([...[...dead].map(markToken), ...homeless])
  const bare = marks.find((mark) => parseMark(mark)?.uid === undefined)
  return [bare ?? after.map(({ name }) => name).sort()[0]!, ...inOrder(homeless)]
}

/** Adapts a side's marks after one of its armies has been replaced by another list. */
export function carryMarks(marks: readonly UnitMark[], { from, to, other = [] }: Armies): UnitMark[] {
  const parsed = marks.map((mark) => ({ mark, unit: parseMark(mark) }))
  const whole = parsed.filter((entry): entry is { mark: UnitMark; unit: ParsedMark } =>
    Boolean(entry.unit && !entry.unit.malformed),
  )
  const groups = groupBy(whole, ({ unit }) => markKey(unit.name))
  const carried = [...groups].flatMap(([key, group]) => {
    const named = (units: readonly UnitInstance[]) => units.filter(({ name }) => markKey(name) === key)
    return carryNamesakes(
      group.map(({ mark }) => mark),
      { from: named(from), to: named(to), other: named(other) },
    )
  })
  return [...carried, ...parsed.filter(({ unit }) => unit?.malformed).map(({ mark }) => mark)]
}
