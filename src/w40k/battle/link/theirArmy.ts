import { withFields } from '@/basics/fields'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleSession, SessionPatch } from '../records'
import type { LiveState } from './messages'
import { setupFromWire } from './setupWire'

// Updates the armies of the other players, who can edit their lists during the battle.

const ARMIES = ['opponentArmy', 'opponentPartnerArmy', 'myPartnerArmy'] as const

/** Whether this phone has the sender's current list, which it recognises by the time of the last edit. */
export const hasTheirList = (session: BattleSession, { listAt }: LiveState): boolean =>
  !listAt || ARMIES.some((place) => session[place]?.editedAt === listAt)

/** The army with the latest edits to its list. Its detachments stay: players agree on those in the setup. */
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
  // In doubles, an unknown list without its player's name could belong to either opponent.
  if (session.opponentPartnerArmy && !army.displayName) return {}
  const { accent } = session.opponentArmy ?? {}
  return setupFromWire(session, { mine: { army: withFields(army, { accent }), factionId: army.faction } })
}
