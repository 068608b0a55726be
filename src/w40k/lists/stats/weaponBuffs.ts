import type { StatMod, WeaponKind, WeaponProfile, WeaponScope, WeaponStatKey } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { weaponKey } from '@/w40k/lists/loadout/composition'
import { type ModelInstance, modelInstances } from '@/w40k/lists/loadout/instances'
import { shapeOf } from '@/w40k/lists/loadout/tiers'
import type { RosterUnit } from '@/w40k/lists/records'
import { type Boosts, boostDir, boundMoved, bump } from './characteristics'
import { honoursOf } from './crusadeEffects'
import { characterModels, enhancementBearer } from './statBlocks'
import { type SheetUnit, unitMods } from './unitMods'

// ---- Which weapons a scope names ----

const PROFILE = /\s+[–-]\s+/

/** One key for the profiles of a weapon and its plural. */
const nameKey = (name: string): string =>
  (name.replace(/^➤\s*/, '').split(PROFILE)[0] ?? '')
    .toLowerCase()
    .replace(/’/g, "'")
    .trim()
    .replace(/s$/, '')

/** "Sustained Hits" is carried by a weapon with "Sustained Hits D3". */
function carries(weapon: WeaponProfile, keyword: string): boolean {
  const wanted = keyword.toLowerCase()
  return weapon.keywords.some((printed) => {
    const own = printed.toLowerCase()
    return own === wanted || (own.startsWith(wanted) && /^\s+d?\d/.test(own.slice(wanted.length)))
  })
}

export function weaponMatches(scope: WeaponScope | undefined, weapon: WeaponProfile): boolean {
  if (!scope) return true
  const { kind, damageEquals, keywords, names, nameIncludes, withoutKeywords } = scope
  const name = weapon.name.toLowerCase()
  return (
    (!kind || weapon.kind === kind) &&
    (damageEquals === undefined || (weapon.d ?? '') === `${damageEquals}`) &&
    (keywords ?? []).every((keyword) => carries(weapon, keyword)) &&
    (names?.some((other) => nameKey(other) === nameKey(weapon.name)) ?? true) &&
    (nameIncludes?.some((part) => name.includes(part.toLowerCase())) ?? true) &&
    !withoutKeywords?.some((keyword) => carries(weapon, keyword))
  )
}

// ---- Changes of one weapon ----

/** As `bump`, and for dice a change of what is added to them: "D6" becomes "D6+1". */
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

/** One family for the strengths of a keyword: "Sustained Hits 1" and "Sustained Hits 2". */
const keywordFamily = (keyword: string): string =>
  (keyword.toLowerCase().split(':')[0] ?? '').replace(/\s+d?\d+\+?\s*$/, '').trim()

export interface BuffedWeapon {
  weapon: WeaponProfile
  boosts: Boosts
  /** What changed something, in order. */
  sources: string[]
}

export interface WeaponRow {
  /** Whether the row is the copy of the Enhancement's bearer, or that of the other models. */
  bearer?: boolean
  /** The row is the one copy that single-weapon changes apply to. */
  picked?: boolean
}

export type WeaponBuffer = (weapon: WeaponProfile, row?: WeaponRow) => BuffedWeapon

interface BufferArgs extends SheetUnit {
  alliedFactionId?: string
  /** Adds the weapon keywords that are granted, too. */
  keywords?: boolean
}

const isGrant = (mod: StatMod) => Boolean(mod.weaponKeywords?.length)

