import { norm } from '@/basics/names'
import type { StatMod, WeaponKind, WeaponProfile, WeaponStatKey } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { enhancementBearer } from './bearer'
import { type Boosts, boostDir, boundMoved, bump, markChanged } from './characteristics'
import { type UnitStatsInput, unitMods } from './unitMods'
import { weaponMatches } from './weaponScope'

/** Like `bump`, but also adds to dice: "D6" becomes "D6+1". */
export function bumpDice(text: string, step: number): string
export function bumpDice(text: string | undefined, step: number): string | undefined
export function bumpDice(text: string | undefined, step: number): string | undefined {
  const bumped = bump(text, step)
  if (text === undefined || bumped !== text) return bumped
  const [, dice, sign, added] = /^(\d*d\d+)(?:\s*([+-])\s*(\d+))?$/i.exec(text.trim()) ?? []
  if (!dice) return text
  const modifier = Number(`${sign ?? ''}${added ?? 0}`) + step
  if (!modifier) return dice
  return `${dice}${modifier > 0 ? '+' : ''}${modifier}`
}

/** The keyword without its value: the same for "Sustained Hits 1" and "Sustained Hits 2". */
const keywordFamily = (keyword: string): string =>
  norm(keyword.split(':')[0] ?? '')
    .replace(/\s+d?\d+\+?\s*$/, '')
    .trim()

/**
 * Adds a keyword. If the weapon already has it, its value is raised by `raise` instead: "Rapid Fire 1" → "Rapid Fire
 * 2".
 */
function withKeyword(keywords: string[], keyword: string, raise = 0): string[] {
  const family = keywordFamily(keyword)
  if (!keywords.some((held) => keywordFamily(held) === family)) return [...keywords, keyword]
  if (!raise) return keywords
  const raised = (held: string) => held.replace(/\S+$/, (value) => bumpDice(value, raise))
  return keywords.map((held) => (keywordFamily(held) === family ? raised(held) : held))
}

export interface BuffedWeapon {
  weapon: WeaponProfile
  boosts: Boosts
  /** Names of everything that changed the weapon, in order. */
  sources: string[]
}

/** The source of a change to a single weapon: the unit's Enhancement, or an honour of its Crusade. */
export type OneWeaponChangeSource = 'card' | 'honour'

export interface WeaponRow {
  /** Whether the row is for the weapon of the Enhancement's bearer, not for the same weapon of other models. */
  bearer?: boolean
  /** Set if the row is for the one weapon that an Enhancement or a Crusade honour changes. */
  picked?: OneWeaponChangeSource
}

export type WeaponRowBuff = (weapon: WeaponProfile, row?: WeaponRow) => BuffedWeapon

interface BufferArgs extends UnitStatsInput {
  alliedFactionId?: string
  /** Adds all weapon keywords that are granted, not only those that honours give. */
  keywords?: boolean
}

export function weaponBuffer(args: BufferArgs): WeaponRowBuff {
  const { data, roster, rosterUnit, alliedFactionId, keywords = false } = args
  const given = (mod: StatMod) => ((keywords || mod.crusade) && mod.weaponKeywords) || []
  const mods = unitMods(args, { alliedFactionId }).filter((mod) => mod.weaponDelta || given(mod).length)
  const hasBearer = enhancementBearer(data, rosterUnit) !== undefined
  const edition = rosterEdition(roster)

  return (printed, row) => {
    const isPicked = (mod: StatMod) => row?.picked === 'card' || (mod.crusade && row?.picked)
    const inForce = mods.filter(
      (mod) => !(mod.bearerOnly && hasBearer && row && !row.bearer) && (!mod.oneWeapon || isPicked(mod)),
    )
    const boosts: Boosts = {}
    const changes = new Map<string, Set<WeaponStatKey | 'keywords'>>()
    const changed = new Set<WeaponStatKey>()
    let weapon = printed
    for (const mod of inForce) {
      // Check the weapon as changed so far: an earlier change may have added a keyword that this scope requires.
      if (!weaponMatches(mod.weaponScope, weapon)) continue
      const source = mod.source ?? ''
      const note = (key: WeaponStatKey | 'keywords') =>
        changes.set(source, (changes.get(source) ?? new Set()).add(key))
      for (const [key, step] of Object.entries(mod.weaponDelta ?? {}) as [WeaponStatKey, number][]) {
        const value = (key === 'a' || key === 'd' ? bumpDice : bump)(weapon[key], step)
        if (value === weapon[key]) continue
        weapon = { ...weapon, [key]: value }
        boosts[key] = boostDir(key, step)
        changed.add(key)
        note(key)
      }
      for (const keyword of given(mod)) {
        const given = withKeyword(weapon.keywords, keyword, mod.raisesHeld)
        if (given === weapon.keywords) continue
        weapon = { ...weapon, keywords: given }
        note('keywords')
      }
    }
    if (!changes.size) return { weapon: printed, boosts, sources: [] }
    markChanged(boosts, { values: weapon, printed, changed })
    const { values, restored } = boundMoved({ values: weapon, printed, changed, boosts, edition })
    const counts = (keys: ReadonlySet<WeaponStatKey | 'keywords'>) =>
      [...keys].some((key) => key === 'keywords' || !restored.has(key))
    const sources = [...changes].filter(([source, keys]) => source && counts(keys)).map(([source]) => source)
    return { weapon: values, boosts, sources }
  }
}

export interface WeaponKeywordGrant {
  keyword: string
  kind?: WeaponKind
  source: string
}

/** Keywords that the unit's weapons gain, each with its source. */
export function activeWeaponKeywordGrants(args: UnitStatsInput): WeaponKeywordGrant[] {
  if (!args.rosterUnit) return []
  const grants = new Map<string, WeaponKeywordGrant>()
  for (const { weaponKeywords = [], weaponScope, source = '' } of unitMods(args)) {
    if (!args.data.weapons.some((weapon) => weaponMatches(weaponScope, weapon))) continue
    for (const keyword of weaponKeywords) {
      const grant = { keyword, kind: weaponScope?.kind, source }
      const key = JSON.stringify(grant)
      if (!grants.has(key)) grants.set(key, grant)
    }
  }
  return [...grants.values()]
}
