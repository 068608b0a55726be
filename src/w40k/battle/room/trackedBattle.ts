import type { ChannelClient } from '@/battle/channel'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { LiveState, RoomTeam } from '../link/messages'
import type { SetupChoices } from '../setup/choices'
import type { SetupStore } from '../setup/setupStore'
import type { BattleProposals } from './battleProposals'
import type { BattleRoom } from './battleRoom'
import { createBattleWatcher, type TrackingPhone } from './battleWatcher'

// Lets the setup notice battles that already run in its room, and follows the one that a teammate tracks.

export const linkedRoomTeam = ({ doubles, myRoomTeam }: SetupChoices): RoomTeam | undefined =>
  doubles ? myRoomTeam : undefined

interface Table {
  setup: SetupStore
  room: BattleRoom
  beginnings: BattleProposals
  /** The player's army, as their list is now. */
  myArmy: () => SharedArmy | undefined
  onEnd: () => void
}

export function createTrackedBattle(
  client: ChannelClient,
  { setup, room, beginnings, myArmy, onEnd }: Table,
) {
  const now = () => setup.data.getState()
  const trackedIn = () => beginnings.data.getState().trackedIn
  let isInFront = true

  const watch = createBattleWatcher(client, {
    onState: hear,
    onHere: (tracker) => hear(undefined, tracker),
    onEnd: () => end(trackedIn()),
  })

  /**
   * Code of the room that may have a running battle. In doubles, `linkedCode` isn't set until all armies have arrived.
   */
  function tableCode(): string | undefined {
    const { linkedCode, doubles } = now().choices
    return (doubles && room.data.getState().code) || linkedCode
  }

  function hear(state: LiveState | undefined, tracker: TrackingPhone): void {
    const { choices } = now()
    const code = tableCode()
    // While this phone joins the room for the next battle, ignore phones that have left the last battle.
    if (!code || trackedIn() || (tracker.hasLeft && code !== choices.linkedCode)) return
    beginnings.hearTracker(state, tracker, code, linkedRoomTeam(choices))
  }

  /**
   * Keeps the army of the tracked battle up to date with its list. Ignores other lists: those are for the next battle.
   */
  function keepArmy(): void {
    const tracked = trackedIn()
    const army = myArmy()
    const { watched } = now().choices
    const isPlayed = watched?.room !== tracked || watched?.army.listId === army?.listId
    if (tracked && army && isPlayed && army !== watched?.army)
      setup.change({ watched: { room: tracked, army } })
  }

  function end(code: string | undefined): void {
    if (code && code === trackedIn()) onEnd()
  }

  function follow(): void {
    keepArmy()
    const { choices, battle } = now()
    const { code } = room.data.getState()
    if (code) beginnings.forgetTrackerOutside(code)
    // Don't follow a teammate's battle while the player watches it on its own page: a client can't have two channels of
    // the same name.
    const tracked = trackedIn()
    const followed = tracked ? (isInFront ? tracked : undefined) : tableCode()
    watch.bring(tracked ? choices.watched?.army : undefined)
    watch.follow(battle ? undefined : followed)
  }

  return {
    follow,
    leave: (): void => watch.follow(undefined),
    askForState: watch.askForState,
    /**
     * Call this with a room's code when the battle in that room is over. If a teammate tracked that battle, this phone
     * leaves the room and starts a new setup.
     */
    end,
    /** Call when another page covers the setup, or no longer does. */
    setInFront(next: boolean): void {
      isInFront = next
      if (trackedIn()) follow()
    },
  }
}
