import type { Fields } from '@/basics/readers'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Seat } from '../link/messages'

/** How armies are swapped depends on how many phones there are; what a room does for either way. */

export interface OwnSide {
  army?: SharedArmy
  /** The player's name as others see it. */
  name?: string
  doubles: boolean
  /** In doubles: without a teammate's phone. */
  solo: boolean
  /** What was entered for a teammate who has none. */
  partner?: SharedArmy
}

export interface RoomServices {
  clientId: string
  own(): OwnSide
  myTeam(): Seat
  send(event: string, payload: object): void
  /** Notes a sign of life. */
  hear(from?: string): void
  lastHeard(from: string): number
  /** Phones here are set to the other number of players, and this one waits for them. */
  isAmongOthers(): boolean
  /** Tells a newcomer what this phone has announced. */
  welcome(): void
  /** Runs once after that time, unless the room is left before. */
  later(ms: number, run: () => void): void
  forget(from: string): void
  /** To be called when armies have arrived, here or there. */
  look(): void
}

export interface Handshake {
  handlers: Record<string, (payload: Fields) => void>
  /** Somebody doesn't have this phone's army yet, or isn't there yet. */
  isAwaited(): boolean
  sendArmy(): void
  isDone(): boolean
  /** This phone's army is another one now: nobody has it. */
  armyChanged(): void
  /** Another phone has come into the room. */
  greeted(from: string): void
  forget(from: string): void
}

/** An answer with a whole army goes out at most so often. */
export const REPLY_MS = 1500
