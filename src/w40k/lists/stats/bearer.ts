/*
 * Finds which statline a model uses, which models are Characters and, from both, which model of a
 * unit bears its Enhancement. Names are folded before they are compared, except where model names
 * from the same composition are matched.
 */
import { foldName } from '@/basics/names'
import type { CompModel, Datasheet, ModelProfile } from '@/w40k/data/records'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import type { RosterUnit } from '@/w40k/lists/records'

export function statlineOf(datasheet: Datasheet, model: CompModel): ModelProfile | undefined {
  const { statlines, composition } = datasheet
  const key = foldName(model.statMatch ?? model.name)
  const exact = statlines.find((line) => foldName(line.label) === key)
  if (exact) return exact
  // Labels that begin the model's name. With "Guard" and "Guard Captain" as labels, "Guard Captain
  // with sword" matches both, and the longer one wins.
  const heads = statlines.filter((line) => line.label && key.startsWith(foldName(line.label)))
  const longest = heads.sort((a, b) => b.label.length - a.label.length)[0]
  const [first] = statlines
  if (longest || !first) return longest
  // The first statline is the fallback, unless its label names another model of the unit. Then the
  // line named after the datasheet is preferred, if there is one.
  const ofAnother = composition?.models.some(
    (other) => other.name !== model.name && foldName(other.name) === foldName(first.label),
  )
  return (ofAnother && statlines.find((line) => foldName(line.label) === foldName(datasheet.name))) || first
}

/** Tells which models of the unit are Characters. */
export function characterModels({ modelKeywords }: Datasheet): (model: string) => boolean {
  // Without model keywords the result is false for every model, even if the datasheet as a whole
  // is a Character.
  const rows = (modelKeywords ?? []).filter(({ keyword }) => foldName(keyword) === 'character')
  const names = new Set(rows.flatMap(({ models }) => models.map(foldName)))
  return (model) => names.has(foldName(model))
}

export interface EnhancementBearer {
  model: string
  size: number
}

/** The model that bears the unit's Enhancement; undefined for a unit of one model. */
export function enhancementBearer(
  datasheet: Datasheet,
  unit: RosterUnit | undefined,
): EnhancementBearer | undefined {
  if (!unit?.enhancementName) return undefined
  const { composition, size } = compositionAndSizeOf(datasheet, unit)
  if (!composition || size <= 1) return undefined
  const { counts } = unitLoadout(composition, size, unit.comp)
  const fielded = composition.models.filter((model) => (counts[model.name] ?? 0) > 0)
  const isCharacter = characterModels(datasheet)
  // A missing statline or a W that is no number counts as 0, so that it can't turn the maximum
  // into NaN.
  const wounds = (model: CompModel) => Number(statlineOf(datasheet, model)?.W) || 0
  const most = Math.max(...fielded.map(wounds))
  // A Character comes first, whatever its Wounds. Otherwise the first model with the most: Wounds
  // of 2, 3 and 3 pick the second.
  const bearer =
    fielded.find((model) => isCharacter(model.name)) ?? fielded.find((model) => wounds(model) === most)
  return bearer && { model: bearer.name, size }
}
