import type { CompModel, Composition } from '@/w40k/data/records'
import type { WeaponToken } from '../parsedArmy'
import { gearKey } from './carried'
import { bareWeaponKey } from './keys'

/** Groups the items that belong to the same models: all in one line, or all below a line that names models. */
function kitsIn(tokens: readonly WeaponToken[]): WeaponToken[][] {
  const kits: WeaponToken[][] = []
  let underModel = false
  let line: number | undefined
  for (const token of tokens) {
    if (token.model || (!underModel && token.line !== line)) kits.push([])
    underModel ||= Boolean(token.model)
    line = token.line
    if (!token.model) kits.at(-1)?.push(token)
  }
  return kits
}

const hasKit = (model: CompModel, kit: ReadonlySet<string>, withGear: boolean): boolean => {
  const own = new Set([
    ...model.fixedWeapons.map(({ name }) => bareWeaponKey(name)),
    ...(withGear ? (model.fixedAbilities ?? []).map(({ name }) => gearKey(name)) : []),
  ])
  return !model.weaponGroups.length && own.size === kit.size && [...own].every((key) => kit.has(key))
}

/**
 * Counts the models of each type by their weapons, if the list shows which models have which: "2x Berzerker: Plasma
 * pistol, Chainblade". Totals of all weapons don't show that.
 */
export function modelCountsByWeapons(
  { models }: Composition,
  tokens: readonly WeaponToken[],
): Record<string, number> | undefined {
  const counts: Record<string, number> = {}
  for (const kit of kitsIn(tokens)) {
    const [first] = kit
    const keys = new Set(kit.map(({ name }) => bareWeaponKey(name)))
    if (!first || kit.some(({ count }) => count !== first.count)) continue
    const wearer = (withGear: boolean) => models.find((own) => hasKit(own, keys, withGear))
    // Find the model type by all its gear, or else by its weapons alone, since some lists leave out other gear.
    const model = wearer(true) ?? wearer(false)
    if (model) counts[model.name] = (counts[model.name] ?? 0) + first.count
  }
  return Object.keys(counts).length ? counts : undefined
}
