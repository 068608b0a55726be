/*
 * Turns a Crusade roster into a flat, versioned copy of its force tally and unit cards for events,
 * with honours and scars reduced to counts.
 */
import type { CrusadeSnapshot } from '@/events/crusadeSnapshot'
import type { Roster } from '../records'
import { countedXp, unitRank } from './cards'
import { forceSummary } from './forceView'
import { cardOf, isCrusadeForce } from './records'
import { unitFacts } from './unitCard'

/** The force as shown in the events that its player has entered. */
export function snapshotOf(roster: Roster, time = new Date().toISOString()): CrusadeSnapshot | undefined {
  if (!isCrusadeForce(roster)) return undefined
  const { rp, battles, wins, draws, losses } = roster.crusade
  const { supplyUsed, supplyLimit, crusadePoints } = forceSummary(roster)
  const factsOf = unitFacts(roster)
  return {
    v: 1,
    rosterId: roster.id,
    name: roster.name,
    factionId: roster.factionId,
    supplyUsed,
    supplyLimit,
    rp,
    battles,
    wins,
    draws,
    losses,
    crusadePoints,
    units: roster.units.map((unit) => {
      const card = cardOf(unit)
      // Rank and counted XP must use the same flag. It comes from the roster and not just the
      // datasheet, because an upgrade or one of the models can make a unit a Character.
      const { character } = factsOf(unit)
      return {
        name: unit.name,
        ...(unit.nickname && { nickname: unit.nickname }),
        rank: unitRank(card, character),
        xp: countedXp(card, character),
        honours: card.honours.length,
        scars: card.scars.length,
      }
    }),
    updatedAt: time,
  }
}
