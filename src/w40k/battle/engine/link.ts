/** What the other phone's player has to agree to. */
export interface BattleChangeRequest {
  id: string
  /** To go back to an earlier phase, or to change what was set up. */
  kind: 'rewind' | 'setup'
  title: string
  from: string
  lines: readonly string[]
}

/** What the engine knows of a second phone that follows the battle, and tells it. */
export interface BattleLink {
  /** The other phone is there. */
  connected: boolean
  channelUp: boolean
  relinking: boolean
  /** It has been gone for so long that this phone may move its turns too. */
  handBack: boolean
  incomingRequest?: BattleChangeRequest
  outgoingRequest?: BattleChangeRequest
  outgoingDeclined: boolean
  answerRequest(approved: boolean): void
  clearOutgoing(): void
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
  outgoingDeclined: false,
  answerRequest: nothing,
  clearOutgoing: nothing,
  reconnect: nothing,
  notifyEnd: nothing,
  notifyConcede: nothing,
  notifySolo: nothing,
}
