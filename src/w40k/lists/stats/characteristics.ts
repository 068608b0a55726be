import type { EditionId, StatKey, StatMod, WeaponStatKey } from '@/w40k/data/records'
import { editionRules } from '@/w40k/lists/playRules'

export type CharacteristicKey = StatKey | WeaponStatKey

/** Which way a characteristic changed: "improve" marks one that got better by going down. */
export type Boost = 'up' | 'down' | 'improve'
export type Boosts = Partial<Record<CharacteristicKey, Boost>>

export const LOWER_IS_BETTER: ReadonlySet<string> = new Set(['skill', 'ap', 'Sv', 'Ld'])

/** A characteristic split into its number and the text printed after it. */
interface Characteristic {
  n: number
  suffix: string
}

/** Splits a characteristic with a leading number, such as "6"" or "3+"; undefined for "2D6", "Melee" and "*". */
function parsed(text: string | undefined): Characteristic | undefined {
  const found = /^(-?\d+)(?![\dDd])([\s\S]*)$/.exec(text?.trim() ?? '')
  return found ? { n: Number(found[1]), suffix: found[2] ?? '' } : undefined
}

export function bump(text: string, step: number): string
export function bump(text: string | undefined, step: number): string | undefined
export function bump(text: string | undefined, step: number): string | undefined {
  const value = parsed(text)
  return value ? `${value.n + step}${value.suffix}` : text
}

export function boostDir(key: string, step: number): Boost {
  if (LOWER_IS_BETTER.has(key)) return step < 0 ? 'improve' : 'down'
  return step > 0 ? 'up' : 'down'
}

export function boundCharacteristic(key: string, text: string, edition: EditionId): string
export function boundCharacteristic(
  key: string,
  text: string | undefined,
  edition: EditionId,
): string | undefined
export function boundCharacteristic(
  key: string,
  text: string | undefined,
  edition: EditionId,
): string | undefined {
  const bounds = editionRules(edition).bounds.get(key)
  const value = parsed(text)
  if (!bounds || !value) return text
  const { least = Number.NEGATIVE_INFINITY, greatest = Number.POSITIVE_INFINITY } = bounds
  const n = value.n < least ? least : Math.min(value.n, greatest)
  return n === value.n ? text : `${n}${value.suffix}`
}

type Profile<K extends CharacteristicKey> = { [key in K]?: string }

interface MovedProfile<K, P> {
  values: P
  printed: P
  changed: Iterable<K>
  boosts: Boosts
  edition: EditionId
}

/** Marks changed characteristics by how the final value compares with the printed one: changes can cancel out. */
export function markChanged<K extends CharacteristicKey, P extends Profile<K>>(
  boosts: Boosts,
  { values, printed, changed }: Pick<MovedProfile<K, P>, 'values' | 'printed' | 'changed'>,
): void {
  for (const key of changed) {
    if (values[key] === printed[key]) delete boosts[key]
    const [now, before] = [parsed(values[key]), parsed(printed[key])]
    if (now && before && now.n !== before.n) boosts[key] = boostDir(key, now.n - before.n)
  }
}

/**
 * Keeps changed characteristics within the edition's bounds, and corrects `boosts`. `restored` has the characteristics
 * that are then as printed again.
 */
export function boundMoved<K extends CharacteristicKey, P extends Profile<K>>({
  values,
  printed,
  changed,
  boosts,
  edition,
}: MovedProfile<K, P>): { values: P; restored: Set<K> } {
  const restored = new Set<K>()
  let result = values
  for (const key of changed) {
    const bounded = boundCharacteristic(key, result[key], edition)
    if (bounded === result[key]) continue
    result = { ...result, [key]: bounded }
    if (bounded === printed[key]) restored.add(key)
    markChanged(boosts, { values: result, printed, changed: [key] })
  }
  return { values: result, restored }
}

export interface ChangedStats<P> {
  stats: P
  boosts: Boosts
  /** Names of everything that changed a characteristic, in order. */
  notes: string[]
}

const entriesOf = (changes: Partial<Record<StatKey, number>> | undefined) =>
  Object.entries(changes ?? {}) as [StatKey, number][]

/** Applies changes to a profile. If an edition is given, the results stay within its bounds. */
export function applyStatDelta<P extends Profile<StatKey>>(
  statline: P,
  mods: readonly StatMod[],
  edition?: EditionId,
): ChangedStats<P> {
  const stats = { ...statline }
  const boosts: Boosts = {}
  const changes: { source: string; keys: Set<StatKey> }[] = []
  for (const mod of mods) {
    const keys = new Set<StatKey>()
    const put = (key: StatKey, text: string | undefined, step: number) => {
      if (text === stats[key]) return
      Object.assign(stats, { [key]: text })
      boosts[key] = boostDir(key, step)
      keys.add(key)
    }
    for (const [key, step] of entriesOf(mod.statDelta)) put(key, bump(stats[key], step), step)
    for (const [key, value] of entriesOf(mod.statSet)) {
      const [, now, suffix] = /^\s*(-?\d+)([\s\S]*)$/.exec(stats[key] ?? '') ?? []
      const step = value - Number(now)
      // A Save or Leadership given to a whole unit doesn't replace a better one.
      const spared = mod.unitWide && LOWER_IS_BETTER.has(key) && step > 0
      if (now !== undefined && !spared) put(key, `${value}${suffix}`, step)
    }
    if (keys.size) changes.push({ source: mod.source ?? '', keys })
  }
  const moved = new Set(changes.flatMap(({ keys }) => [...keys]))
  markChanged(boosts, { values: stats, printed: statline, changed: moved })
  const { values, restored } = edition
    ? boundMoved({ values: stats, printed: statline, changed: moved, boosts, edition })
    : { values: stats, restored: new Set() }
  const notes = changes.filter(({ source, keys }) => source && [...keys].some((key) => !restored.has(key)))
  return { stats: values, boosts, notes: notes.map(({ source }) => source) }
}
