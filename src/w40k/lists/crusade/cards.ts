import { rollD6 } from '@/basics/dice'
import { norm } from '@/basics/names'
import {
  BATTLE_SCARS,
  BATTLE_TRAIT_TABLES,
  CRUSADE_RANKS,
  RELIC_TIERS,
  type RelicTierId,
  type RolledRule,
  rowWithId,
} from '@/w40k/data/crusadeTables'
import type { RosterUnit } from '../records'
import { type CrusadeCard, cardOf, type HonourKind } from './records'

// The rules of a unit's Crusade card: what a unit gains, the limits, and the results of dice rolls.

export const STARTING_SUPPLY = 1000
export const SUPPLY_STEP = 200
export const STARTING_RP = 5
export const RP_CAP = 10
export const SCAR_CAP = 3

const XP_CAP_WITHOUT_VETERANS = 30
const HONOUR_CAP = 3
const HONOUR_CAP_CHARACTER = 6
const OUT_OF_ACTION_PASS = 2
const KILLS_FOR_XP = 3

export type Random = () => number

// ---- Keywords ----

type Keywords = readonly string[] | undefined

export const hasAnyKeyword = (keywords: Keywords, ...wanted: string[]): boolean =>
  keywords?.some((keyword) => wanted.includes(norm(keyword))) ?? false

export const isCharacterKeywords = (keywords: Keywords): boolean => hasAnyKeyword(keywords, 'character')
export const isTitanic = (keywords: Keywords): boolean => hasAnyKeyword(keywords, 'titanic')
export const neverGainsXp = (keywords: Keywords): boolean =>
  hasAnyKeyword(keywords, 'epic hero', 'fortification', 'swarm')

/** Every trait table, those that fit the unit first. */
export function traitTablesFor(keywords: Keywords): { id: string; fits: boolean }[] {
  const fitting = new Map([
    ['character', isCharacterKeywords(keywords) && !hasAnyKeyword(keywords, 'monster', 'vehicle')],
    ['vehicle', hasAnyKeyword(keywords, 'vehicle') && !hasAnyKeyword(keywords, 'walker')],
    ['infantry', hasAnyKeyword(keywords, 'infantry')],
    ['mounted', hasAnyKeyword(keywords, 'mounted')],
  ])
  const tables = BATTLE_TRAIT_TABLES.map(({ id }) => ({ id, fits: fitting.get(id) ?? false }))
  return [...tables.filter(({ fits }) => fits), ...tables.filter(({ fits }) => !fits)]
}

// ---- Ranks ----

type Earning = Pick<CrusadeCard, 'xp' | 'legendaryVeterans'>

const xpCap = (character: boolean, { legendaryVeterans }: Earning): number =>
  character || legendaryVeterans ? Number.POSITIVE_INFINITY : XP_CAP_WITHOUT_VETERANS

/** The unit's XP, cut at its limit. Players can enter more by hand. */
export const countedXp = (card: Earning, character: boolean): number =>
  Math.min(card.xp, xpCap(character, card))

export const rankOf = (xp: number): string =>
  CRUSADE_RANKS.findLast(({ from }) => xp >= from)?.id ?? 'battle-ready'

export const unitRank = (card: Earning, character: boolean): string => rankOf(countedXp(card, character))

const rankIndex = (id: string): number => CRUSADE_RANKS.findIndex((rank) => rank.id === id)

/** The rank's name; its id if this version doesn't know the rank. */
export const rankName = (id: string): string => rowWithId(CRUSADE_RANKS, id)?.name ?? id

/** The XP that the unit still needs for its next rank; undefined if it can't reach a higher one. */
export function xpToNextRank(card: Earning, character: boolean): number | undefined {
  const next = CRUSADE_RANKS.find(({ from }) => from > card.xp)
  return next && next.from <= xpCap(character, card) ? next.from - card.xp : undefined
}

