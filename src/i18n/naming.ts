export interface WeaponStripProfile {
  kind?: 'ranged' | 'melee'
  range?: string
  a?: string
  skill?: string
  s?: string
  ap?: string
  d?: string
}

interface Profile extends WeaponStripProfile {
  name: string
}

interface Option {
  name: string
  weapons?: readonly Profile[]
}

export interface WeaponStripLabels {
  a: string
  bs: string
  ws: string
  s: string
  ap: string
  d: string
}

const WEAPON_SMALL_WORDS = 'of the and a an in on with to for by per from at'.split(' ')
const RULE_SMALL_WORDS = [
  ...WEAPON_SMALL_WORDS,
  ...'or nor but as vs via into onto upon da wiv fer'.split(' '),
]
const PROFILE_SEPARATOR = /\s[-–—]\s/

/** Removes the arrow marks with which the name of a weapon's profile may begin. */
export function cleanWeaponName(name: string): string {
  return name.replace(/^[\s➤▸▶►]+/, '').trim()
}

const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

export function titleCaseWeapon(name: string): string {
  const words = name.split(' ')
  const first = words.findIndex(cleanWeaponName)
  const titled = words.map((word, index) => {
    const lower = word.toLowerCase()
    if (index > first && WEAPON_SMALL_WORDS.includes(lower)) return lower
    return word.split('-').map(capitalised).join('-')
  })
  return titled.join(' ')
}

/** The profile's own part of a name: "Supercharge" in "➤ Plasma pistol - supercharge". */
export function weaponProfileLabel(name: string): string | undefined {
  const clean = cleanWeaponName(name)
  const separator = PROFILE_SEPARATOR.exec(clean)
  return separator ? titleCaseWeapon(clean.slice(separator.index + separator[0].length)) : undefined
}

const weaponBaseName = (name: string) =>
  (cleanWeaponName(name).split(PROFILE_SEPARATOR)[0] ?? '').trim().toLowerCase()

/** What distinguishes one weapon row of an option from the others; undefined if it is the only one. */
export function optionProfileLabel(
  weapons: readonly Profile[] | undefined,
  weapon: Profile,
): string | undefined {
  if (!weapons || weapons.length < 2) return undefined
  const base = weaponBaseName(weapon.name)
  if (weapons.some((other) => weaponBaseName(other.name) !== base))
    return titleCaseWeapon(cleanWeaponName(weapon.name))
  return weaponProfileLabel(weapon.name) ?? (weapon.kind === 'melee' ? 'Melee' : 'Ranged')
}

const ENGLISH_LABELS: WeaponStripLabels = { a: 'A', bs: 'BS', ws: 'WS', s: 'S', ap: 'AP', d: 'D' }

/** A weapon's profile on one line: `18"  A3  BS3+  S5  AP-1  D1`. */
export function weaponProfileStrip(
  weapon: WeaponStripProfile,
  meleeWord = 'Melee',
  labels: WeaponStripLabels = ENGLISH_LABELS,
): string {
  const melee = weapon.kind !== 'ranged'
  const column = (label: string, value: string | undefined) =>
    value && label + (/^[A-Za-z]/.test(value) ? ' ' : '') + value
  return [
    melee ? meleeWord : weapon.range,
    column(labels.a, weapon.a),
    column(melee ? labels.ws : labels.bs, weapon.skill),
    column(labels.s, weapon.s),
    column(labels.ap, weapon.ap),
    column(labels.d, weapon.d),
  ]
    .filter(Boolean)
    .join('  ')
}

let collators: { base: Intl.Collator; full: Intl.Collator } | undefined

/** Sorts the options of a weapon group: by name, then by the count in front of it. */
export function optionOrder(a: Pick<Option, 'name'>, b: Pick<Option, 'name'>): number {
  collators ??= { base: new Intl.Collator(undefined, { sensitivity: 'base' }), full: new Intl.Collator() }
  const [left, right] = [counted(a.name), counted(b.name)]
  return (
    collators.base.compare(left.name, right.name) ||
    left.count - right.count ||
    collators.full.compare(a.name, b.name)
  )
}

function counted(name: string): { name: string; count: number } {
  const [, digits, rest] = /^(\d+)\s*[xX×]\s+(\S[\s\S]*)$/.exec(name.trim()) ?? []
  return rest === undefined ? { name, count: 1 } : { name: rest, count: Number(digits) }
}

// Recognises letters by their case. Unicode classes in patterns aren't supported by every build of the phone's
// JavaScript engine, and letters without case don't matter here.
export const isLetter = (char: string) => char.toLowerCase() !== char.toUpperCase()

/** The letters of the app's languages, for a class in a pattern. */
export const LETTER_CLASS = String.raw`A-Za-z\u00c0-\u024f\u0300-\u036f`

function raised(word: string, atStart: boolean): string {
  const chars = [...word]
  const first = chars.findIndex(isLetter)
  if (first < 0) return word
  const last = chars.findLastIndex(isLetter)
  const core = chars
    .slice(first, last + 1)
    .join('')
    .toLowerCase()
  if (!atStart && RULE_SMALL_WORDS.includes(core)) return word
  const letter = chars[first] ?? ''
  if (letter !== letter.toLowerCase()) return word
  const hyphens = word === word.toLowerCase()
  return chars
    .map((char, i) => (i === first || (hyphens && chars[i - 1] === '-') ? char.toUpperCase() : char))
    .join('')
}

const countOf = (char: string, text: string) => text.split(char).length - 1

/** Title case for the names of rules. It only turns letters into capitals, and leaves parentheses alone. */
export function ruleTitle(name: string): string {
  let depth = 0
  let atStart = true
  return name.replace(/\S+/g, (word) => {
    const inParentheses = depth > 0 || word.startsWith('(')
    depth += countOf('(', word) - countOf(')', word)
    if (inParentheses) return word
    const result = raised(word, atStart)
    atStart = /[:.!?]$/.test(word)
    return result
  })
}
