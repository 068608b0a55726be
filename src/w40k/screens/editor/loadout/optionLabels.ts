/*
 * Turns loadout options and picks into the short texts shown beside them: names, counts, caps,
 * rules and the reason why a slot is closed. The functions are independent and keep no state.
 * Those that return undefined do so when there is nothing to add, and slotSharedText supplies the
 * text that optionRuleShown then leaves out for each option.
 */
import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { cleanWeaponName, optionProfileLabel, titleCaseWeapon } from '@/i18n/naming'
import { joinWithColon, tr } from '@/i18n/tr'
import type { CompModel, Datasheet, WeaponGroup, WeaponOption, WeaponProfile } from '@/w40k/data/records'
import { label, orShown, slotShown } from '@/w40k/datasheets/derived/options/wording'
import { nameIncludesCount, optionWeaponCount } from '@/w40k/lists/loadout/carriedWeapons'
import { effOptMax } from '@/w40k/lists/loadout/groups'
import { wargearItemRule, wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import type { PickMap } from '@/w40k/lists/records'

// How the choices of a loadout are worded.

/** Name of the option, without its slot, which is shown above it. */
export const optionLabelShown = ({ name }: WeaponOption): string => translatedGear(titleCaseWeapon(name))

export function optionWeaponLabelShown(option: WeaponOption, weapon: WeaponProfile): string | undefined {
  const label = optionProfileLabel(option.weapons, weapon)
  if (label === undefined) return undefined
  // A count is added only if the label is the weapon's own name; a label that merely tells
  // profiles apart gets none.
  const isName = label === titleCaseWeapon(cleanWeaponName(weapon.name))
  const n = isName ? (optionWeaponCount(option, weapon.name) ?? 1) : 1
  return n > 1 ? `${tg(label)} ×${n}` : tg(label)
}

const UNLIMITED = Number.POSITIVE_INFINITY

export function optionCapShown(option: WeaponOption, size: number): string {
  // A missing limit counts as infinite, so Math.min ignores it.
  const capAt = (models: number) =>
    Math.min(effOptMax(option, models) ?? UNLIMITED, option.unitMax ?? UNLIMITED)
  const now = capAt(size)
  const text = tr('max {min}{v}', { min: now, v: option.unitMax === undefined ? '' : tr(' / unit') })
  // Finds the nearest larger unit size at which the cap changes. "At least 10" starts at 10 and
  // "greater than 10" at 11; other rules are not announced. With a cap of 1 that rises to 2 at ten
  // models, a unit of five reads "max 1 · 2 at 10 models".
  const next = (option.sizeRules ?? [])
    .flatMap(({ op, models }) => (op === 'atLeast' ? [models] : op === 'greaterThan' ? [models + 1] : []))
    .filter((models) => models > size)
    .sort((a, b) => a - b)
    .find((models) => capAt(models) !== now && Number.isFinite(capAt(models)))
  return next === undefined ? text : text + tr(' · {n} at {size} models', { n: capAt(next), size: next })
}

/** The text that every option of the group repeats; it is shown once. */
export function slotSharedText({ options }: WeaponGroup): string | undefined {
  // A single option has nothing to share, so its text stays with the option.
  const text = options[0]?.text?.trim()
  return options.length > 1 && text && options.every((option) => option.text?.trim() === text)
    ? text
    : undefined
}

/** What the option gives besides its weapons. */
export function optionRuleShown(
  datasheet: Pick<Datasheet, 'abilities'> | undefined,
  option: WeaponOption,
  sharedText?: string,
): string | undefined {
  const abilities = new Map(
    (datasheet?.abilities ?? []).map(({ name, description }) => [norm(name), description?.trim() ?? '']),
  )
  const item = wargearItemRule(datasheet?.abilities, option)
  const granted = (option.grantsAbility ?? []).flatMap((name) => {
    const text = abilities.get(norm(name))
    // Skips an ability that has the option's own name or repeats the item's rule word for word.
    const repeats = wargearRuleKey(name) === wargearRuleKey(option.name) || text === item
    return text && !repeats ? [joinWithColon(tg(name), tg(text))] : []
  })
  const lines = [...(item && item !== sharedText ? [tg(item)] : []), ...granted]
  if (lines.length) return lines.join('\n')
  // The option's own text is a fallback, used only if neither an item rule nor a granted ability
  // produced a line.
  const own = option.text?.trim()
  return own && own !== sharedText ? tg(own) : undefined
}

/** Says which choice closes a wargear slot: "Not with Cannon in gun" if a Cannon is in the slot "gun". */
export function slotClosedShown(
  model: CompModel,
  groupName: string,
  picks: Readonly<PickMap>,
): string | undefined {
  const closes = (option: WeaponOption) => option.clearsGroups?.includes(groupName)
  for (const group of model.weaponGroups) {
    if (group.name === groupName) continue
    const closing = group.options.filter((option) => closes(option) && (picks[optKey(option)] ?? 0) > 0)
    if (!closing.length) continue
    // If every option of that slot closes the group, switching to another one wouldn't open it, so
    // no choice is blamed and later slots aren't searched.
    if (group.options.every(closes)) return undefined
    return tr('Not with {pick} in {slot}', {
      pick: orShown(closing.map((option) => translatedGear(label(option.name)))),
      slot: slotShown(group.name),
    })
  }
  return undefined
}

/** The suffix " ×2" for two of an item. Empty for one, or if the item's name includes the number. */
export function countTag(name: string, own: number | undefined, countOf?: (name: string) => number): string {
  // A number in the name outranks both counts, and the item's own count outranks countOf.
  const n = nameIncludesCount(name) ? 1 : (own ?? countOf?.(name) ?? 1)
  return n > 1 ? ` ×${n}` : ''
}
