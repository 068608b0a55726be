import { fold } from './names.ts'

// Finding one thing in two lists that name it differently.

/** A name without the remark on what kind of rule it is, such as "(Aura)". */
export const withoutRemark = (name: string): string => name.replace(/ [([][^)\]]*[)\]]$/, '')

/** "➤ The Blade of Shadows" and "Blade of Shadows" are one item. */
export const withoutArticle = (name: string): string => name.replace(/^(?:➤ )?(?:The )?/i, '')

export const ruleKey = (name: string): string => fold(withoutRemark(name))

const pairsOf = (name: string) => {
  const letters = ruleKey(name)
  return [...letters].slice(1).map((letter, i) => letters[i] + letter)
}

/** The share of neighbouring letter pairs that two names have in common, from 0 to 1. */
function likeness(a: string, b: string): number {
  const [one, other] = [pairsOf(a), pairsOf(b)]
  return one.filter((pair) => other.includes(pair)).length / Math.max(one.length, other.length)
}

/** Removes and returns the name in the list that is probably the same, spelt differently. */
export function takeMostAlike(names: string[], name: string): string | undefined {
  const [best] = [...names].sort((a, b) => likeness(b, name) - likeness(a, name))
  if (!best || likeness(best, name) < 0.65) return undefined
  return names.splice(names.indexOf(best), 1)[0]
}