export function weaponBuffer(args: BufferArgs): WeaponBuffer {
  const { data, roster, rosterUnit, alliedFactionId, keywords = false } = args
  const mods = unitMods(args, { alliedFactionId }).filter(
    (mod) => mod.weaponDelta || (keywords && isGrant(mod)),
  )
  const hasBearer = enhancementBearer(data, rosterUnit) !== undefined
  const edition = rosterEdition(roster)

  return (printed, row) => {
    const inForce = mods.filter(
      (mod) => !(mod.bearerOnly && hasBearer && row && !row.bearer) && !(mod.oneWeapon && !row?.picked),
    )
    const boosts: Boosts = {}
    const changes = new Map<string, Set<WeaponStatKey | 'keywords'>>()
    const changed = new Set<WeaponStatKey>()
    let weapon = printed
    for (const mod of inForce) {
      // A keyword that an earlier change gave counts for the scope of a later one.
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
      for (const keyword of keywords ? (mod.weaponKeywords ?? []) : []) {
        const family = keywordFamily(keyword)
        if (weapon.keywords.some((held) => keywordFamily(held) === family)) continue
        weapon = { ...weapon, keywords: [...weapon.keywords, keyword] }
        note('keywords')
      }
    }
    if (!changes.size) return { weapon: printed, boosts, sources: [] }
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

/** The weapon keywords that a unit's changes give to any of its weapons. */
export function activeWeaponKeywordGrants(args: SheetUnit): WeaponKeywordGrant[] {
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

// ---- The one weapon that a change applies to ----

export interface PickedWeapon {
  key: string
  copies: number
  /** The name under which the pick is shown. */
  source: string
}

export function pickedWeapon(args: SheetUnit): PickedWeapon | undefined {
  const { data, roster, rosterUnit: unit } = args
  if (!roster || !unit) return undefined
  const { composition, size } = shapeOf(data, unit)
  const modified = honoursOf(unit.crusade).find(({ kind, weapon }) => kind === 'weapon-mod' && weapon)?.weapon
  if (!composition || !(unit.enhancementName || modified)) return undefined

  const mods = unitMods(args, { withoutUpgrade: true }).filter((mod) => mod.oneWeapon && mod.weaponDelta)
  const cards = mods.filter((mod) => !mod.crusade)
  const picked = cards.length
    ? cards
    : mods.filter((mod) => mod.crusade && mod.weaponScope?.names?.[0] === modified)
  const [first] = picked
  if (!first) return undefined

  const fits = new Set(
    data.weapons
      .filter((weapon) => picked.every((mod) => weaponMatches(mod.weaponScope, weapon)))
      .map((weapon) => weaponKey(weapon.name)),
  )
  const fitting = (model: ModelInstance) => [...model.weapons].filter(([key]) => fits.has(key))
  const models = modelInstances(data, unit, size)
  const bearer = enhancementBearer(data, unit)
  const alone = models.length === 1 ? models[0] : undefined
  const ofCard = bearer ? models.find(({ model }) => model === bearer.model) : alone
  const armed = models.filter((model) => fitting(model).length > 0)
  const isCharacter = characterModels(data)
  const onlyOne = (kind: string) => models.filter(({ model }) => model === kind).length === 1
  const foremost =
    armed.find(({ model }) => isCharacter(model)) ?? armed.find(({ model }) => onlyOne(model)) ?? armed[0]
  const chosen = cards.length ? ofCard : foremost
  const [weapon, second] = chosen ? fitting(chosen) : []
  if (!weapon || second) return undefined
  const [key, { n }] = weapon
  return { key, copies: n, source: cards.length ? (first.source ?? '') : 'Weapon Modifications' }
}

// ---- The bearer's own weapons ----

export interface BearerLoadout {
  model: string
  weapons: Map<string, number>
}

export function bearerLoadout(
  datasheet: SheetUnit['data'],
  unit: RosterUnit | undefined,
): BearerLoadout | undefined {
  const bearer = enhancementBearer(datasheet, unit)
  const model =
    unit && bearer && modelInstances(datasheet, unit, bearer.size).find((one) => one.model === bearer.model)
  return model && { model: model.model, weapons: new Map([...model.weapons].map(([key, { n }]) => [key, n])) }
}

/** "Plasma pistol (Bearer) - supercharge". */
export function bearerRowName(name: string, tag: string): string {
  const at = name.search(PROFILE)
  return at < 0 ? `${name} (${tag})` : `${name.slice(0, at)} (${tag})${name.slice(at)}`
}
