/*
 * Puts the late changes on a weapon that already has its buffs: a twist can replace the range, and
 * choices made in battle move characteristics by steps. Each function returns the weapon it was
 * given if nothing applies, and otherwise a new one with its boosts and sources brought up to
 * date.
 */
import type { StatMod, WeaponProfile, WeaponStatKey } from '@/w40k/data/records'
import { type Twist, twistWeaponChange } from '@/w40k/data/twists'
import { boostDir, boundMoved, bump, markChanged } from '@/w40k/lists/stats/characteristics'
import type { BuffedWeapon } from '@/w40k/lists/stats/weaponBuffs'
import { weaponMatches } from '@/w40k/lists/stats/weaponScope'
import type { SheetContext } from './sheetContext'

export function withWeaponTwist(buffed: BuffedWeapon, twist: Twist | undefined): BuffedWeapon {
  const range = twistWeaponChange(twist, buffed.weapon)
  if (!twist || range === undefined) return buffed
  return {
    weapon: { ...buffed.weapon, range },
    boosts: { ...buffed.boosts, range: 'down' },
    sources: [...buffed.sources, twist.name],
  }
}

/** Applies the choices made in the battle, on top of all changes that come from the list. */
export function withWeaponChoices(
  buffed: BuffedWeapon,
  listed: WeaponProfile,
  { choices, edition }: { choices: readonly StatMod[]; edition: SheetContext['input']['edition'] },
): BuffedWeapon {
  let { weapon } = buffed
  const boosts = { ...buffed.boosts }
  const changed = new Set<WeaponStatKey>()
  const sources = new Map<string, Set<WeaponStatKey>>()
  for (const { source = '', weaponDelta = {}, weaponScope } of choices) {
    // The scope is tested on the listed weapon, so an earlier choice can't decide whether a later
    // one matches.
    if (!weaponMatches(weaponScope, listed)) continue
    for (const [key, step] of Object.entries(weaponDelta) as [WeaponStatKey, number][]) {
      // Starts from the running value, so several choices for one characteristic build on each
      // other.
      const value = bump(weapon[key], step)
      if (value === undefined || value === weapon[key]) continue
      weapon = { ...weapon, [key]: value }
      boosts[key] = boostDir(key, step)
      changed.add(key)
      sources.set(source, (sources.get(source) ?? new Set()).add(key))
    }
  }
  if (!changed.size) return buffed
  markChanged(boosts, { values: weapon, printed: listed, changed })
  const { values } = boundMoved({ values: weapon, printed: listed, changed, boosts, edition })
  // Compares final values after the bounds. If two choices cancel out, or a bound takes the change
  // back, their sources aren't named for it.
  const told = [...sources].filter(([, keys]) => [...keys].some((key) => values[key] !== buffed.weapon[key]))
  return {
    weapon: values,
    boosts,
    sources: [...new Set([...buffed.sources, ...told.map(([source]) => source)])],
  }
}
