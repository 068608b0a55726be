/*
 * Turns a unit's loadout into display lines such as “3× Plasma Gun”. `loadoutSummary` walks the
 * fielded model types, adds up equal names across them in one map, and then formats ranged lines
 * before melee ones, each sorted by name. Fixed weapons and abilities join in only on request.
 */
import { norm } from '@/basics/names'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import { fixedCountOf, optionLineCount } from './carriedWeapons'
import { fieldedModels, type MaybeComposition, type SavedLoadout } from './fieldedModels'
import { isPickOne } from './groups'
import { carriedBaseKey, displayWeaponBase, displayWeaponKey, optKey } from './nameKeys'

/**
 * In a counted label, “and 1 ” becomes “and ”: two of “Rifle and 1 Knife” give “2× Rifle and
 * Knife”.
 */
export const timesLabel = (n: number, name: string): string =>
  n > 1 ? `${n}× ${name.replace(/\band 1 (?=\S)/gi, 'and ')}` : name

const AURA = /\s*\(aura\)$/i
const PROFILE_MARK = /^\s*[➤▸▶►]/
/**
 * Cuts at the first dash with space on both sides, so hyphens inside a word stay.
 */
const withoutProfile = (name: string): string => name.replace(/\s[–—-]\s[\s\S]*$/, '')

export function loadoutSummary(
  composition: MaybeComposition,
  size: number,
  saved?: SavedLoadout,
  withFixed = false,
): string[] {
  const lines = new Map<string, { name: string; kind: string | undefined; n: number }>()
  // Lines merge by normalised name. The first occurrence decides the spelling and the kind.
  const gather = (name: string, kind: string | undefined, n: number): void => {
    if (n <= 0) return
    const line = lines.get(norm(name))
    if (line) line.n += n
    else lines.set(norm(name), { name, kind, n })
  }
  for (const { model, n, picks } of fieldedModels(composition, size, saved)) {
    if (withFixed) {
      const bases = model.fixedWeapons.map((weapon) => displayWeaponBase(weapon.name))
      const seen = new Set<string>()
      model.fixedWeapons.forEach((weapon, index) => {
        // A weapon counts as a profile if another fixed weapon has the same base or its name
        // starts with a mark. Its key then ignores the profile, so `seen` lets only the first one
        // through and the count isn't doubled.
        const shared = bases.indexOf(bases[index]!) !== bases.lastIndexOf(bases[index]!)
        const profile = shared || PROFILE_MARK.test(weapon.name)
        const key = profile ? carriedBaseKey(weapon.name) : displayWeaponKey(weapon.name)
        if (seen.has(key)) return
        seen.add(key)
        const name = cleanWeaponName(weapon.name)
        const count = n * fixedCountOf(composition, model, weapon.name)
        gather(profile ? withoutProfile(name) : name, weapon.kind, count)
      })
      // Fixed abilities are pieces of gear, such as a vox-caster. List them as ranged weapons, unless a fixed weapon
      // has the same name.
      for (const { name } of model.fixedAbilities ?? []) {
        if (!seen.has(displayWeaponKey(name))) gather(name.replace(AURA, ''), 'ranged', n)
      }
    }
    const fixedNames = new Set(model.fixedWeapons.map((weapon) => weapon.name))
    for (const group of model.weaponGroups) {
      group.options.forEach((option, index) => {
        // Skip the first option if it only restates a weapon that the model carries anyway.
        if (index === 0 && isPickOne(group) && fixedNames.has(option.name)) return
        // An option that isn't picked gives 0, which `gather` ignores.
        const count = (picks[optKey(option)] ?? 0) * optionLineCount(option, composition)
        gather(cleanWeaponName(option.name), option.weapons[0]?.kind ?? 'ranged', count)
      })
    }
  }
  const rows = [...lines.values()]
  // A line whose kind is neither ranged nor melee is left out. Options without weapons are
  // therefore gathered as ranged above.
  return ['ranged', 'melee'].flatMap((kind) =>
    rows
      .filter((line) => line.kind === kind)
      .sort((a, b) => norm(a.name).localeCompare(norm(b.name)))
      .map((line) => timesLabel(line.n, titleCaseWeapon(line.name))),
  )
}
