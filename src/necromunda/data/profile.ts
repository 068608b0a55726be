import { tr, trc } from '@/i18n/tr'

/** The keys of a fighter's thirteen characteristics, such as "WS" for Weapon Skill. Their values are whole numbers. */
export type NecroStat = 'M' | 'WS' | 'BS' | 'S' | 'T' | 'W' | 'I' | 'A' | 'Sv' | 'Ld' | 'Cl' | 'Wil' | 'Int'

export type NecroProfile = Record<NecroStat, number>

interface StatRow {
  key: NecroStat
  /** Abbreviation, the same in every language. */
  label: string
  name: () => string
  /** A target is the number to roll on a die, so lower is better. */
  kind: 'inches' | 'target' | 'number'
  best: number
  worst: number
}

const number = (key: NecroStat, label: string, name: () => string): StatRow => ({
  key,
  label,
  name,
  kind: 'number',
  best: 10,
  worst: 1,
})

/** All characteristics, in the order in which a profile lists them. */
export const NECRO_STATS: readonly StatRow[] = [
  { key: 'M', label: 'M', name: () => tr('Movement'), kind: 'inches', best: 12, worst: 1 },
  { key: 'WS', label: 'WS', name: () => tr('Weapon Skill'), kind: 'target', best: 2, worst: 6 },
  { key: 'BS', label: 'BS', name: () => tr('Ballistic Skill'), kind: 'target', best: 2, worst: 6 },
  number('S', 'S', () => tr('Strength')),
  number('T', 'T', () => tr('Toughness')),
  number('W', 'W', () => tr('Wounds')),
  number('I', 'I', () => tr('Initiative')),
  number('A', 'A', () => tr('Attacks')),
  { key: 'Sv', label: 'SV', name: () => trc('stat', 'Save'), kind: 'target', best: 3, worst: 6 },
  number('Ld', 'LD', () => tr('Leadership')),
  number('Cl', 'CL', () => tr('Cool')),
  number('Wil', 'WIL', () => tr('Willpower')),
  number('Int', 'INT', () => tr('Intelligence')),
]

const ROWS = new Map(NECRO_STATS.map((row) => [row.key, row]))
const rowOf = (key: NecroStat): StatRow => ROWS.get(key)!

/** Characteristics of a new fighter. */
export const BLANK_PROFILE: Readonly<NecroProfile> = {
  M: 5,
  WS: 4,
  BS: 4,
  S: 3,
  T: 3,
  W: 1,
  I: 3,
  A: 1,
  Sv: 6,
  Ld: 6,
  Cl: 6,
  Wil: 6,
  Int: 6,
}

export const statLabel = (key: NecroStat): string => rowOf(key).label

/** A characteristic as it is printed: 5", 3+ or 7 */
export function statText(key: NecroStat, value: number): string {
  const { kind } = rowOf(key)
  return kind === 'inches' ? `${value}"` : kind === 'target' ? `${value}+` : String(value)
}

/** Makes a characteristic one better (1) or one worse (-1), within its limits. */
export function stepStat(key: NecroStat, value: number, step: 1 | -1): number {
  const { kind, best, worst } = rowOf(key)
  const next = kind === 'target' ? value - step : value + step
  return Math.min(Math.max(best, worst), Math.max(Math.min(best, worst), next))
}

export const atMax = (key: NecroStat, value: number): boolean => value === rowOf(key).best

// ---- How far a fighter moves, in inches ----

/** How far a fighter dashes. `sprints`: it has the skill Sprint. */
export const dashDistance = ({ M, I }: NecroProfile, sprints = false): number => M + (sprints ? 2 : 1) * I

export const retreatDistance = ({ I }: NecroProfile): number => I

export const crawlDistance = ({ S }: NecroProfile): number => S
