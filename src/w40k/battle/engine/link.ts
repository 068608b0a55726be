/** What the engine knows of a second phone that follows the battle, and tells it. */
export interface BattleLink {
  /** The other phone is there. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  /** It has been gone for so long that this phone may move its turns too. */
  handBack: boolean
  reconnect(): void
  notifyEnd(): void
  notifyConcede(): void
  notifySolo(): void
}

const nothing = () => {}

/** Of a battle on one phone. */
export const IDLE_LINK: BattleLink = {
  connected: false,
  channelUp: false,
  relinking: false,
  handBack: false,
  reconnect: nothing,
  notifyEnd: nothing,
  notifyConcede: nothing,
  notifySolo: nothing,
}
