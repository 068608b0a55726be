import { memoize, memoizePair } from '@/basics/memoize'
import type {
  HH3Data,
  HH3OptionGroup,
  HH3PrimeAdvantage,
  HH3UnitOrSubUnit,
  HH3Weapon,
  HH3WeaponSwap,
} from '../data/records'
import { comparableName } from './names'
import { pickedOptions, untouchedDefaults } from './optionGroups'
import type { HH3FillConfig } from './records'

// The wargear that a prime advantage brings: a weapon traded for another, and items gained.

/**
 * Weapon exchanges that come with prime advantages, for data packs that don't include them. The prices given here are
 * charged even if the pack includes the exchange.
 */
const WEAPON_SWAPS: ReadonlyMap<string, HH3WeaponSwap> = new Map<string, HH3WeaponSwap>([
  ['Phoenix Warden', { from: 'Combi-bolter', alsoFrom: ['Power weapon'], to: ['Phoenix power spear'] }],
  [
    'Pack Thegn',
    {
      from: 'Power sword',
      to: ['Frost sword', 'Frost axe', 'Frost claw'],
      optional: true,
      points: { 'Frost claw': 5 },
    },
  ],
])

const WARGEAR_GRANTS: ReadonlyMap<string, readonly string[]> = new Map([['Castellan', ['Augury scanner']]])

const swapFor = memoizePair((unit: HH3UnitOrSubUnit, trade: HH3WeaponSwap): HH3WeaponSwap => {
  const { elseFrom } = trade
  return elseFrom === undefined || carriesItem(unit, undefined, trade.from)
    ? trade
    : { ...trade, from: elseFrom }
})

/** An advantage's weapon trade, with the weapon that this unit gives up for it. */
export function weaponSwapOf(
  advantage: HH3PrimeAdvantage | undefined,
  unit?: HH3UnitOrSubUnit,
): HH3WeaponSwap | undefined {
  const trade = advantage && (advantage.grantsWeaponSwap ?? WEAPON_SWAPS.get(advantage.name))
  return trade && unit ? swapFor(unit, trade) : trade
}

/**
 * The points for the weapon `target`, which a unit gets in exchange for another through its prime advantage. Only
 * prices listed in this file are charged, not those in the data pack.
 */
export const advantageSwapPrice = (advantageName: string, target: string): number => {
  const points = WEAPON_SWAPS.get(advantageName)?.points
  return points && Object.hasOwn(points, target) ? points[target]! : 0
}

export const wargearGrantsOf = (advantage: HH3PrimeAdvantage): readonly string[] =>
  advantage.grantsWargear ?? WARGEAR_GRANTS.get(advantage.name) ?? []

/**
 * A unit's configuration stores the weapon chosen through a prime advantage under this prefix and the advantage's name.
 */
export const ADVANTAGE_SWAP_PREFIX = 'adv:'
export const advantageSwapKey = (advantageName: string): string => ADVANTAGE_SWAP_PREFIX + advantageName

const swapGroups = memoizePair((advantage: HH3PrimeAdvantage, trade: HH3WeaponSwap) => {
  if (trade.to.length === 0) return
  const { from, alsoFrom = [], to, optional, points } = trade
  const usual = optional ? from : to.length === 1 ? to[0] : undefined
  return {
    name: `${advantage.name}: trade ${[from, ...alsoFrom].join(' and ')}`,
    kind: 'one',
    max: 1,
    unitMax: 1,
    ...(usual !== undefined && { default: usual }),
    options: to.map((name) => ({ name, points: points?.[name] ?? 0 })),
  } satisfies HH3OptionGroup
})

/** The weapons that an advantage offers in exchange for the unit's own. */
export function advantageSwapGroup(
  advantage: HH3PrimeAdvantage | undefined,
  unit?: HH3UnitOrSubUnit,
): HH3OptionGroup | undefined {
  const trade = weaponSwapOf(advantage, unit)
  return trade && swapGroups(advantage!, trade)
}

/* ---- Items by name ---- */

export interface NamedItem {
  /** Absent for wargear without a profile. */
  weapon?: HH3Weapon
  wargearText?: string
}

/** The items in the game data, each with its first profile or else its first rules text. */
const itemTable = memoize((data: HH3Data): ReadonlyMap<string, NamedItem> => {
  const items = new Map<string, NamedItem>()
  const folded = new Map<string, string>()
  const keyOf = (name: string) => {
    const key = folded.get(name) ?? comparableName(name)
    folded.set(name, key)
    return key
  }
  const meet = (name: string, weapon: HH3Weapon | undefined, text: string | undefined) => {
    const known = items.get(keyOf(name))
    if (known?.weapon) return
    if (weapon && weapon.modes.length > 0) items.set(keyOf(name), { weapon })
    else if (text && !known) items.set(keyOf(name), { wargearText: text })
  }
  const meetWeapon = (weapon: HH3Weapon | undefined, text?: string) =>
    weapon && meet(weapon.name, weapon, weapon.wargearText ?? text)
  const meetGroup = (group: HH3OptionGroup | undefined) => {
    for (const { name, weapon, wargearText } of group?.options ?? []) {
      if (weapon) meetWeapon(weapon, wargearText)
      else meet(name, undefined, wargearText)
    }
  }
  const walk = (unit: HH3UnitOrSubUnit) => {
    for (const { fixedWeapons = [], weaponGroups = [] } of unit.models) {
      for (const weapon of fixedWeapons) meetWeapon(weapon)
      weaponGroups.forEach(meetGroup)
    }
    for (const upgrade of unit.upgrades ?? []) meetWeapon(upgrade.weapon)
    for (const upgrade of unit.upgrades ?? []) meetGroup(upgrade.group)
    unit.subUnits?.forEach(walk)
  }
  for (const faction of data.factions) faction.units.forEach(walk)
  return items
})

export const itemNamed = (data: HH3Data, name: string): NamedItem | undefined =>
  itemTable(data).get(comparableName(name))

/**
 * Whether the unit carries an item of this name: as fixed wargear of its own models, or as a pick or default anywhere
 * in it.
 */
export function carriesItem(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  name: string,
): boolean {
  const folded = comparableName(name)
  const isIt = (item: { name: string }) => comparableName(item.name) === folded
  return (
    unit.models.some((model) => model.fixedWeapons?.some(isIt)) ||
    pickedOptions(unit, config).some(({ option }) => isIt(option)) ||
    untouchedDefaults(unit, config).some(({ option }) => isIt(option))
  )
}

/* ---- Profiles of the items that an advantage brings ---- */

export interface HH3AdvantageKit {
  /** Profiles of what a weapon may be traded for, by name. */
  trade: Readonly<Record<string, HH3Weapon>>
  gains: readonly ({ name: string } & NamedItem)[]
}

export const advantageKitOf = memoizePair(
  (data: HH3Data, advantage: HH3PrimeAdvantage): HH3AdvantageKit | undefined => {
    const targets = (weaponSwapOf(advantage)?.to ?? []).flatMap((name): [string, HH3Weapon][] => {
      const weapon = itemNamed(data, name)?.weapon
      return weapon ? [[name, weapon]] : []
    })
    const gains = wargearGrantsOf(advantage).map((name) => ({ name, ...itemNamed(data, name) }))
    return targets.length + gains.length > 0 ? { trade: Object.fromEntries(targets), gains } : undefined
  },
)
