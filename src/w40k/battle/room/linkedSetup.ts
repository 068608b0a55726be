import { createStore } from 'zustand/vanilla'
import { isSameJson, withFields } from '@/basics/fields'
import type { ChannelClient } from '@/battle/channel'
import { logSync } from '@/battle/syncLog'
import { onForeground } from '@/sync/times'
import { dataVersion } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { type SetupChoices, withOpponentArmy } from '../setup/choices'
import { canTick, preBattleMoves } from '../setup/moves'
import { playedGameType, type Setup } from '../setup/setup'
import type { SetupStore } from '../setup/setupStore'
import { myShareAccent } from '../sideAccents'
import {
  clearDraftLink,
  getSetupDraft,
  onSetupDraftChangedElsewhere,
  onSetupDraftLoaded,
  onWatchedBattleEnd,
  type SetupDraft,
} from '../store/setupDraft'
import { gamingTableChoicesOf } from './battlefieldNotes'
import { createBattleProposals } from './battleProposals'
import { createBattleRoom } from './battleRoom'
import { createDoublesArmies, teammatesArmy } from './doublesArmies'
import { createTrackedBattle } from './trackedBattle'

// Keeps a setup in sync with the other phones at the table, and brings in their armies.

export type LinkedSetup = ReturnType<typeof createLinkedSetup>

/**
 * Takes over the opponent's army from the room. Their name is the one they sent, or else the one typed here, or else
 * the army's.
 */
export function withArmyFromRoom(choices: SetupChoices, army: SharedArmy): SetupChoices {
  const { opponentName, opponentArmy: before } = choices
  const isTyped = opponentName.trim() && ![before?.displayName, before?.name].includes(opponentName)
  return {
    ...withOpponentArmy(choices, army),
    opponentName: army.displayName ?? (isTyped ? opponentName : army.name),
  }
}

/** The choices that a stored link restores. */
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

/** Caches the player's army until the list or its player changes, so that other choices don't send it again. */
function createOwnArmyCache() {
  let of: unknown[] = []
  let army: SharedArmy | undefined
  return (setup: Setup): SharedArmy | undefined => {
    const next = [dataVersion(), setup.list, setup.myName, setup.themePref]
    if (next.some((value, at) => value !== of[at])) army = ownArmy(setup)
    of = next
    return army
  }
}

