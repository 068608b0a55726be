import type { PhraseValue } from '@/i18n/phrase'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { LiveSetup, RoomTeam } from '../link/messages'

// Messages between the phones at one table before the battle. "me" is always the player of the phone that sends.

/**
 * Another phone of a doubles battle. Its `team` is either the pair of the player who created the room, or the other
 * one.
 */
export interface RoomSeat {
  id: string
  team: RoomTeam
  name?: string
  army?: SharedArmy
  /** Whether the other phone has confirmed that it has this phone's army. */
  ackedMine: boolean
  /** Set if the phone's player has no teammate with a phone. */
  solo?: true
  /** The army that the phone's player has entered for a teammate without a phone. */
  partner?: SharedArmy
}

/** A row of the proposal that a player is asked to confirm: in English, and as phrases that can be translated. */
export interface SummaryRow {
  label: string
  value: string
  said?: { label: PhraseValue; value: PhraseValue }
}

/** The game as one player would begin it, for the other to confirm. */
export interface BeginProposal extends LiveSetup {
  summary: SummaryRow[]
  /** The proposal's id, which the answer repeats. */
  id?: string
}

/** A proposal that this phone has received. */
export interface IncomingProposal extends BeginProposal {
  from: string
  /** The sender has already begun the battle. */
  late?: true
}
