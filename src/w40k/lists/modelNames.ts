import { groupBy } from '@/basics/grouping'
import { tgModel } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { unitLoadout } from './loadout/defaults'
import { foldModelName } from './loadout/nameKeys'
import { compositionAndSizeOf } from './loadout/unitSizes'
import type { Roster, RosterUnit } from './records'
import { unitData } from './unitData'

// Names that players give to single models, stored by model type and by the model's index within that type.

type ModelNames = RosterUnit['modelNames']

export interface ModelSlot {
  model: string
  index: number
  /** Models of this type in the unit. */
  count: number
}

/** Maximum length of the name of a unit or a model. */
export const MAX_NAME_LENGTH = 40

export const truncatedName = (text: string): string => cutText(text.trim(), MAX_NAME_LENGTH).trim()

/** The models that can have names of their own; a single model goes by the unit's name. */
export function modelSlots(roster: Roster, unit: RosterUnit): ModelSlot[] {
  const { composition, size } = compositionAndSizeOf(unitData(roster, unit), unit)
  if (!composition) return []
  const { counts } = unitLoadout(composition, size, unit.comp)
  const slots = composition.models.flatMap(({ name: model }) => {
    const count = counts[model] ?? 0
    return Array.from({ length: count }, (_, index) => ({ model, index, count }))
  })
  return slots.length > 1 ? slots : []
}

/** The names that the player gave to models, by the current name of the model's type. */
export function modelNamesOf(roster: Roster, unit: RosterUnit): ModelNames {
  if (!unit.modelNames) return undefined
  const { composition } = compositionAndSizeOf(unitData(roster, unit), unit)
  if (!composition) return unit.modelNames
  const { models, modelMigrations = [] } = composition
  const called = new Map([
    ...modelMigrations.flatMap(({ from, to, splitOption }) =>
      splitOption ? [] : [[foldModelName(from), to] as const],
    ),
    ...models.map(({ name }) => [foldModelName(name), name] as const),
  ])
  const types = groupBy(Object.entries(unit.modelNames), ([type]) => called.get(foldModelName(type)) ?? type)
  return Object.fromEntries([...types].map(([type, lists]) => [type, lists.flatMap(([, names]) => names)]))
}

export const nameAt = (names: ModelNames, { model, index }: Pick<ModelSlot, 'model' | 'index'>): string =>
  names?.[model]?.[index]?.trim() ?? ''

export const slotLabel = ({ model, index, count }: ModelSlot): string =>
  count > 1 ? `${tgModel(model)} ${index + 1}` : tgModel(model)

/** The names with one of them changed; undefined once no model has a name. */
export function withModelName(
  names: ModelNames,
  { model, index }: Pick<ModelSlot, 'model' | 'index'>,
  name: string,
): ModelNames {
  const { [model]: before = [], ...rest } = names ?? {}
  const list = Array.from({ length: Math.max(before.length, index + 1) }, (_, at) => before[at] ?? '')
  list[index] = truncatedName(name)
  while (list.at(-1) === '') list.pop()
  const next = list.length ? { ...names, [model]: list } : rest
  return Object.keys(next).length ? next : undefined
}

export interface NamedModel extends ModelSlot {
  name: string
}

function namedModels(roster: Roster, unit: RosterUnit): NamedModel[] {
  const names = modelNamesOf(roster, unit)
  if (!names) return []
  return modelSlots(roster, unit).flatMap((slot) => {
    const name = nameAt(names, slot)
    return name ? [{ ...slot, name }] : []
  })
}

/** The line with the models' names below a unit: "Titus (Sergeant), Marek (Brother 2)". */
export const modelNamesLine = (roster: Roster, unit: RosterUnit): string =>
  namedModels(roster, unit)
    .map((named) => `${named.name} (${slotLabel(named)})`)
    .join(', ')
