import { tg } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import type { WeaponOption } from '@/w40k/data/records'
import type { KitItem, PricedItem } from './records'

// The names of kit, slots and sizes wherever wargear options are shown.

export const label = (name: string): string => titleCaseWeapon(cleanWeaponName(name))

export const modelLabel = (name: string): string => name.replace(/\s*\[legends\]\s*$/i, '')

/** The weapon's name without the profile: "Plasma Pistol" for each of its two rows. */
export const weaponLabel = (name: string): string => label(name.replace(/\s+[-–]\s+[\s\S]*$/, ''))

export const weaponLabels = ({ weapons }: Pick<WeaponOption, 'weapons'>): string[] => [
  ...new Set(weapons.map((weapon) => weaponLabel(weapon.name))),
]

const split = (list: readonly string[]) => ({ first: list.slice(0, -1).join(', '), second: list.at(-1) })

export const andShown = (list: readonly string[]): string =>
  list.length > 1 ? tr('{first} and {second}', split(list)) : (list[0] ?? '')

export const orShown = (list: readonly string[]): string =>
  list.length > 1 ? tr('{first} or {second}', split(list)) : (list[0] ?? '')

type Item = PricedItem & Partial<KitItem>

export function itemShown({ name, count = 1 }: Item): string {
  const shown = translatedGear(name)
  return count > 1 && !/^\d/.test(name) ? tr('{n}x {name}', { n: count, name: shown }) : shown
}

export const pricedShown = (item: Item): string =>
  item.points ? tr('{item} (+{points} pts)', { item: itemShown(item), points: item.points }) : itemShown(item)

/** A slot's name for use within a sentence: "main weapon" instead of "Main weapon". */
export function slotShown(name: string): string {
  const shown = tg(name)
  return shown === name ? name.toLowerCase() : shown
}

export const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1)

/** "5 models", or "1+4 models" if `makeup` is "1+4". */
export const sizeLabel = ({ models, makeup }: { models: number; makeup?: string }): string =>
  trn(models, '{n} model', '{n} models', makeup ? { n: makeup } : undefined)
