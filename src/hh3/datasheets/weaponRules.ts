import { memoize } from '@/basics/memoize'
import { tgHeresy as tg } from '@/i18n/content'
import type { HH3Data, HH3Weapon, HH3WeaponMode } from '../data/records'

// The special rules and traits that a weapon prints, and their texts.

export interface HH3RuleToken {
  /** As printed, with its value: "Breaching (5+)". */
  label: string
  kind: 'special' | 'trait'
}

export const HH3_TRAIT_NOTE =
  'A trait carries no rules of its own. Other rules may operate differently for a weapon or a model with a specific trait, so the trait says what the weapon is to the rules that name it.'

/** The form in which names of weapon rules are compared: without their value, as words of letters and digits. */
export const weaponRuleBase = (name: string): string =>
  name
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(/\s*\([^()]*\)\s*$/, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** A comma that isn't inside brackets. */
const COMMA_BETWEEN_RULES = /,(?![^(]*\))/

/** The names in a printed cell, such as "Breaching (5+), Poisoned (3+, 4+)". */
export const splitRuleCell = (cell: string | undefined): string[] =>
  (cell ?? '')
    .replace(/\s+/g, ' ')
    .split(COMMA_BETWEEN_RULES)
    .map((piece) => piece.trim())
    .filter((piece) => piece && piece !== '-' && piece.toLowerCase() !== 'none')

const tokensIn = (cell: string | undefined, kind: HH3RuleToken['kind']): HH3RuleToken[] =>
  splitRuleCell(cell).map((label) => ({ label, kind }))

export const modeRuleTokens = memoize((mode: HH3WeaponMode): readonly HH3RuleToken[] => [
  ...tokensIn(mode.special, 'special'),
  ...tokensIn(mode.traits, 'trait'),
])

/** The rules and traits of all the weapon's modes, each once. */
export const weaponRuleTokens = memoize((weapon: HH3Weapon): readonly HH3RuleToken[] => {
  const found = new Map<string, HH3RuleToken>()
  for (const token of weapon.modes.flatMap(modeRuleTokens)) {
    const key = `${token.kind} ${token.label.toLowerCase()}`
    if (!found.has(key)) found.set(key, token)
  }
  return [...found.values()]
})

const glossary = memoize(
  (data: HH3Data): ReadonlyMap<string, string> =>
    new Map(
      (data.weaponRules ?? [])
        .filter(({ kind, text }) => kind === 'special' && text)
        .map(({ name, text }) => [weaponRuleBase(name), text]),
    ),
)

/**
 * The title and text of the card that explains a weapon's rule or trait. A trait has its card even if the game data
 * isn't loaded, since all traits share one text.
 */
export function weaponRuleEntry(
  data: HH3Data | undefined,
  { label, kind }: HH3RuleToken,
): { title: string; text: string } | undefined {
  if (kind === 'trait') return { title: `${label} (Trait)`, text: HH3_TRAIT_NOTE }
  const text = data && glossary(data).get(weaponRuleBase(label))
  return text ? { title: label, text } : undefined
}

const RANGED = [
  ['R', 'r'],
  ['FP', 'fp'],
  ['RS', 'rs'],
  ['AP', 'ap'],
  ['D', 'd'],
] as const
const MELEE = [
  ['IM', 'im'],
  ['AM', 'am'],
  ['SM', 'sm'],
  ['AP', 'ap'],
  ['D', 'd'],
] as const

/** The characteristics of a weapon profile, each with its column heading. */
export const modeCells = (mode: HH3WeaponMode): { label: string; value: string }[] =>
  (mode.kind === 'melee' ? MELEE : RANGED).map(([label, key]) => ({ label, value: tg(mode[key] || '-') }))
