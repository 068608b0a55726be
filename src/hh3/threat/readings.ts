import type { HH3WeaponMode } from '../data/records'

// Reads printed characteristics and special rules as numbers. Texts that can't be read have no effect.

/** The average of a text such as "2D6" or "D3+1"; 0 for "Template". */
export function averageRoll(text = ''): number {
  const printed = text.trim()
  const dice = /^(\d*)d(\d+)(?:\s*\+\s*(\d+))?$/i.exec(printed)
  if (dice) return (Number(dice[1] || 1) * (Number(dice[2]) + 1)) / 2 + Number(dice[3] ?? 0)
  const added = /^(\d+)\s*\+\s*d(\d+)$/i.exec(printed)
  if (added) return Number(added[1]) + (Number(added[2]) + 1) / 2
  const value = Number(printed)
  return Number.isFinite(value) ? value : 0
}

/** Applies the modifier of a melee weapon, such as "A", "+2", "x2" or "5", to its bearer's characteristic. */
export function bearerMod(text = '', base: number): number {
  const printed = text.trim()
  if (!printed || printed === '-' || /^[ias]$/i.test(printed)) return base
  const times = /^x(\d+)$/i.exec(printed)
  if (times) return base * Number(times[1])
  const step = /^([+-])(\d+)$/.exec(printed)
  if (step) return Math.max(0, step[1] === '+' ? base + Number(step[2]) : base - Number(step[2]))
  const dice = /^\d+\s*\+\s*d\d+$/i.test(printed)
  return dice || Number.isFinite(Number(printed)) ? averageRoll(printed) : base
}

/** The number of a save or an AP such as "3+"; undefined if it isn't from 2 to 6. */
export function parseSave(text = ''): number | undefined {
  const value = Number(text.trim().replace(/\++$/, ''))
  return value >= 2 && value <= 6 ? value : undefined
}

/** The number after a rule's name: 5 for "Breaching (5+)". */
export function specialX({ special = '' }: HH3WeaponMode, rule: string): number | undefined {
  const found = new RegExp(`${rule}\\s*\\((\\d+)\\s*["”]?\\s*\\+?\\)`, 'i').exec(special)
  return found ? Number(found[1]) : undefined
}

/** The characteristics after a rule's name: FP and AP for "Heavy (FP & AP)". */
export function specialCharacteristics({ special = '' }: HH3WeaponMode, rule: string): string[] {
  const found = special.matchAll(new RegExp(`${rule}\\s*\\(([a-z][a-z& ]*)\\)`, 'gi'))
  return [...found].flatMap(([, words = '']) => words.toUpperCase().match(/[A-Z]+/g) ?? [])
}

/** Whether the rule is among the weapon's special rules or traits. */
export const hasSpecial = ({ special = '', traits = '' }: HH3WeaponMode, rule: string): boolean =>
  new RegExp(`\\b${rule}`, 'i').test(`${special}, ${traits}`)

export const isTemplate = (mode: HH3WeaponMode): boolean =>
  hasSpecial(mode, 'Template') || mode.fp?.trim().toLowerCase() === 'template'
