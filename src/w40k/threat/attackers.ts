import { lowerKey } from '@/basics/names'
import { tr } from '@/i18n/tr'
import type { WeaponKind, WeaponProfile, WeaponStatKey } from '@/w40k/data/records'
import { carriedCountFor, carriedWeaponCounts } from '@/w40k/lists/loadout/carriedWeapons'
import { modelInstances } from '@/w40k/lists/loadout/instances'
import { displayWeaponBase, weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import { heldEnhancement } from '@/w40k/lists/stats/attachedUnitBonuses'
import {
  bearerLoadout,
  bearerRowName,
  type PickedWeapon,
  pickedWeapons,
} from '@/w40k/lists/stats/pickedWeapon'
import { unitMods } from '@/w40k/lists/stats/unitMods'
import { type BuffedWeapon, type OneWeaponChangeSource, weaponBuffer } from '@/w40k/lists/stats/weaponBuffs'
import { weaponMatches } from '@/w40k/lists/stats/weaponScope'
import { constant, mean, parseDice, parseThreshold } from './dice/distributions'
import {
  analyzeKeywords,
  applyKeywords,
  type KeywordAnalysis,
  type KeywordSituation,
  withConditionalKeywords,
} from './keywords'
import { type MatchableWeapon, weaponIfMatches } from './matchers'
import type { EffectSpec, ThreatPhase, WeaponInput } from './records'
import type { SideUnit } from './sides'

// The weapons of an attacking unit: how many of each, and which of them may fire.

/** Bonuses that the army list already includes in a weapon's characteristics, by the rule that gives them. */
export type ListBonusesByRule = ReadonlyMap<string, Partial<Record<WeaponStatKey, number>>>

/**
 * The models that carry a weapon and have to choose between it and others: each model uses one melee weapon, and either
 * its pistols or its other ranged weapons.
 */
export interface WeaponCarriers {
  /** Indices of the models within their unit, repeated for each copy of the weapon. */
  models: readonly number[]
  /** Rough strength of the weapon. It ignores the target, so that a model uses the same weapon against every target. */
  force: number
}

/** A weapon as the unit carries it, before the target is known. */
interface CarriedRow {
  display: BuffedWeapon
  count: number
  /**
   * Whether these weapons belong to the model with the unit's Enhancement. Absent without an Enhancement, or in a unit
   * of one model.
   */
  bearer?: boolean
  held?: WeaponCarriers
  printed: WeaponProfile
  brought: ListBonusesByRule
  /** Null if a characteristic can't be read. */
  numbers: Pick<WeaponInput, 'attacks' | 'skill' | 'strength' | 'ap' | 'damage'> | null
}

export interface AttackProfile extends MatchableWeapon {
  input: WeaponInput
  owner: SideUnit
  /** Whether the unit attacks with this weapon profile by default. The player can switch it on or off. */
  active: boolean
  /** Name shared by all firing modes of a weapon. Only one of them is used. */
  baseName: string
  /** The models that have to choose between this weapon and others; absent if it can be used along with all others. */
  held?: WeaponCarriers
  /** Whether the weapon has [PISTOL] or [CLOSE-QUARTERS]. */
  closeQuarters: boolean
  hunter?: true
  tags: readonly string[]
  /** The keywords that are already applied to `input`. */
  keywords: KeywordAnalysis
  notModelled: readonly string[]
  display: BuffedWeapon
  /** Why the unit can't attack with this weapon in the current situation. */
  blocked?: string
  bearer?: boolean
  brought: ListBonusesByRule
  computable: boolean
}

const NOT_COMPUTABLE = 'profile not computable'

function numbersOf({ a, skill, s, ap, d }: WeaponProfile): CarriedRow['numbers'] {
  const strength = /^\s*-?\d+\s*$/.test(s) ? Number(s) : undefined
  if (strength === undefined) return null
  try {
    const armour = Number.parseInt(ap.replace(/[^\d-]/g, ''), 10) || 0
    return { attacks: parseDice(a), skill: parseThreshold(skill), strength, ap: armour, damage: parseDice(d) }
  } catch {
    return null
  }
}

interface WeaponCopies {
  weapon: WeaponProfile
  count: number
  bearer?: boolean
  picked?: OneWeaponChangeSource
  granted?: boolean
  /** Indices of the models with this weapon; absent for [EXTRA ATTACKS] weapons, which are used along with others. */
  models?: readonly number[]
  /** Added to the weapon's name, to tell this copy from the unit's other copies. */
  mark?: string
}

const isExtra = ({ keywords = [] }: WeaponProfile) =>
  keywords.some((keyword) => lowerKey(keyword) === 'extra attacks')

/**
 * How many of each weapon the unit has. The weapons of the model with the Enhancement are listed separately if the
 * Enhancement makes a difference to them.
 */
function copiesOf({ sheet, unit, entry }: SideUnit, granted: readonly WeaponProfile[]): WeaponCopies[] {
  const { composition, size } = compositionAndSizeOf(unit, entry)
  const carried = composition && carriedWeaponCounts(composition, entry.comp, size)
  const bearer = bearerLoadout(unit, entry)
  const buffer = weaponBuffer(sheet)
  const hasGrantedMelee = granted.some(({ kind }) => kind === 'melee')
  const everyone = modelInstances(unit, entry, size)
  const bearerAt = bearer ? everyone.findIndex(({ model }) => model === bearer.model) : size === 1 ? 0 : -1
  const modelsWith = (weapon: WeaponProfile): Pick<WeaponCopies, 'models'> => {
    const key = weaponKey(weapon.name)
    if (weapon.kind === 'ranged') {
      const models = everyone.flatMap(({ weapons }, at) =>
        new Array<number>(weapons.get(key)?.n ?? 0).fill(at),
      )
      return models.length ? { models } : {}
    }
    if (isExtra(weapon)) return {}
    const models = everyone.flatMap(({ weapons }, at) => (weapons.has(key) ? [at] : []))
    return models.length ? { models } : size === 1 ? { models: [0] } : {}
  }
  const copies = unit.weapons.flatMap((weapon): WeaponCopies[] => {
    const count = carried ? (carriedCountFor(carried, weapon.name) ?? 0) : 1
    if (weapon.ref || count <= 0) return []
    const held = modelsWith(weapon)
    if (!bearer) return [{ weapon, count, ...held }]
    const own = Math.min(count, bearer.weapons.get(weaponKey(weapon.name)) ?? 0)
    if (own === 0 || own === count) return [{ weapon, count, bearer: own > 0, ...held }]
    const [ofBearer, ofOthers] = [true, false].map((role) => JSON.stringify(buffer(weapon, { bearer: role })))
    const apart = ofBearer !== ofOthers || (weapon.kind === 'melee' && hasGrantedMelee)
    if (!apart) return [{ weapon, count, bearer: false, ...held }]
    const others = held.models?.filter((at) => at !== bearerAt)
    return [
      { weapon, count: count - own, bearer: false, ...(others && { models: others }) },
      { weapon, count: own, bearer: true, mark: bearer.model, ...(others && { models: [bearerAt] }) },
    ]
  })
  const ofEnhancement = granted.map((weapon) => ({
    weapon,
    count: 1,
    granted: true,
    ...(bearer && { bearer: true }),
    ...(!isExtra(weapon) && bearerAt >= 0 && { models: [bearerAt] }),
  }))
  return pickedWeapons(sheet).reduce(withPicked, [...copies, ...ofEnhancement])
}

/** Lists one copy of a weapon separately if an Enhancement or a Crusade honour changes only that copy. */
function withPicked(copies: WeaponCopies[], { key, source, by }: PickedWeapon): WeaponCopies[] {
  const isMeant = ({ weapon }: WeaponCopies) => weaponKey(weapon.name) === key
  const bearerHasOne = copies.some((copy) => isMeant(copy) && copy.bearer)
  return copies.flatMap((copy): WeaponCopies[] => {
    if (!isMeant(copy) || (bearerHasOne && copy.bearer === false)) return [copy]
    if (copy.count === 1) return [{ ...copy, picked: by }]
    const one = { ...copy, count: 1, picked: by, mark: source }
    const { models = [] } = copy
    if (models.length < 2) return [{ ...copy, count: copy.count - 1 }, one]
    return [
      { ...copy, count: copy.count - 1, models: models.slice(1) },
      { ...one, models: models.slice(0, 1) },
    ]
  })
}

/**
 * The skill with all bonuses from the list, even if they make it better than 2+. The list shows 2+ at best, but effects
 * may take some of the bonus back.
 */
function uncappedSkill(
  shown: number | null,
  printed: WeaponProfile,
  brought: ListBonusesByRule,
): number | null {
  const steps = [...brought.values()].reduce((sum, { skill = 0 }) => sum + skill, 0)
  return shown && steps ? Math.min(shown, (parseThreshold(printed.skill) ?? shown) + steps) : shown
}

/** A rough measure of the damage against a Save of 3+. */
function strikingPower(numbers: CarriedRow['numbers']): number {
  if (!numbers) return 0
  const { attacks, damage, strength, skill, ap } = numbers
  return mean(attacks) * mean(damage) * strength * (7 - (skill ?? 1)) * Math.min(6, 2 - ap)
}

const carriedRows = memoByRecord((own: SideUnit): CarriedRow[] => {
  const { sheet, entry: ru } = own
  const granted = heldEnhancement(sheet.roster, { ru })?.grantsWeapon ?? []
  const buffer = weaponBuffer(sheet)
  const mods = unitMods(sheet).filter((mod) => mod.weaponDelta && mod.source)
  return copiesOf(own, granted).map((copy) => {
    const { weapon, count, bearer, picked, models, mark } = copy
    const role = picked || bearer !== undefined ? { bearer: bearer ?? true, picked } : undefined
    const buffed = buffer(weapon, role)
    const name = mark ? bearerRowName(buffed.weapon.name, mark) : buffed.weapon.name
    const brought = new Map<string, Partial<Record<WeaponStatKey, number>>>()
    for (const { source = '', weaponDelta, weaponScope } of mods) {
      if (!buffed.sources.includes(source) || !weaponMatches(weaponScope, weapon)) continue
      const sum = { ...brought.get(lowerKey(source)) }
      for (const [key, step] of Object.entries(weaponDelta ?? {}) as [WeaponStatKey, number][]) {
        sum[key] = (sum[key] ?? 0) + step
      }
      brought.set(lowerKey(source), sum)
    }
    const numbers = numbersOf(buffed.weapon)
    if (numbers) numbers.skill = uncappedSkill(numbers.skill, weapon, brought)
    // A model that was given a weapon by an Enhancement fights with that one.
    const force = copy.granted ? Number.POSITIVE_INFINITY : strikingPower(numbers)
    return {
      display: { ...buffed, weapon: { ...buffed.weapon, name } },
      count: weapon.kind === 'melee' && models ? models.length : count,
      ...(bearer !== undefined && { bearer }),
      ...(models && { held: { models, force } }),
      printed: weapon,
      brought,
      numbers,
    }
  })
})

export interface AttackSituation extends KeywordSituation {
  advanced?: boolean
  fellBack?: boolean
  engaged?: boolean
  overwatch?: boolean
}

/** Keywords that decide whether a weapon may fire, or which rules apply to it. */
export const FIRING_KEYWORDS = ['assault', 'closeQuarters', 'indirect', 'psychic'] as const

/** How effects change which weapons may fire. */
export interface FiringRules {
  /** Effects on this phase's weapons that add one of the `FIRING_KEYWORDS`, or remove keywords. */
  specs: readonly EffectSpec[]
  /** Effects that let weapons fire as usual while their unit is engaged. */
  whileEngaged: readonly EffectSpec[]
}

export const isMonsterOrVehicle = ({ unit }: SideUnit) =>
  unit.keywords.some((keyword) => ['monster', 'vehicle'].includes(lowerKey(keyword)))

type Firing = Partial<Record<'assault' | 'closeQuarters' | 'indirect' | 'blast', boolean>>

function shootingBlockReason(
  weapon: WeaponProfile,
  has: Firing,
  { advanced, engaged, fellBack, noLineOfSight, beyond12 }: AttackSituation,
  { bigGun, allowed }: { bigGun: boolean; allowed: boolean },
): string | undefined {
  if (fellBack) return tr('not eligible to shoot after falling back')
  if (advanced) {
    if (engaged) return tr('no shooting type allows firing while engaged after advancing')
    if (noLineOfSight) return tr('no shooting type allows indirect fire after advancing')
    if (!has.assault) return tr('after advancing, only [ASSAULT] weapons fire')
  }
  if (engaged && !allowed) {
    if (!bigGun && !has.closeQuarters) return tr('while engaged, only [CLOSE-QUARTERS] weapons fire')
    if (bigGun && has.blast) return tr('[BLAST] cannot target an engaged unit')
  }
  if (noLineOfSight && !has.indirect) return tr('cannot fire without line of sight (needs [INDIRECT FIRE])')
  const range = Number.parseInt(weapon.range, 10)
  if (beyond12 && range <= 12) {
    return tr('out of range ({range} weapon, target beyond 12")', { range: weapon.range })
  }
  return undefined
}

function hunterBlockReason(
  { hunterVs, hunterNotVs }: ReturnType<typeof analyzeKeywords>,
  target: readonly string[],
): string | undefined {
  const keywords = new Set(target.map(lowerKey))
  const isTarget = (keyword: string) => keywords.has(lowerKey(keyword))
  const join = (wanted: readonly string[]) => wanted.map((word) => word.toUpperCase()).join(tr(' or '))
  if (hunterVs && !hunterVs.some(isTarget)) {
    return tr('[HUNTER]: only used against {join} targets', { join: join(hunterVs) })
  }
  if (hunterNotVs?.some(isTarget)) {
    return tr('[HUNTER]: not used against {join} targets', { join: join(hunterNotVs) })
  }
  return undefined
}

const nothing = (name: string, kind: WeaponKind): WeaponInput => ({
  name,
  count: 0,
  attacks: constant(0),
  skill: null,
  strength: 0,
  ap: 0,
  damage: constant(0),
  kind,
})

interface Target {
  keywords: readonly string[]
  models: number
}

/** Removes the keywords that effects take away. Returns the same list if there are none. */
function withoutLostKeywords(keywords: readonly string[], changes: readonly EffectSpec[]): readonly string[] {
  const lost = changes.flatMap(({ loseKeywords = [] }) => loseKeywords.map(lowerKey))
  if (!lost.length) return keywords
  return keywords.filter((keyword) => !lost.some((each) => `${lowerKey(keyword)} `.startsWith(`${each} `)))
}

/** The weapon profiles of one unit for a phase. `label` is added to the names of an attached unit's weapons. */
export function attackerProfiles(
  own: SideUnit,
  label: string | undefined,
  phase: ThreatPhase,
  situation: AttackSituation,
  target: Target,
  rules: FiringRules,
): AttackProfile[] {
  const kind: WeaponKind = phase === 'shooting' ? 'ranged' : 'melee'
  const suffix = label ? ` (${label})` : ''
  const bigGun = isMonsterOrVehicle(own)
  const rows = carriedRows(own).filter((row) => row.printed.kind === kind)
  const families = new Set<string>()
  const profiles = rows.map((row): AttackProfile => {
    const { display, printed, numbers } = row
    const { weapon } = display
    const tested = {
      input: { name: weapon.name, damage: numbers?.damage ?? [] },
      psychic: Boolean(analyzeKeywords(printed.keywords).psychic),
      printedKeywords: printed.keywords,
    }
    const changes = rules.specs.filter((spec) => weaponIfMatches(spec, tested))
    const gained = changes.map(({ addKeywords }) => analyzeKeywords(addKeywords))
    const keywords = withoutLostKeywords(weapon.keywords, changes)
    const found = withConditionalKeywords(analyzeKeywords(keywords), target.keywords)
    const name = `${weapon.name}${suffix}`
    const baseName = `${displayWeaponBase(weapon.name)}${isExtra(printed) ? ' [extra attacks]' : ''}${suffix}`
    const holds = (flag: (typeof FIRING_KEYWORDS)[number]) => [found, ...gained].some((each) => each[flag])
    const has = {
      assault: holds('assault'),
      closeQuarters: holds('closeQuarters'),
      indirect: holds('indirect'),
      blast: found.blast,
    }
    const allowed = rules.whileEngaged.some((spec) => weaponIfMatches(spec, tested))
    const barred =
      kind === 'ranged' ? shootingBlockReason(weapon, has, situation, { bigGun, allowed }) : undefined
    const blocked = barred ?? hunterBlockReason(found, target.keywords)
    // If a firing mode is blocked, the weapon uses its next mode.
    const first = !blocked && !families.has(baseName)
    if (first) families.add(baseName)
    const base: WeaponInput = numbers ? { name, count: row.count, kind, ...numbers } : nothing(name, kind)
    const input = numbers
      ? applyKeywords(base, found, { ...situation, defenderModels: target.models }, target.keywords)
      : base
    const hampered =
      kind === 'ranged' &&
      situation.engaged &&
      bigGun &&
      !(blocked || allowed || has.closeQuarters || found.psychic)
    return {
      input: hampered ? { ...input, hitMod: (input.hitMod ?? 0) - 1 } : input,
      owner: own,
      active: numbers !== null && first && !found.notModelled.length,
      baseName,
      ...(row.held && !(kind === 'ranged' && bigGun) && { held: row.held }),
      closeQuarters: Boolean(has.closeQuarters),
      ...((found.hunterVs || found.hunterNotVs) && { hunter: true }),
      tags: found.tags,
      keywords: found,
      notModelled: numbers ? found.notModelled : [...found.notModelled, NOT_COMPUTABLE],
      psychic: holds('psychic'),
      printedKeywords: printed.keywords,
      display,
      ...(blocked && { blocked }),
      ...(row.bearer !== undefined && { bearer: row.bearer }),
      brought: row.brought,
      computable: numbers !== null,
    }
  })
  return huntersFirst(profiles)
}

/** Makes a weapon use its [HUNTER] profile if that is allowed against the target. */
function huntersFirst(profiles: AttackProfile[]): AttackProfile[] {
  const hunting = profiles.filter(
    ({ hunter, blocked, notModelled }) => hunter && !blocked && !notModelled.length,
  )
  if (!hunting.length) return profiles
  return profiles.map((profile) => {
    const hunter = hunting.find(({ baseName }) => baseName === profile.baseName)
    return hunter ? { ...profile, active: profile === hunter } : profile
  })
}
