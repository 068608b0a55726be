import { withFields } from '@/basics/fields'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleSession, SessionPatch } from '../records'
import type { LiveState } from './messages'
import { setupFromWire } from './setupWire'

/**
 * The list that the other player plays is for their phone to say: they can edit it in the middle of the battle, or have
 * picked another one just before it. This phone asks for it after each state that tells of one that isn't here.
 */

const ARMIES = ['opponentArmy', 'opponentPartnerArmy', 'myPartnerArmy'] as const

/** When it was last edited tells a list from all others. */
export const hasTheirList = (session: BattleSession, { listAt }: LiveState): boolean =>
  !listAt || ARMIES.some((place) => session[place]?.editedAt === listAt)

/** An army as its player has edited the list since. On what else the setup says of it, the players agree. */
export const editedArmy = (
  army: SharedArmy,
  { name, points, order, units, crusade, editedAt }: SharedArmy,
): SharedArmy => withFields(army, { name, points, order, units, crusade, editedAt })

export function takeArmy(session: BattleSession, army: SharedArmy): SessionPatch {
  const place = ARMIES.find((one) => session[one] && session[one].listId === army.listId)
  if (place) return { [place]: editedArmy(session[place]!, army) }
  // Who only watches a doubles game tells of their list, too, but not when it was edited.
  if (!army.editedAt) return {}
  // Of a pair, the one who tracks comes first as far as names tell. Without one it may be the other player's place.
  if (session.opponentPartnerArmy && !army.displayName) return {}
  const { accent } = session.opponentArmy ?? {}
  return setupFromWire(session, { mine: { army: withFields(army, { accent }), factionId: army.faction } })
}
