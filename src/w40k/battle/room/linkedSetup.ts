import { createStore } from 'zustand/vanilla'
import { isSame, withFields } from '@/basics/fields'
import type { Channels } from '@/battle/channel'
import { logSync } from '@/battle/syncLog'
import { dataVersion } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import type { LiveState, Seat } from '../link/messages'
import { type OpposingSlot, routeOpposingSeats } from '../rules/formats/doubles'
import { type SetupChoices, withOpponentArmy } from '../setup/choices'
import { canTick, preBattleMoves } from '../setup/moves'
import { playedGameType, type Setup } from '../setup/setup'
import type { SetupStore } from '../setup/setupStore'
import { myShareAccent } from '../sideAccents'
import {
  clearDraftLink,
  getSetupDraft,
  onSetupDraftLoaded,
  onWatchedEnd,
  type SetupDraft,
} from '../store/setupDraft'
import { createBattleRoom } from './battleRoom'
import { createBeginnings } from './beginning'
import { teamRoomCaps } from './doublesSeats'
import { createLiveWatch, type Tracker } from './liveWatch'
import type { RoomSeat } from './messages'
import { tableOf } from './table'

/** Keeps a setup in step with the other phones of the table, and brings their armies into it. */

export type LinkedSetup = ReturnType<typeof createLinkedSetup>

/** An army from the room comes with its player. Who has no name there keeps the one typed here, or goes by the army's. */
export function withArmyFromRoom(choices: SetupChoices, army: SharedArmy): SetupChoices {
  const { opponentName, opponentArmy: before } = choices
  const isTyped = opponentName.trim() && ![before?.displayName, before?.name].includes(opponentName)
  return {
    ...withOpponentArmy(choices, army),
    opponentName: army.displayName ?? (isTyped ? opponentName : army.name),
  }
}

export const linkedSeat = ({ doubles, myRoomTeam }: SetupChoices): Seat | undefined =>
  doubles ? myRoomTeam : undefined

/** What a stored link brings back. */
const linkFields = ({ linkedCode, doubles, soloTeam, myRoomTeam, ...draft }: SetupDraft) =>
  withFields<Partial<SetupChoices>>({
    linkedCode,
    myRoomTeam,
    opponentArmy: draft.opponentArmy,
    ...(doubles && {
      doubles,
      soloTeam,
      army: draft.army,
      myPartnerArmy: draft.myPartnerArmy,
      opponentPartnerArmy: draft.opponentPartnerArmy,
    }),
  })

/** The player's army as the other phones get it. */
export const ownArmy = ({ list, myName, themePref }: Setup): SharedArmy | undefined =>
  list && rosterToShared(list, myName, myShareAccent(themePref, list.colour))

/** Stays the same value until the list or its player changes, so that nothing is sent for other choices. */
function createOwnArmy() {
  let of: unknown[] = []
  let army: SharedArmy | undefined
  return (setup: Setup): SharedArmy | undefined => {
    const next = [dataVersion(), setup.list, setup.myName, setup.themePref]
    if (next.some((value, at) => value !== of[at])) army = ownArmy(setup)
    of = next
    return army
  }
}

