import { withFields } from '@/basics/fields'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleSession, SessionPatch } from '../records'
import type { LiveState } from './messages'
import { setupFromWire } from './setupWire'

// The other player's list comes from their phone: they can edit it during the battle, or may have picked another one
// just before it. This phone requests it after each state that refers to a list it doesn't have.

const ARMIES = ['opponentArmy', 'opponentPartnerArmy', 'myPartnerArmy'] as const

/** Whether this phone has the sender's current list, which it recognises by the time of the last edit. */
export const hasTheirList = (session: BattleSession, { listAt }: LiveState): boolean =>
  !listAt || ARMIES.some((place) => session[place]?.editedAt === listAt)

/**
 * The army with its player's latest edits to the list. Its other fields belong to the setup, on which the players
 * agree.
 */
export const withListEdits = (
  army: SharedArmy,
  { name, points, order, units, crusade, editedAt }: SharedArmy,
): SharedArmy => withFields(army, { name, points, order, units, crusade, editedAt })

export function editedArmyPatch(session: BattleSession, army: SharedArmy): SessionPatch {
  const place = ARMIES.find((one) => session[one] && session[one].listId === army.listId)
  if (place) return { [place]: withListEdits(session[place]!, army) }
  // Ignore an unknown list without the time of its last edit: it comes from a phone that only watches this doubles
  // game.
  if (!army.editedAt) return {}
  // In doubles, the army of the opponent whose phone tracks the battle comes first, but only the player's name tells
  // which one that is. So ignore an unknown list without a name: it may belong to either opponent.
  if (session.opponentPartnerArmy && !army.displayName) return {}
  const { accent } = session.opponentArmy ?? {}
  return setupFromWire(session, { mine: { army: withFields(army, { accent }), factionId: army.faction } })
}
