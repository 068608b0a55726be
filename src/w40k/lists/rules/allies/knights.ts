import { tg } from '@/i18n/content'
import type { Datasheet } from '@/w40k/data/records'
import type { Roster } from '../../records'
import { unitData } from '../../unitData'

export const KNIGHT_ALLY_FACTIONS: readonly string[] = ['imperial-knights', 'chaos-knights']
export const SMALL_KNIGHTS_MAX = 3

export const isSmallKnight = (datasheet: Datasheet | undefined): boolean =>
  Boolean(datasheet?.keywords.includes('Armiger') || datasheet?.keywords.includes('War Dog'))

export function knightTally(roster: Roster, factionId: string): { big: number; small: number } {
  const knights = roster.units.filter((unit) => unit.alliedFactionId === factionId)
  const small = knights.filter((unit) => isSmallKnight(unitData(roster, unit))).length
  return { big: knights.length - small, small }
}

export const smallKnightName = (factionId: string): string =>
  factionId === 'chaos-knights' ? tg('War Dog') : tg('Armiger')
