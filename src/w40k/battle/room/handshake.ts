import type { UnknownRecord } from '@/basics/readers'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { RoomTeam } from '../link/messages'

// Types shared by the two ways in which phones exchange their armies before a battle: one for two phones, one for
// doubles.

export interface OwnSide {
  army?: SharedArmy
  /** The player's name as others see it. */
  name?: string
  doubles: boolean
  /** In doubles: the player has no teammate with a phone. */
  solo: boolean
  /** The army entered for a teammate without a phone. */
  partner?: SharedArmy
}

export interface RoomServices {
  clientId: string
  own(): OwnSide
  myTeam(): RoomTeam
  send(event: string, payload: object): void
  /** Records that a message from a phone has arrived. */
  hear(from?: string): void
  lastHeard(from: string): number
  /**
   * Whether this phone still waits for armies while another phone in the room is set to the other format (1v1 or
   * doubles).
   */
  isAmongOthers(): boolean
  /** Tells a newcomer what this phone has announced. */
  welcome(): void
  /** Calls `run` after `ms`, unless this phone leaves the room first. */
  later(ms: number, run: () => void): void
  forget(from: string): void
  /** Checks whether all armies have been exchanged. Call this when one has arrived on this phone or another. */
  look(): void
}

export interface Handshake {
  handlers: Record<string, (payload: UnknownRecord) => void>
  /** Whether another phone is still missing, or doesn't have this phone's army yet. */
  isAwaited(): boolean
  sendArmy(): void
  isDone(): boolean
  /** Call when this phone's army has changed: the other phones then count as not having it yet. */
  armyChanged(): void
  /** Makes sure that a phone that has just entered the room gets this phone's army. */
  greeted(from: string): void
  forget(from: string): void
}

/** Minimum time between two replies that contain a whole army. */
export const REPLY_INTERVAL_MS = 1500