/** Adds XP. Each rank gained gives the unit a Battle Honour to claim. */
export function addXp(card: CrusadeCard, amount: number, character: boolean): CrusadeCard {
  if (amount <= 0) return card
  const risen = { ...card, xp: Math.min(card.xp + amount, xpCap(character, card)) }
  const ranks = rankIndex(unitRank(risen, character)) - rankIndex(unitRank(card, character))
  return { ...risen, honoursDue: card.honoursDue + ranks }
}

/** The XP that a unit earns as its tally of destroyed enemies grows. */
export const xpForKills = (before: number, after: number): number =>
  Math.max(0, Math.floor(after / KILLS_FOR_XP) - Math.floor(before / KILLS_FOR_XP))

// ---- Honours and scars ----

export const honourCap = (character: boolean, { legendaryVeterans }: Earning): number =>
  character || legendaryVeterans ? HONOUR_CAP_CHARACTER : HONOUR_CAP

/** The Crusade points of a unit: those of its honours, less one for each scar. */
export const crusadePoints = ({ honours, scars }: Pick<CrusadeCard, 'honours' | 'scars'>): number =>
  honours.reduce((sum, { points }) => sum + points, -scars.length)

export const forceCrusadePoints = (units: readonly Pick<RosterUnit, 'crusade'>[]): number =>
  units.reduce((sum, unit) => sum + crusadePoints(cardOf(unit)), 0)

export function honourPoints(kind: HonourKind, titanic: boolean, tier?: RelicTierId): number {
  if (kind === 'relic') return (tier && rowWithId(RELIC_TIERS, tier)?.points) || 1
  return titanic ? 2 : 1
}

export function relicTierAllowed(tier: RelicTierId, rank: string): boolean {
  const least = rowWithId(RELIC_TIERS, tier)?.rank
  return !least || rankIndex(rank) >= rankIndex(least)
}

export const hasScar = ({ scars }: Pick<CrusadeCard, 'scars'>, ...names: string[]): boolean =>
  scars.some(({ name }) => names.includes(name))

export const isShamed = (card: Pick<CrusadeCard, 'scars'>): boolean =>
  hasScar(card, 'Disgraced', 'Mark of Shame')

export const outOfActionFailed = (roll: number, card: Pick<CrusadeCard, 'scars'>): boolean =>
  roll - (hasScar(card, 'Battle-weary') ? 1 : 0) < OUT_OF_ACTION_PASS

// ---- Dice ----

function pickFrom(rows: readonly RolledRule[], held: readonly string[], random: Random) {
  const open = rows.filter(({ name }) => !held.includes(name))
  return open[Math.floor(random() * open.length)]
}

export const traitsHeld = ({ honours }: Pick<CrusadeCard, 'honours'>): string[] =>
  honours.filter(({ kind }) => kind === 'trait').map(({ name }) => name)

/** A random trait of the table that the unit doesn't have yet; undefined if it has them all. */
export const rollTrait = (
  tableId: string,
  card: Pick<CrusadeCard, 'honours'>,
  random: Random = Math.random,
): RolledRule | undefined =>
  pickFrom(rowWithId(BATTLE_TRAIT_TABLES, tableId)?.rows ?? [], traitsHeld(card), random)

export const rollScar = (held: readonly string[], random: Random = Math.random): RolledRule | undefined =>
  held.length >= SCAR_CAP ? undefined : pickFrom(BATTLE_SCARS, held, random)

const MOST_TRIES = 20

/** Rolls two different modifications. If every re-roll gives the same one, the next number is used. */
export function rollWeaponMods(random: Random = Math.random): [number, number] {
  const first = rollD6(random)
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const second = rollD6(random)
    if (second !== first) return [first, second]
  }
  return [first, (first % 6) + 1]
}

// ---- The Underdog ----

const BLESSINGS: readonly [gap: number, blessings: number][] = [
  [20, 4],
  [10, 2],
  [5, 1],
]

/** How many Crusade Blessings the weaker force gets for a gap in Crusade points. */
export const blessingsFor = (gap: number): number =>
  BLESSINGS.find(([from]) => Math.abs(gap) >= from)?.[1] ?? 0