export function createLinkedSetup(setup: SetupStore, client: ChannelClient, beginBattle: () => void) {
  const now = () => setup.data.getState()
  const rememberedArmy = createOwnArmyCache()
  const myArmy = () => rememberedArmy(now())
  /** The room that this phone rejoins once its player's list is loaded or picked. */
  const rejoining = createStore<{ code?: string }>(() => ({}))
  let hasRestored = false
  let announcedFirst = ''

  const seated = createDoublesArmies()
  const room = createBattleRoom(client, {
    onArmy: takeOpponent,
    onHello: () => beginnings.askAgain(),
    onBeginRequest: (proposal) => beginnings.receiveProposal(proposal),
    onBeginAnswer: (...answer) => beginnings.receiveAnswer(...answer),
    onTeamBegan: (code) => beginnings.receiveTeamBegan(code),
  })
  const beginnings = createBattleProposals(setup, room, () => {
    // Close the watcher's channel: the battle opens one of the same name.
    tracked.leave()
    beginBattle()
  })
  const tracked = createTrackedBattle(client, {
    setup,
    room,
    beginnings,
    myArmy,
    onEnd() {
      leaveRoom()
      setup.startAnew()
    },
  })

  // ---- From the room into the setup ----

  function takeOpponent(army: SharedArmy): void {
    const { choices, battle } = now()
    const isKnown = choices.opponentFactionId && isSameJson(choices.opponentArmy, army)
    if (!battle?.roomCode && !isKnown) setup.change(withArmyFromRoom(choices, army))
  }

  function takeSeats(before = room.data.getState()): void {
    const { choices, battle } = now()
    const { seats, myTeam, code } = room.data.getState()
    if (!choices.doubles || battle?.roomCode || !seats.length) return
    const hasTeammateCome = teammatesArmy(seats, myTeam) && !teammatesArmy(before.seats, myTeam)
    if (hasTeammateCome && choices.soloTeam && choices.linkedCode === code) {
      // A teammate has joined, so the player is no longer alone on the team.
      setup.change({ soloTeam: undefined })
      return
    }
    const { opponentArmy, myPartnerArmy, opponentPartnerArmy } = seated.take(seats, myTeam, choices)
    if (opponentArmy) takeOpponent(opponentArmy)
    const arePartnersKnown =
      isSameJson(myPartnerArmy, choices.myPartnerArmy) &&
      isSameJson(opponentPartnerArmy, choices.opponentPartnerArmy)
    if (!arePartnersKnown) setup.change({ myPartnerArmy, opponentPartnerArmy })
  }

  function keepLink(): void {
    const { phase, code, myTeam } = room.data.getState()
    const { choices, battle } = now()
    // A room joined during a battle only provides armies. It isn't stored as the battle's link.
    if (phase === 'idle' || battle) return
    const { linkedCode, myRoomTeam } = choices
    const link = { linkedCode: phase === 'connected' ? code : linkedCode, myRoomTeam: myTeam }
    if (!isSameJson(link, { linkedCode, myRoomTeam })) setup.change(link)
  }

  // ---- From the setup into the room ----

  /** The army that the player uses in this room's battle. A list picked during that battle is for the next one. */
  function armyForRoom(): SharedArmy | undefined {
    const { watched, linkedCode } = now().choices
    return watched && watched.room === linkedCode ? watched.army : myArmy()
  }

  function bringOwn(): void {
    const { choices, myName } = now()
    const doubles = choices.doubles === true
    const solo = doubles && choices.soloTeam === true
    const partner = solo ? choices.myPartnerArmy : undefined
    room.bring({ army: armyForRoom(), name: myName, doubles, solo, partner })
  }

  function announce(): void {
    const { choices } = now()
    const { phase, code } = room.data.getState()
    if (phase === 'idle') return
    room.announceGameSize(choices.pointsLimit, playedGameType(now()))
    room.announceTable(gamingTableChoicesOf(now()))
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

  // ---- The stored link ----

  function rejoinOnceReady(): void {
    const { code } = rejoining.getState()
    const isElsewhere = room.data.getState().phase !== 'idle'
    if (!code || !(armyForRoom() || isElsewhere)) return
    rejoining.setState({ code: undefined })
    if (isElsewhere) return
    const seat = now().choices.myRoomTeam ?? 'away'
    logSync(`setup: rejoining the saved room ${code} as ${seat}`)
    room.join(code, seat)
  }

  function rejoin(): void {
    rejoining.setState({ code: now().choices.linkedCode })
    bringOwn()
    rejoinOnceReady()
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
    seated.forget()
    beginnings.forget()
  }

  /** Brings setup and room in line with each other. Each step compares first, and changes only what differs. */
  function settle(): void {
    bringOwn()
    rejoinOnceReady()
    keepLink()
    announce()
    tracked.follow()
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
    setInFront: tracked.setInFront,
    /** Starts the link. Returns a function that stops it. */
    start(): () => void {
      const ends = [
        setup.data.subscribe((after, before) => {
          settle()
          const [is, was] = [after.choices, before.choices]
          if (is.doubles !== was.doubles || is.soloTeam !== was.soloTeam) takeSeats()
          // The battle has begun in another window, so this one must not return to its room.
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
          tracked.follow()
          // Ask whether a battle is already running in the room: phones that play it don't see proposals.
          if (askedAt !== undefined && askedAt !== before.askedAt) tracked.askForState()
        }),
        room.shareWithWindows(),
        onSetupDraftLoaded(restoreLink),
        onSetupDraftChangedElsewhere(() => {
          setup.takeDraft()
          hasRestored = false
        }),
        // Another window may have joined a room in the meantime.
        onForeground(restoreLink),
        onWatchedBattleEnd(tracked.end),
      ]
      settle()
      restoreLink()
      return () => {
        for (const end of ends) end()
        beginnings.stop()
        tracked.leave()
        room.reset()
      }
    },
  }
}
