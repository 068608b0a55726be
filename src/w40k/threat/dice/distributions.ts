import type { Distribution } from '../records'

// Probability distributions: the chance of each whole number that dice can give, indexed by that number.

/** Smaller chances are ignored, as they are too small to show in any figure. */
export const NEGLIGIBLE = 1e-18

export const ALWAYS_ZERO: Distribution = [1]

const zeros = (length: number): number[] => new Array<number>(length).fill(0)

export function constant(value: number): Distribution {
  const certain = zeros(value + 1)
  certain[value] = 1
  return certain
}

export function mixture(parts: readonly { p: number; d: Distribution }[]): Distribution {
  const mixed = zeros(Math.max(0, ...parts.map(({ d }) => d.length)))
  for (const { p, d } of parts) {
    if (p === 0) continue
    for (let i = 0; i < d.length; i++) mixed[i]! += p * d[i]!
  }
  return mixed
}

/** The sum of two independent numbers. */
export function convolve(a: Distribution, b: Distribution): Distribution {
  if (!a.length || !b.length) return []
  if (a.length === 1 && a[0] === 1) return b
  if (b.length === 1 && b[0] === 1) return a
  const sum = zeros(a.length + b.length - 1)
  for (let i = 0; i < a.length; i++) {
    const p = a[i]!
    if (p < NEGLIGIBLE) continue
    for (let j = 0; j < b.length; j++) sum[i + j]! += p * b[j]!
  }
  return sum
}

/** The sum of `times` independent draws from `d`. */
export function convolveN(d: Distribution, times: number): Distribution {
  let sum = ALWAYS_ZERO
  let power = d
  for (let left = times; left > 0; left = Math.floor(left / 2)) {
    if (left % 2) sum = convolve(power, sum)
    if (left > 1) power = convolve(power, power)
  }
  return sum
}

/** The sum of a random number of draws from `d`. `times` has the chance of each number of draws. */
export function sumOfDraws(times: Distribution, d: Distribution): Distribution {
  let sum: Distribution = []
  for (let n = times.length - 1; n >= 0; n--) {
    sum = mixture([
      { p: 1, d: convolve(d, sum) },
      { p: times[n]!, d: ALWAYS_ZERO },
    ])
  }
  return sum
}

export function binomial(n: number, p: number): Distribution {
  let row: Distribution = ALWAYS_ZERO
  for (let i = 0; i < n; i++) row = convolve(row, [1 - p, p])
  return row
}

export function mean(d: Distribution): number {
  let sum = 0
  for (let i = 1; i < d.length; i++) sum += i * d[i]!
  return sum
}

export function atLeast(d: Distribution, value: number): number {
  let sum = 0
  for (let i = Math.max(0, value); i < d.length; i++) sum += d[i]!
  return sum
}

export function mapValues(d: Distribution, change: (value: number) => number): Distribution {
  const mapped: number[] = []
  d.forEach((p, value) => {
    if (p === 0) return
    const to = change(value)
    while (mapped.length <= to) mapped.push(0)
    mapped[to]! += p
  })
  return mapped
}

/** Adds `by` to every value; a negative one lowers them, but not below 1. */
export const shift = (d: Distribution, by: number): Distribution =>
  by < 0 ? mapValues(d, (value) => Math.max(1, value + by)) : [...zeros(by), ...d]

const DICE = /^(\d*)D(\d+)(?:\+(\d+))?$/

/** Reads "3", "D6", "2D3+1". Anything else throws. */
export function parseDice(text: string): Distribution {
  const plain = text.trim()
  if (/^\d+$/.test(plain)) return constant(Number(plain))
  const [, count, sides, more] = DICE.exec(plain.toUpperCase()) ?? []
  if (!sides) throw new Error(`Not a number of dice: ${text}`)
  const die = [0, ...new Array<number>(Number(sides)).fill(1 / Number(sides))]
  return shift(convolveN(die, Number(count || 1)), Number(more ?? 0))
}

/** Reads "3+"; null for anything else. */
export function parseThreshold(text: string): number | null {
  const roll = /^(\d+)\+$/.exec(text.trim())
  return roll ? Number(roll[1]) : null
}
