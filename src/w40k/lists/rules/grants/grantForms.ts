import type { WeaponKind } from '@/w40k/data/records'

export const INCH_MARK = '["″”]?'
export const LED_UNIT_PATTERN = '(?:that unit|it)'
const MODELS = `(?:(?:every|each) model in ${LED_UNIT_PATTERN}|models in ${LED_UNIT_PATTERN}|its models|(?:that|the) unit['’]s models)`

/** Regular expressions for the placeholders in a phrase pattern: `<n>` matches a number, which is returned as `n`. */
export const PATTERN_PIECES: Readonly<Record<string, string>> = {
  opener: String.raw`while this (?:model|unit) (?:is leading|leads) a unit,\s*`,
  bullet: String.raw`(?:•\s*)?`,
  n: String.raw`(\d+)`,
  d: String.raw`(\d)`,
  inch: INCH_MARK,
  kind: '(?:(ranged|melee) )?',
  kind2: '(?:(ranged|melee) )?',
  models: MODELS,
  modelsOrUnit: `(?:${MODELS}|${LED_UNIT_PATTERN})`,
  led: LED_UNIT_PATTERN,
  get: '(?:gains?|has|have)',
}

export type CapturedTexts = Readonly<Record<string, string | undefined>>

/**
 * A pattern for a whole clause that ignores letter case: `<name>` stands for a piece, the rest is a regular expression.
 * Returns the captured pieces by name.
 */
export function phrasePattern(
  pattern: string,
  more: Readonly<Record<string, string>> = {},
): (clause: string) => CapturedTexts | undefined {
  const names: string[] = []
  const source = pattern.replace(/<(\w+)>/g, (_, name: string) => {
    const piece = more[name] ?? PATTERN_PIECES[name]
    if (piece === undefined) throw new Error(`no piece ${name}`)
    if (/\((?!\?)/.test(piece)) names.push(name)
    return piece
  })
  const whole = new RegExp(`^${source}$`, 'i')
  return (clause) => {
    const found = whole.exec(clause)
    return found ? Object.fromEntries(names.map((name, at) => [name, found[at + 1]])) : undefined
  }
}

export const matchedWeaponKind = (found: string | undefined): WeaponKind | undefined =>
  found?.toLowerCase() as WeaponKind | undefined

/** Writes "LETHAL HITS" as "Lethal Hits". */
export const titleCase = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