export function createLinkedSetup(setup: SetupStore, client: Channels, beginBattle: () => void) {
  const now = () => setup.data.getState()
  const rememberedArmy = createOwnArmy()
  /** A room that is joined again once this phone's list is there. */
  const rejoining = createStore<{ code?: string }>(() => ({}))
  let hasRestored = false
  let opposing: (OpposingSlot | undefined)[] = []
  /** Any other army of a teammate was entered here, and stays where they have no phone. */
  let partnerFromPhone: SharedArmy | undefined
  let announcedFirst = ''
  let isInFront = true

  const room = createBattleRoom(client, {
    onArmy: takeOpponent,
    onHello: () => beginnings.askAgain(),
    onBeginRequest: (proposal) => beginnings.receiveProposal(proposal),
    onBeginAnswer: (...answer) => beginnings.receiveAnswer(...answer),
    onTeamBegan: (code) => beginnings.receiveTeamBegan(code),
  })
  const beginnings = createBeginnings(setup, room, () => {
    // The battle itself is on that channel from now on.
    watch.follow(undefined)
    beginBattle()
  })
  const watch = createLiveWatch(client, {
    onState: hearTracker,
    onHere: (tracker) => hearTracker(undefined, tracker),
    onEnd: () => letGo(trackedIn()),
  })

  /** Whoever comes once a pair's battle runs finds nobody left to swap armies with, and hears of it all the same. */
  function tableCode(): string | undefined {
    const { linkedCode, doubles } = now().choices
    return (doubles && room.data.getState().code) || linkedCode
  }

  function hearTracker(state: LiveState | undefined, tracker: Tracker): void {
    const { choices } = now()
    const code = tableCode()
    // What is left of the last battle in a room is nothing to whoever still waits there for the next.
    if (!code || trackedIn() || (tracker.hasLeft && code !== choices.linkedCode)) return
    beginnings.hearTracker(state, tracker, code, linkedSeat(choices))
  }

  function trackedIn(): string | undefined {
    return beginnings.data.getState().trackedIn
  }

  // ---- From the room into the setup ----

  function takeOpponent(army: SharedArmy): void {
    const { choices, battle } = now()
    const isKnown = choices.opponentFactionId && isSame(choices.opponentArmy, army)
    if (!battle?.roomCode && !isKnown) setup.change(withArmyFromRoom(choices, army))
  }

  function takeSeats(before = room.data.getState()): void {
    const { choices, battle } = now()
    const { seats, myTeam, code } = room.data.getState()
    if (!choices.doubles || battle?.roomCode || !seats.length) return
    const partnerIn = (there: readonly RoomSeat[]) =>
      there.find(({ team, army }) => team === myTeam && army)?.army
    const partner = partnerIn(seats)
    if (partner && !partnerIn(before.seats) && choices.soloTeam && choices.linkedCode === code) {
      // The table was complete without this teammate, who has come now.
      setup.change({ soloTeam: undefined })
      return
    }
    const { mine, theirs } = teamRoomCaps(seats, myTeam, choices.soloTeam === true)
    const slot = (army: SharedArmy | undefined) => army && { army }
    const theirSeats = seats.filter(({ team }) => team !== myTeam)
    const isSeated = theirSeats.some(({ id, army }) => army && id === opposing[0]?.seatId)
    const slots =
      theirs === 1
        ? // Whoever plays alone takes the place of an army that was entered by hand, and of their own old seat.
          [isSeated ? opposing[0] : undefined]
        : [opposing[0] ?? slot(choices.opponentArmy), opposing[1] ?? slot(choices.opponentPartnerArmy)]
    opposing = routeOpposingSeats(slots, theirSeats)
    if (opposing[0]) takeOpponent(opposing[0].army)

    partnerFromPhone = partner ?? partnerFromPhone
    const entered = isSame(choices.myPartnerArmy, partnerFromPhone) ? undefined : choices.myPartnerArmy
    const pairs: Partial<SetupChoices> = {
      myPartnerArmy: mine ? (partner ?? choices.myPartnerArmy) : entered,
      opponentPartnerArmy:
        theirs === 1
          ? theirSeats.find(({ solo }) => solo)?.partner
          : (opposing[1]?.army ?? choices.opponentPartnerArmy),
    }
    const known = { myPartnerArmy: choices.myPartnerArmy, opponentPartnerArmy: choices.opponentPartnerArmy }
    if (!isSame(pairs, known)) setup.change(pairs)
  }

  function keepLink(): void {
    const { phase, code, myTeam } = room.data.getState()
    const { choices, battle } = now()
    // A running battle takes armies from a room, but is not linked by it.
    if (phase === 'idle' || battle) return
    const { linkedCode, myRoomTeam } = choices
    const link = { linkedCode: phase === 'connected' ? code : linkedCode, myRoomTeam: myTeam }
    if (!isSame(link, { linkedCode, myRoomTeam })) setup.change(link)
  }

  // ---- From the setup into the room ----

  function bringOwn(): void {
    const { choices, myName } = now()
    const doubles = choices.doubles === true
    const { watched, linkedCode } = choices
    const army = watched && watched.room === linkedCode ? watched.army : rememberedArmy(now())
    const solo = doubles && choices.soloTeam === true
    room.bring({ army, name: myName, doubles, solo, partner: solo ? choices.myPartnerArmy : undefined })
    const { code } = rejoining.getState()
    const isElsewhere = room.data.getState().phase !== 'idle'
    if (!code || !(army || isElsewhere)) return
    rejoining.setState({ code: undefined })
    if (isElsewhere) return
    const seat = choices.myRoomTeam ?? 'away'
    logSync(`setup: rejoining the saved room ${code} as ${seat}`)
    room.join(code, seat)
  }

  function announce(): void {
    const { choices } = now()
    const { phase, code } = room.data.getState()
    if (phase === 'idle') return
    room.announceGameSize(choices.pointsLimit, playedGameType(now()))
    room.announceTable(tableOf(now()))
    if (choices.linkedCode) {
      const ticked = preBattleMoves(now()).filter(
        (move) => canTick(now(), move) && choices.prepDone?.includes(move.id),
      )
      room.announcePrep(ticked.map(({ id }) => id))
    }
    const first = phase === 'connected' && choices.firstTurn ? `${code} ${choices.firstTurn}` : ''
    if (first === announcedFirst) return
    announcedFirst = first
    if (choices.firstTurn && first) room.announceFirstTurn(choices.firstTurn)
  }

  /** As it is edited while it is played; another list that is picked meanwhile is for the next battle. */
  function keepWatchedArmy(): void {
    const room = trackedIn()
    const army = rememberedArmy(now())
    const { watched } = now().choices
    const isPlayed = watched?.room !== room || watched?.army.listId === army?.listId
    if (room && army && isPlayed && army !== watched?.army) setup.change({ watched: { room, army } })
  }

  function followTracker(): void {
    const { choices, battle } = now()
    const { code } = room.data.getState()
    if (code) beginnings.forgetTrackerOutside(code)
    // The page from which a teammate's battle is watched takes its channel.
    const tracked = trackedIn()
    const followed = tracked ? (isInFront ? tracked : undefined) : tableCode()
    watch.bring(tracked ? choices.watched?.army : undefined)
    watch.follow(battle ? undefined : followed)
  }

  /** Each step looks at what there is, and changes only what differs. */
  function settle(): void {
    bringOwn()
    keepLink()
    announce()
    keepWatchedArmy()
    followTracker()
  }

  // ---- A link that outlives the screen ----

  function rejoin(): void {
    rejoining.setState({ code: now().choices.linkedCode })
    bringOwn()
  }

  function restoreLink(): void {
    const draft = getSetupDraft()
    if (hasRestored || now().battle || !draft?.linkedCode) return
    hasRestored = true
    if (!now().choices.linkedCode) {
      logSync(
        `setup: adopting the saved link ${draft.linkedCode} (seat ${draft.myRoomTeam ?? 'none'}, doubles ${draft.doubles === true})`,
      )
      setup.change(linkFields(draft))
    }
    const { choices } = now()
    if (choices.opponentArmy && !choices.opponentFactionId) takeOpponent(choices.opponentArmy)
    rejoin()
  }

  function leaveRoom(): void {
    room.reset()
    rejoining.setState({ code: undefined })
    opposing = []
    beginnings.forget()
  }

  /** The battle that a teammate has tracked is over. */
  function letGo(code: string | undefined): void {
    if (!code || code !== trackedIn()) return
    leaveRoom()
    setup.startAnew()
  }

  return {
    room,
    beginnings,
    rejoining,
    rejoin,
    /** Leaves the room for good: one phone then keeps both sides' scores. */
    unlink(): void {
      leaveRoom()
      clearDraftLink()
      setup.change({ linkedCode: undefined })
    },
    /** Another page lies over the setup, or no longer does. */
    setInFront(next: boolean): void {
      isInFront = next
      if (trackedIn()) followTracker()
    },
    /** Returns the function that ends it. */
    start(): () => void {
      const ends = [
        setup.data.subscribe((after, before) => {
          settle()
          const [is, was] = [after.choices, before.choices]
          if (is.doubles !== was.doubles || is.soloTeam !== was.soloTeam) takeSeats()
          // It has begun in another window, and this one doesn't go back to its room.
          if (after.battle && !before.battle && room.data.getState().phase === 'idle') room.reset()
        }),
        room.data.subscribe((after, before) => {
          const { phase, theirFirstTurn, theirTable, peerDone } = after
          const told = { phase, theirFirstTurn, theirTable, peerDone }
          const isNew = (Object.keys(told) as (keyof typeof told)[]).some((key) => told[key] !== before[key])
          if (isNew) setup.hearRoom(told)
          settle()
          if (after.seats !== before.seats) takeSeats(before)
        }),
        beginnings.data.subscribe(({ askedAt }, before) => {
          keepWatchedArmy()
          followTracker()
          // The others may play already, and then nobody reads the proposal.
          if (askedAt !== undefined && askedAt !== before.askedAt) watch.askForState()
        }),
        room.shareWithWindows(),
        onSetupDraftLoaded(restoreLink),
        onWatchedEnd(letGo),
      ]
      settle()
      restoreLink()
      return () => {
        for (const end of ends) end()
        beginnings.stop()
        watch.follow(undefined)
        room.reset()
      }
    },
  }
}
