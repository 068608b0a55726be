import { memoize } from '@/basics/memoize'
import { foldName, lowerKey } from '@/basics/names'
import { isLetter } from '@/i18n/naming'
import type { Datasheet, ModelProfile } from '@/w40k/data/records'
import type { KitRule } from '@/w40k/lists/loadout/kitRules'
import {
  type AbilityText,
  BEARER_SAVE,
  firstDigitOf,
  INVULN_NAME,
  INVULN_ROW_NAME,
  invulnFromRows,
  invulnOnlyValue,
  saveRollText,
} from './saves'

/** Only the first sentence is read, because anything else that the wargear does comes after its save. */
function bearerInvuln(text: string): string | undefined {
  const [, digit, limit] = BEARER_SAVE.exec(text.trim().replace(/\.\s[\s\S]*$/, '.')) ?? []
  return digit && saveRollText(digit, limit !== undefined)
}

export const kitInvuln = (abilities: readonly KitRule[]): string | undefined =>
  abilities.map(({ text }) => bearerInvuln(text)).find(Boolean)

/** Whether any wargear on the datasheet gives its bearer a save. Most have none, so the loadout needn't be read. */
export const hasWargearSaves = memoize(({ abilities, composition }: Datasheet): boolean => {
  const kit = (composition?.models ?? []).flatMap(({ fixedAbilities = [], weaponGroups }) => [
    ...fixedAbilities,
    ...weaponGroups.flatMap(({ options }) => options),
  ])
  const texts = [...abilities.map(({ description }) => description), ...kit.map(({ text = '' }) => text)]
  return texts.some(bearerInvuln)
})

/** Normalises model and profile names: letter case, quote marks and a final "[Legends]" don't matter. */
const foldProfile = (name: string): string => foldName(name).replace(/\s*\[legends\]$/, '')

function namedIn(text: string, name: string): boolean {
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    const behind = text.slice(at + name.length)
    const plurals = [behind, behind.replace(/^s/, ''), behind.replace(/^es/, '')]
    if (!isLetter(text.charAt(at - 1)) && plurals.some((rest) => !isLetter(rest.charAt(0)))) return true
  }
  return false
}

/** The models that a printed invulnerable save is limited to; null when it does not single any out. */
export function invulnHolders(text: string, models: readonly string[]): Set<string> | null {
  const words = lowerKey(text)
  if (!/\bonly\b|\bmodels? in this unit (?:has|have)\b|\bother than\b/.test(words)) return null
  const names = [...new Set(models.map(foldProfile))]
  const named = names.filter((name) => name.length > 2 && namedIn(words, name))
  if (!named.length) return null
  const holders = /\bother than\b/.test(words) ? names.filter((name) => !named.includes(name)) : named
  return holders.length && holders.length < names.length ? new Set(holders) : null
}

interface ProfileRow {
  label?: string
  models?: Readonly<Record<string, number>>
  inv?: string
}

const labelKey = (label: string) => foldProfile(label).replace(/s$/, '')
const ownInvuln = (profile: ModelProfile) => profile.InvSv ?? ''

/** The save printed on the row's own profile; null if it prints none, undefined if the profiles don't differ. */
function printedProfileInvuln(row: ProfileRow, datasheet: Datasheet): string | null | undefined {
  const { statlines } = datasheet
  if (statlines.length < 2 || new Set(statlines.map(ownInvuln)).size < 2) return undefined
  const { label } = row
  const profile = label && statlines.find((line) => labelKey(line.label) === labelKey(label))
  return profile ? ownInvuln(profile) || null : undefined
}

export const saveRollOf = (save: string | null | undefined) => firstDigitOf(save ?? undefined) ?? 99

function sheetInvuln(row: ProfileRow, datasheet: Datasheet, sheet: string | undefined): string | undefined {
  const qualified = Boolean(sheet?.endsWith('*'))
  const printed = printedProfileInvuln(row, datasheet)
  if (printed !== undefined) {
    return sheet && !qualified && saveRollOf(sheet) < saveRollOf(printed) ? sheet : (printed ?? undefined)
  }
  if (!qualified || datasheet.statlines.length < 2) return sheet
  const ability = datasheet.abilities.find(
    ({ name, wargearConditional }) => INVULN_NAME.test(name) && !wargearConditional,
  )
  const models = (datasheet.composition?.models ?? []).map((model) => model.name)
  const holders = ability && invulnHolders(ability.description ?? '', models)
  const names = [...(row.label ? [row.label] : []), ...Object.keys(row.models ?? {})].map(foldProfile)
  return !holders || !names.length || names.some((name) => holders.has(name)) ? sheet : undefined
}

/** The invulnerable save to show on one row of characteristics, given the one that the sheet's abilities state. */
export function profileInvuln(
  row: ProfileRow,
  datasheet: Datasheet,
  sheet: string | undefined,
): string | undefined {
  const { inv } = row
  const ofSheet = sheetInvuln(row, datasheet, sheet)
  if (!inv || !ofSheet) return inv ?? ofSheet
  if (saveRollOf(inv) !== saveRollOf(ofSheet)) return saveRollOf(inv) < saveRollOf(ofSheet) ? inv : ofSheet
  return ofSheet.endsWith('*') && !inv.endsWith('*') ? inv : ofSheet
}

/** Whether an ability row only repeats the invulnerable save that the characteristics show. */
export function repeatsInvulnCell(row: AbilityText, rows: readonly AbilityText[]): boolean {
  if (!INVULN_ROW_NAME.test(row.name)) return false
  if (row.tag === 'Wargear') {
    const value = /(\d\+)\s+invulnerable save/i.exec(row.description)?.[1]
    return value !== undefined && invulnFromRows(rows)?.replace('*', '') === value
  }
  const value = row.tag ? undefined : invulnOnlyValue(row.description)
  if (!value) return false
  // A better save from a Leader, an Enhancement or wargear makes the printed one redundant.
  const isBetter = (other: AbilityText) => {
    const save = INVULN_NAME.test(other.name) ? invulnFromRows([other]) : undefined
    return !save?.endsWith('*') && saveRollOf(save) < saveRollOf(value)
  }
  return value === invulnFromRows(rows) || rows.some(isBetter)
}
