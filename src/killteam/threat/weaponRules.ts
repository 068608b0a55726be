/** The weapon rules that change an attack's dice, read from a weapon's text. */
export interface KTParsedRules {
  /** Dice that are normal successes without a roll. */
  accurate: number
  balanced: boolean
  ceaseless: boolean
  relentless: boolean
  /** A roll of this or more is a critical success. */
  critOn: number
  rending: boolean
  punishing: boolean
  severe: boolean
  brutal: boolean
  /** Damage that each critical success does at once. */
  devastating: number
  piercing: number
  /** Like `piercing`, but only if there is a critical success. */
  piercingCrits: number
  saturate: boolean
  seek: boolean
  shock: boolean
  stun: boolean
  hot: boolean
}

type Flag = { [K in keyof KTParsedRules]: KTParsedRules[K] extends boolean ? K : never }[keyof KTParsedRules]

const NONE: KTParsedRules = {
  accurate: 0,
  balanced: false,
  ceaseless: false,
  relentless: false,
  critOn: 6,
  rending: false,
  punishing: false,
  severe: false,
  brutal: false,
  devastating: 0,
  piercing: 0,
  piercingCrits: 0,
  saturate: false,
  seek: false,
  shock: false,
  stun: false,
  hot: false,
}

type Read = (rules: KTParsedRules, value: number) => Partial<KTParsedRules>

/** The first row that matches the beginning of a weapon rule applies. */
const ENTRIES: readonly [RegExp, Read][] = [
  [
    /^accurate (\d+)/i,
    // Two Accurate rules together give at least two dice.
    ({ accurate }, value) => ({ accurate: accurate ? Math.max(2, accurate, value) : value }),
  ],
  [/^lethal (\d)\+/i, ({ critOn }, value) => ({ critOn: Math.min(critOn, value) })],
  [
    /^(?:\d+\s*["″”]\s*)?devastating (\d+)/i,
    ({ devastating }, value) => ({ devastating: Math.max(devastating, value) }),
  ],
  [
    /^piercing crits (\d+)/i,
    ({ piercingCrits }, value) => ({ piercingCrits: Math.max(piercingCrits, value) }),
  ],
  [/^piercing (\d+)/i, ({ piercing }, value) => ({ piercing: Math.max(piercing, value) })],
]

const FLAGS: readonly Flag[] = [
  'balanced',
  'ceaseless',
  'relentless',
  'rending',
  'punishing',
  'severe',
  'brutal',
  'saturate',
  'seek',
  'shock',
  'stun',
  'hot',
]

function readEntry(rules: KTParsedRules, entry: string): Partial<KTParsedRules> {
  for (const [form, read] of ENTRIES) {
    const value = form.exec(entry)?.[1]
    if (value !== undefined) return read(rules, Number(value))
  }
  const flag = FLAGS.find((name) => entry.toLowerCase().startsWith(name))
  return flag ? { [flag]: true } : {}
}

export function parseWeaponRules(text: string): KTParsedRules {
  const rules = { ...NONE }
  for (const entry of text.split(','))
    Object.assign(rules, readEntry(rules, entry.replaceAll('*', '').trim()))
  return rules
}
