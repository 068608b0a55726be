import { chainFrom, groupBy } from '@/basics/grouping'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { CardChoice } from '@/w40k/data/secondaryCards'
import type { SecondaryEvent } from '../../records'
import { unitChoiceLabels, withNickname } from '../unitLabels'

// Reads a player's pick for a card: unit indexes (`[0,2]`), the unit that guards each objective (`{"centre":1}`), or a
// typed name.

export interface PickableUnit {
  name: string
  uid?: string
  warlord?: boolean
  enhancementName?: string
  upgradeName?: string
  attachedToUid?: string
  nickname?: string
}

export interface UnitChoiceOption {
  label: string
  /** Index that is stored when the option is picked. */
  index: number
  /** Indexes of all units that are attached to each other. */
  group: number[]
}

/** The parsed JSON; undefined if the text isn't JSON. */
function parsed(text: string | undefined): unknown {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return undefined
  }
}

const isNumber = (value: unknown): value is number => typeof value === 'number'

export function parseUnitChoice(text: string | undefined): number[] {
  const value = parsed(text)
  return Array.isArray(value) ? value.filter(isNumber) : []
}

/**
 * Returns the unit name that the player typed as their pick for a card; undefined if the stored pick is a JSON array or
 * object.
 */
export function unitChoiceFreeText(text: string | undefined): string | undefined {
  if (!text) return undefined
  const value = parsed(text)
  if (value === undefined) return text
  return typeof value === 'object' && value !== null ? undefined : String(value)
}

/** A leader and the unit it is attached to are one option. */
export function unitChoiceOptions(units: readonly PickableUnit[]): UnitChoiceOption[] {
  const labels = unitChoiceLabels(units)
  const places = units.map((_, at) => at)
  const ledBy = (at: number) => {
    const { attachedToUid } = units[at]!
    return attachedToUid ? places.find((place) => units[place]!.uid === attachedToUid) : undefined
  }
  return [...groupBy(places, (at) => chainFrom(at, ledBy).at(-1)!)].map(([host, members]) => {
    const group = [...members.filter((at) => at !== host), host]
    const label = group.map((at) => withNickname(tg(labels[at]!), units[at]!)).join(' + ')
    return { label, index: group[0]!, group }
  })
}

const unitChoiceOptionFor = (
  place: number,
  options: readonly UnitChoiceOption[],
): UnitChoiceOption | undefined => options.find(({ group }) => group.includes(place))

const labelAt = (place: number, labels: readonly string[], options: readonly UnitChoiceOption[] = []) =>
  unitChoiceOptionFor(place, options)?.label ?? labels[place]

export function markedUnitNames(
  text: string | undefined,
  labels: readonly string[],
  options?: readonly UnitChoiceOption[],
): string[] {
  const typed = unitChoiceFreeText(text)
  const names = typed ? [typed] : parseUnitChoice(text).map((place) => labelAt(place, labels, options))
  return [...new Set(names.filter((name): name is string => Boolean(name)))]
}

/** Converts a pick's unit indexes from one order of ids to another; drops units missing from the new one. */
export function reindexedPick(text: string, from: readonly string[], to: readonly string[]): string {
  const value = parsed(text)
  if (typeof value !== 'object' || value === null) return text
  const placeOf = (unit: unknown) => {
    const id = isNumber(unit) ? from[unit] : undefined
    return id === undefined || to[unit as number] === id ? unit : to.indexOf(id)
  }
  const entries = Object.entries(value)
    .map(([key, unit]) => [key, placeOf(unit)] as const)
    .filter(([, unit]) => unit !== -1)
  return JSON.stringify(Array.isArray(value) ? entries.map(([, unit]) => unit) : Object.fromEntries(entries))
}

/** Whether the pick has to be made again this turn. */
export const choiceAskedAgain = (
  choice: CardChoice,
  event: Pick<SecondaryEvent, 'roundDrawn'> | undefined,
  round: number,
  ownTurn: boolean,
): boolean => choice.renews === 'own-turn' && ownTurn && round > (event?.roundDrawn ?? 1)

// ---- Units that guard objectives ----

/** The guard of each objective, by the objective's id: the unit's index, or a typed name. */
export function parseGuardianChoice(text: string | undefined): Map<string, number | string> {
  const value = parsed(text)
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return new Map()
  return new Map(
    Object.entries(value).filter(
      (entry): entry is [string, number | string] => isNumber(entry[1]) || typeof entry[1] === 'string',
    ),
  )
}

export const guardianEntries = (
  text: string | undefined,
  labels: readonly string[],
  options?: readonly UnitChoiceOption[],
) =>
  [...parseGuardianChoice(text)].map(([objectiveId, guard]) => ({
    objectiveId,
    unitLabel: isNumber(guard)
      ? (labelAt(guard, labels, options) ?? tr('Unit #{v}', { v: guard + 1 }))
      : guard,
  }))

// ---- Destroyed units ----

interface MarkableRow {
  side: Side
  name: string
  uid?: string
  dead: boolean
}

/** Leaves out options whose units are all destroyed, unless they are picked already. */
export function livingChoiceOptions(
  options: readonly UnitChoiceOption[],
  units: readonly PickableUnit[],
  rows: readonly MarkableRow[],
  side: Side,
  picked: readonly number[] = [],
): UnitChoiceOption[] {
  const dead = rows.filter((row) => row.dead && row.side === side)
  const isDead = (place: number) => {
    const unit = units[place]
    return dead.some((row) => (unit?.uid ? row.uid === unit.uid : row.name === unit?.name))
  }
  return options.filter(({ group }) => group.some((place) => picked.includes(place) || !isDead(place)))
}

/** Removes destroyed units from the stored pick of which unit guards which objective. */
export function withoutDestroyedGuards(
  text: string | undefined,
  options: readonly UnitChoiceOption[],
  living: readonly UnitChoiceOption[],
): string {
  const stands = (guard: number | string) =>
    !isNumber(guard) || !unitChoiceOptionFor(guard, options) || unitChoiceOptionFor(guard, living)
  return JSON.stringify(
    Object.fromEntries([...parseGuardianChoice(text)].filter(([, guard]) => stands(guard))),
  )
}
