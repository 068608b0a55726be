import { tr } from '@/i18n/tr'

/** One way to pay a cost: `count` dice that show the same face, which is `value` if that is set. */
export interface DiceRequirement {
  count: 2 | 3 | 4
  value?: number
  /** Any higher face will do as well. */
  plus: boolean
}

/** Where the pips of each face sit on a grid of 3 × 3 cells. */
export const PIPS: Readonly<Record<number, readonly number[]>> = {
  1: [4],
  2: [0, 8],
  3: [0, 4, 8],
  4: [0, 2, 6, 8],
  5: [0, 2, 4, 6, 8],
  6: [0, 2, 3, 5, 6, 8],
}

const COUNTS = [
  [2, /\bdoubles?\b/i],
  [3, /\btriples?\b/i],
  [4, /\bquad(s|ruples?)?\b/i],
] as const

/**
 * Reads a cost such as "double 4+ or any triple"; null if there is none, or if one of its alternatives can't be read as
 * dice.
 */
export function parseDiceCost(cost: string | null | undefined): DiceRequirement[] | null {
  const alternatives = (cost ?? '')
    .split(/\bor\b/i)
    .map((text) => text.trim())
    .filter((text) => text !== '')
  const requirements = alternatives.map(readRequirement)
  return requirements.length > 0 && requirements.every((requirement) => requirement !== null)
    ? requirements
    : null
}

function readRequirement(text: string): DiceRequirement | null {
  const count = COUNTS.find(([, word]) => word.test(text))?.[0]
  if (!count) return null
  const face = /\b([1-6])\s*(\+)?/.exec(text)
  if (face) return { count, value: Number(face[1]), plus: face[2] !== undefined }
  return /\bany\b/i.test(text) ? { count, plus: false } : null
}

export function diceCostLabel(requirements: readonly DiceRequirement[]): string {
  return requirements.map(requirementLabel).join(` ${tr('or')} `)
}

function requirementLabel({ count, value, plus }: DiceRequirement): string {
  const name = count === 2 ? tr('double') : count === 3 ? tr('triple') : tr('{count} of a kind', { count })
  return value === undefined ? tr('any {num}', { num: name }) : `${name} ${value}${plus ? '+' : ''}`
}
