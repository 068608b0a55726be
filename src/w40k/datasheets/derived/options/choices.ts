/*
 * Builds the display record for one option of a wargear slot. `optionChoiceOf` gathers the
 * option's kit, price, limits, granted abilities and notes. For the effect on other slots it
 * relies on two helpers that work in opposite directions: `emptied` looks at the slots this choice
 * clears, while `reopened` looks at the slots that the starting choice clears and this one leaves
 * alone. Both read the starting picks in `held`, where a missing key counts as zero.
 */
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import { wargearItemRule, wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { capBySize, capsOf, holderLimit, isSlotPool, type OptionInGroup, tightestCap } from './caps'
import { kitItemOf, type ModelKind, type OptionsContext, startingPicks } from './kit'
import type { KitItem, OptionChoice } from './records'
import { sharedLimitsOf } from './sharedLimits'
import { andShown, label, orShown, slotShown } from './wording'

/**
 * Each entry of the list is either a translated string or a falsy value (undefined, 0 or false)
 * for a note that doesn't apply. The filter at the end keeps the strings, so the notes stay in
 * this fixed order.
 */
function choiceNotes({ composition }: OptionsContext, { model, group, option }: OptionInGroup): string[] {
  const { requires, excludes, optMax = 0, addWounds, addKeyword, confersKeyword } = option
  const shown = (names: readonly string[]) => names.map((name) => tg(label(name)))
  // Compared with undefined below, not tested for truth, so a maximum of 0 still gives a note.
  const most = model.crossMax?.[option.name]
  const keyword = addKeyword ?? confersKeyword
  return [
    requires?.length && tr('needs {list}', { list: andShown(shown(requires)) }),
    excludes?.length && tr('not with {list}', { list: orShown(shown(excludes)) }),
    !isPickOne(group) && optMax > 1 && tr('up to {n} per model', { n: optMax }),
    most !== undefined &&
      (composition.singleModel
        ? tr('no more than {n}', { n: most })
        : tr('no more than {n} per model', { n: most })),
    addWounds && trn(addWounds, '+{n} wound', '+{n} wounds'),
    keyword && tr('gains {keyword}', { keyword: tg(keyword).toUpperCase() }),
  ].filter((note): note is string => typeof note === 'string')
}

/**
 * Looks up slots of the same model by name, in the order of `names`. A name that matches no slot
 * is dropped, and so is the holder's own slot, so a choice can't be shown as clearing itself.
 */
const groupsNamed = (
  { model, group }: Pick<OptionInGroup, 'model' | 'group'>,
  names: readonly string[] = [],
) => names.flatMap((name) => model.weaponGroups.find((other) => other !== group && other.name === name) ?? [])

/**
 * What the choice removes from other slots: their starting kit or, if a slot starts empty, the options that it would
 * offer.
 */
function emptied(
  { held }: ModelKind,
  holder: OptionInGroup,
): Pick<OptionChoice, 'alsoReplaces' | 'rulesOut' | 'rulesOutSlots'> {
  const alsoReplaces: KitItem[] = []
  const rulesOut: string[] = []
  const rulesOutSlots: string[] = []
  for (const other of groupsNamed(holder, holder.option.clearsGroups)) {
    // An empty result means that the slot has no starting kit to lose, so the text describes what
    // becomes unavailable instead.
    const lost = startingPicks(other, held)
    if (lost.length) {
      alsoReplaces.push(...lost)
    } else if (other.options.length <= 3) {
      // Up to three options are named one by one: a slot with Pistol and Shield gives "Pistol or
      // Shield".
      rulesOut.push(orShown(other.options.map((option) => tg(label(option.name)))))
    } else {
      rulesOut.push(slotShown(other.name))
      // The untranslated slot name is kept as well, because `rulesOut` holds only display text.
      rulesOutSlots.push(other.name)
    }
  }
  return { alsoReplaces, rulesOut, ...(rulesOutSlots.length && { rulesOutSlots }) }
}

/** Kit that comes with this choice, in slots that the starting choice leaves empty. */
function reopened({ held }: ModelKind, holder: OptionInGroup): NonNullable<OptionChoice['reopens']> {
  const { group, option } = holder
  const start = group.options.find((other) => (held[optKey(other)] ?? 0) > 0)
  // Nothing is reopened if the slot isn't pick-one, if it starts empty, or if this is the starting
  // choice itself.
  if (!isPickOne(group) || !start || start === option) return []
  return groupsNamed(holder, start.clearsGroups).flatMap((other) => {
    const [first] = other.options
    // A slot that this choice clears too stays empty. A slot that isn't pick-one gains nothing
    // automatically, so it is skipped.
    if (!first || !isPickOne(other) || option.clearsGroups?.includes(other.name)) return []
    return [{ ...kitItemOf(first), ...(first.addWounds && { addWounds: first.addWounds }) }]
  })
}

export function optionChoiceOf(card: OptionsContext, kind: ModelKind, holder: OptionInGroup): OptionChoice {
  const { composition, abilities, sizes } = card
  const { model, group, option } = holder
  // This call also marks the item as shown, so it is needed even where the result is undefined.
  const points = card.priced(option.name)
  const rule = option.weapons.length ? undefined : wargearItemRule(abilities, option)
  const grants = (option.grantsAbility ?? []).map((name) => ({
    name,
    text: abilities.find((ability) => norm(ability.name) === norm(name))?.description ?? '',
  }))
  const reopens = reopened(kind, holder)
  // True if a single pooled limit matches this option's tightest limit at each size. `every` also
  // holds for an empty list, which is why the result is combined with `kind.sizes.length > 0`
  // below.
  const limitIsPool = capsOf(composition, holder).some(
    (cap) =>
      isSlotPool(composition, cap, { model, group }) &&
      capBySize(cap, kind.sizes).every(({ models, max }) => max === tightestCap(composition, holder, models)),
  )
  const startsWith = kind.held[optKey(option)] ?? 0
  return {
    ...kitItemOf(option),
    label: label(option.name),
    isDefault: startsWith > 0,
    startsWith,
    ...(points !== undefined && { points }),
    limits: sizes.flatMap((models) => {
      // Uses the sizes of the whole card, not just those of this model type. An undefined limit
      // gives no entry for that size.
      const max = holderLimit(composition, holder, models)
      return max === undefined ? [] : [{ models, max }]
    }),
    limitIsPool: kind.sizes.length > 0 && limitIsPool,
    shared: sharedLimitsOf(card, kind, holder),
    ...emptied(kind, holder),
    ...(reopens.length && { reopens }),
    grants: grants.filter(
      ({ name, text }) =>
        !rule || (text.trim() !== rule && wargearRuleKey(name) !== wargearRuleKey(option.name)),
    ),
    ...(rule && { rule }),
    notes: choiceNotes(card, holder),
  }
}
