import type { Channels } from '@/battle/channel'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { LiveState, Seat } from '../link/messages'
import type { SetupChoices } from '../setup/choices'
import type { SetupStore } from '../setup/setupStore'
import type { BattleRoom } from './battleRoom'
import type { Beginnings } from './beginning'
import { createLiveWatch, type Tracker } from './liveWatch'

/** Hears from the setup of battles that run in its room already, and follows the one that a teammate tracks. */

export const linkedSeat = ({ doubles, myRoomTeam }: SetupChoices): Seat | undefined =>
  doubles ? myRoomTeam : undefined

interface Table {
  setup: SetupStore
  room: BattleRoom
  beginnings: Beginnings
  /** The player's army, as their list is now. */
  myArmy: () => SharedArmy | undefined
  onEnd: () => void
}

export function createTrackedBattle(client: Channels, { setup, room, beginnings, myArmy, onEnd }: Table) {
  const now = () => setup.data.getState()
  const trackedIn = () => beginnings.data.getState().trackedIn
  let isInFront = true

  const watch = createLiveWatch(client, {
    onState: hear,
    onHere: (tracker) => hear(undefined, tracker),
    onEnd: () => end(trackedIn()),
  })

  /** Whoever comes once a pair's battle runs finds nobody left to swap armies with, and hears of it all the same. */
  function tableCode(): string | undefined {
    const { linkedCode, doubles } = now().choices
    return (doubles && room.data.getState().code) || linkedCode
  }

  function hear(state: LiveState | undefined, tracker: Tracker): void {
    const { choices } = now()
    const code = tableCode()
    // What is left of the last battle in a room is nothing to whoever still waits there for the next.
    if (!code || trackedIn() || (tracker.hasLeft && code !== choices.linkedCode)) return
    beginnings.hearTracker(state, tracker, code, linkedSeat(choices))
  }

  /** As it is edited while it is played; another list that is picked meanwhile is for the next battle. */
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
    // The page from which a teammate's battle is watched takes its channel.
    const tracked = trackedIn()
    const followed = tracked ? (isInFront ? tracked : undefined) : tableCode()
    watch.bring(tracked ? choices.watched?.army : undefined)
    watch.follow(battle ? undefined : followed)
  }

  return {
    follow,
    leave: (): void => watch.follow(undefined),
    askForState: watch.askForState,
    /** The battle in that room is over. */
    end,
    /** Another page lies over the setup, or no longer does. */
    setInFront(next: boolean): void {
      isInFront = next
      if (trackedIn()) follow()
    },
  }
}
