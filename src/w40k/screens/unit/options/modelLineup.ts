/*
 * Describes the make-up of a unit at one size: how many models of each type it can have, and what
 * they start with. Both parts take their numbers from boundsAt, where a maximum of 0 means that
 * this size has no such model. The lineup still lists such a model if it is optional, with the
 * sizes that allow it, but the starting kit skips it.
 */
import { tg, tgModel } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import type { KitItem, OptionModel, PricedItem } from '@/w40k/datasheets/derived/options/records'
import { andShown, orShown, pricedShown } from '@/w40k/datasheets/derived/options/wording'
import { boundsAt, type ShownRule, translatedRule } from './choices'

/** How many models of a type a unit can have: "Up to 2". */
export interface LineupRow {
  count: string
  model: string
  note?: string
  unavailable: boolean
}

/**
 * Models that the unit must have come before optional ones; within both groups the datasheet's
 * order is kept.
 */
export function modelLineupOf(models: readonly OptionModel[], size: number): LineupRow[] {
  const ordered = [
    ...models.filter(({ optional }) => !optional),
    ...models.filter(({ optional }) => optional),
  ]
  return ordered.flatMap((model): LineupRow[] => {
    const { min, max } = boundsAt(model, size)
    if (max > 0) {
      const note = [placeNote(model, min, max), teamNote(model)].filter(Boolean).join(', ')
      // The filling model shows its maximum alone, so bounds of 4 and 9 give "9". For others the
      // same bounds give "4 to 9", and 0 and 2 give "Up to 2".
      const count =
        model.fill || min === max
          ? `${max}`
          : min === 0
            ? tr('Up to {n}', { n: max })
            : tr('{min} to {max}', { min, max })
      return [{ count, model: model.model, ...(note && { note }), unavailable: false }]
    }
    // A model that isn't optional gets no row at all at a size without it.
    if (!model.optional) return []
    const sizes = orShown(model.bySize.filter((at) => at.max > 0).map(({ models }) => `${models}`))
    return [
      {
        count: trc('lineup count', 'No'),
        model: model.model,
        note: tr('only in a unit of {sizes}', { sizes }),
        unavailable: true,
      },
    ]
  })
}

/** Note about an optional model that replaces another. */
function placeNote({ inPlaceOf, fill }: OptionModel, min: number, max: number): string | undefined {
  // A fixed number leaves nothing to choose, so there is no replacement to explain.
  if (!inPlaceOf || fill || min === max) return undefined
  const model = tgModel(inPlaceOf)
  // Judged by the untranslated name, because a plural in another language needn't end in "s".
  const many = /s$/i.test(inPlaceOf)
  if (min === 0) {
    return many
      ? tr('takes the place of one of the {model}', { model })
      : tr('takes the place of one {model}', { model })
  }
  return many
    ? tr('each one past {min} takes the place of one of the {model}', { min, model })
    : tr('each one past {min} takes the place of one {model}', { min, model })
}

const teamNote = ({ team }: OptionModel) =>
  team && tr('fielded together with {model}', { model: tgModel(team) })

// ---- Starting kit

/** The kit that a group of models starts with. `who` names the models if others start with something else. */
export interface KitGroup {
  who?: string
  models: string[]
  items: string
  rules: ShownRule[]
}

/** The words of a kit item, so that "Bolt pistol and chainsword" equals two separate items. */
const kitWords = ({ name, count }: KitItem): string[] =>
  name
    .split(/\s*[,&]\s*|\s+and\s+/i)
    .map((piece) =>
      piece
        .replace(/^\d+\s+/, '')
        .trim()
        .toLowerCase(),
    )
    .filter(Boolean)
    .flatMap((piece) => Array.from({ length: count }, () => piece))

export function startingKitOf(models: readonly OptionModel[], size: number): KitGroup[] {
  const groups = new Map<string, OptionModel[]>()
  for (const model of models) {
    if (!model.starts.length || boundsAt(model, size).max === 0) continue
    // Sorting makes the order of items irrelevant: "Chainsword and bolt pistol" gives "bolt
    // pistol|chainsword", as do the two items listed apart. An item with a count of 2 adds its
    // words twice, so two pistols don't equal one.
    const key = model.starts.flatMap(kitWords).sort().join('|')
    groups.set(key, [...(groups.get(key) ?? []), model])
  }
  return [...groups.values()].map((members) => {
    const names = members.map(({ model }) => model)
    const rules = members.flatMap(kitRules)
    // The members may write the same kit differently, so the filling model's wording is used, or
    // the first member's if none fills the unit. A rule that several members bring is kept once,
    // by name.
    return {
      ...(groups.size > 1 && { who: andShown(names.map(tg)) }),
      models: names,
      items: kitText(members.find(({ fill }) => fill) ?? members[0]!),
      rules: rules.filter(({ name }, at) => rules.findIndex((rule) => rule.name === name) === at),
    }
  })
}

/**
 * The default choices stand for what the model holds before anything is swapped.
 */
const startingChoices = ({ slots }: OptionModel) =>
  slots.flatMap(({ choices }) => choices.filter(({ isDefault }) => isDefault))

function kitText(model: OptionModel): string {
  const chosen = startingChoices(model).map(({ label, points }) => ({ name: label, points }))
  const priced: PricedItem[] = [...model.always, ...chosen]
  // Prices are matched by exact name, and fixed wargear is searched before default choices. An
  // item found in neither is shown without a price.
  const priceOf = (name: string) => priced.find((item) => item.name === name)?.points
  return model.starts.map((item) => pricedShown({ ...item, points: priceOf(item.name) })).join(', ')
}

/**
 * Rules come from the fixed wargear and the default choices, not from `starts`, whose items carry
 * only names and counts here.
 */
const kitRules = (model: OptionModel): ShownRule[] => [
  ...model.always.flatMap(({ name, rule }) => (rule ? [translatedRule(name, rule)] : [])),
  ...startingChoices(model).flatMap(({ label, rule, grants }) => [
    ...(rule ? [translatedRule(label, rule)] : []),
    ...grants.map(({ name, text }) => translatedRule(name, text)),
  ]),
]
