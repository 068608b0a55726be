/*
 * Puts together everything the options panel shows for one unit size. Variants that merely replace
 * the filling model are first taken out of the list of models, and come back as statements in that
 * model's block. Lineup, kit and blocks are then built from the same remaining models, so a
 * variant isn't listed twice.
 */
import { capital } from '@/basics/names'
import { tgModel } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { OptionModel, WargearOptionsView } from '@/w40k/datasheets/derived/options/records'
import { boundsAt, sharedAt } from './choices'
import { type KitGroup, type LineupRow, modelLineupOf, startingKitOf } from './modelLineup'
import { foldStatement, type OptionStatement, optionStatementsOf } from './statements'

/** The wargear options of a datasheet at one unit size, in the words of a printed datasheet. */
export interface OptionsSheet {
  size: number
  lineup: LineupRow[]
  kit: KitGroup[]
  blocks: OptionBlock[]
}

export interface OptionBlock {
  model: string
  details: string[]
  sameAs?: string
  statements: OptionStatement[]
  unavailable: boolean
}

/**
 * Getters and a function, so that the texts are translated when read and not once on import.
 */
export const SHEET_HEADINGS = {
  lineup: (size: number, points?: number): string =>
    points === undefined
      ? tr('In a unit of {size}', { size })
      : tr('In a unit of {size} · {points} pts', { size, points }),
  get kitEvery() {
    return tr('Every model starts with')
  },
  get kit() {
    return tr('Starts with')
  },
  get extras() {
    return tr('Also available')
  },
}

export function optionsSheet(view: WargearOptionsView, size: number): OptionsSheet {
  const fill = view.models.find((model) => model.fill)
  // A variant folds only into the filling model; one that replaces another model keeps its own row
  // and block.
  const isFolded = ({ fold, inPlaceOf }: OptionModel) => Boolean(fold && fill && inPlaceOf === fill.model)
  const shown = view.models.filter((model) => !isFolded(model))
  const blocks = shown.flatMap((model) => {
    const folds = model === fill ? view.models.filter(isFolded) : []
    const statements = [
      ...optionStatementsOf(model, size),
      ...folds.map((variant) => foldStatement(view, variant, size, model)),
    ]
    const details = model.shared.map((limit) => capital(sharedAt(limit, size, false)))
    // A model with nothing to say gets no block, though it may still appear in the lineup and kit.
    if (!statements.length && !details.length && !model.sameAs) return []
    const sameAs = model.sameAs && tr('Same options as {model}', { model: tgModel(model.sameAs) })
    const unavailable = boundsAt(model, size).max === 0
    return [{ model: model.model, details, ...(sameAs && { sameAs }), statements, unavailable }]
  })
  return {
    size,
    lineup: view.single ? [] : modelLineupOf(shown, size),
    kit: startingKitOf(shown, size),
    blocks,
  }
}
