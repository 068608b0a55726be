import { createStore } from 'zustand/vanilla'
import { randomText } from '@/basics/ids'
import { isRecent } from '@/basics/isRecent'
import { logSync } from '@/battle/syncLog'
import type { LiveState } from '../link/messages'
import { myDisposition } from '../setup/missions'
import type { Setup } from '../setup/setup'
import type { SetupStore } from '../setup/setupStore'
import type { StepKey } from '../setup/steps'
import type { BattleRoom } from './battleRoom'
import type { TrackingPhone } from './battleWatcher'
import type { BeginProposal, IncomingProposal } from './messages'
import {
  buildProposal,
  lateJoinOffer,
  SEEN_HEARTBEAT_MS,
  setupAnswersProposal,
  withProposedGame,
  withSharedGameSettings,
  withTheirDisposition,
} from './proposals'

// Linked phones begin together: one proposes, the other confirms, and both play the same game.

export interface BattleProposalState {
  /** When this player's proposal was sent. Only set while they wait for the answer. */
  askedAt?: number
  /** The other player found something wrong in the proposal. */
  declined: boolean
  incoming?: IncomingProposal
  /** The proposal is hidden while the player completes this setup step. */
  aside?: StepKey
  /** The room in which a teammate tracks the battle for this pair. */
  trackedIn?: string
}

/** If no teammate is heard tracking a running battle within this time, this player is invited to join it. */
const LATE_OFFER_MS = 6000
/** Proposals that follow each other faster than this may have crossed. */
const CROSSING_MS = 5000

export type BattleProposals = ReturnType<typeof createBattleProposals>

export function createBattleProposals(setup: SetupStore, room: BattleRoom, beginBattle: () => void) {
  const data = createStore<BattleProposalState>(() => ({ declined: false }))
  let proposal: BeginProposal | undefined
  /** All of this phone's proposals by id, since an answer can be to an earlier one. Older apps answer without an id. */
  const proposed = new Map<string, BeginProposal>()
  /** When the last proposal was sent; 0 once it is answered. */
  let sentAt = 0
  let hasBegun = false
  let lateTimer: ReturnType<typeof setTimeout> | undefined
  let offeredFor: string | undefined

  const isRunning = () => setup.data.getState().battle !== null
  const stopWaiting = () => data.setState({ askedAt: undefined })

  function begin(): void {
    hasBegun = true
    room.announceBegan()
    beginBattle()
  }

  /** Begins the game as proposed, even if the setup has changed since: the other player knows only the proposal. */
  function beginAsProposed(disposition?: string, terms = proposal): void {
    if (hasBegun || !terms || isRunning()) return
    setup.change(({ choices, list }) => ({
      ...withTheirDisposition({ choices: withSharedGameSettings(choices, terms), list }, disposition),
      proposer: room.clientId,
    }))
    begin()
  }

  const show = (incoming: IncomingProposal | undefined) => data.setState({ incoming, aside: undefined })

  const takeUp = () => data.setState({ aside: undefined })

  function teammateTracks(code: string): void {
    clearTimeout(lateTimer)
    lateTimer = undefined
    data.setState({ trackedIn: code, declined: false })
  }

  function offerLate({ setup: theirs }: LiveState, code: string, from?: string): void {
    if (!theirs || data.getState().trackedIn || offeredFor === code || isRunning()) return
    offeredFor = code
    show(lateJoinOffer(setup.data.getState(), theirs, from))
  }

  return {
    data,
    propose(): void {
      // The other player's proposal is still unanswered, so show it again first.
      if (data.getState().incoming) {
        takeUp()
        return
      }
      const next = buildProposal(setup.data.getState())
      if (!next) return
      const id = randomText(8)
      proposal = { ...next, id }
      proposed.set(id, proposal)
      hasBegun = false
      // Allow another offer to join a battle that has already begun.
      offeredFor = undefined
      sentAt = Date.now()
      data.setState({ askedAt: sentAt, declined: false })
      room.sendBeginRequest(proposal)
    },
    /** Repeats the open proposal: a phone that was restarted has forgotten it. */
    askAgain(): void {
      if (proposal && data.getState().askedAt !== undefined) room.sendBeginRequest(proposal)
    },
    /** Stops waiting for the answer, but doesn't withdraw the proposal: a later answer still counts. */
    stopWaiting,
    beginAnyway(): void {
      stopWaiting()
      beginAsProposed()
    },
    receiveAnswer(approved: boolean, disposition?: string, id = ''): void {
      const answered = proposed.get(id) ?? proposal
      // Refusing an earlier proposal doesn't refuse the current one.
      if (!answered || (!approved && answered !== proposal)) return
      sentAt = 0
      stopWaiting()
      if (approved) beginAsProposed(disposition, answered)
      else data.setState({ declined: true })
    },

    receiveProposal(incoming: IncomingProposal): void {
      const { trackedIn, askedAt, incoming: shown } = data.getState()
      const isShown = incoming.id !== undefined && incoming.id === shown?.id
      if (trackedIn || isShown || isRunning()) return
      // Whether this phone's own proposal is still open. If both players propose at once, only one proposal may be
      // confirmed.
      const stands = askedAt !== undefined || isRecent(sentAt, CROSSING_MS)
      if (proposal && stands && room.clientId < incoming.from) room.sendBeginRequest(proposal)
      else show(incoming)
    },
    /** Keeps telling the sender that their proposal is on this phone's screen. Returns a function that stops this. */
    holdIncoming(): () => void {
      const { incoming } = data.getState()
      if (!incoming || incoming.late) return () => {}
      const tellSeen = () => room.holdingProposal(incoming.from)
      tellSeen()
      const heartbeat = setInterval(tellSeen, SEEN_HEARTBEAT_MS)
      return () => clearInterval(heartbeat)
    },
    accept(): void {
      const { incoming } = data.getState()
      if (!incoming) return
      const proposer = incoming.late ? undefined : incoming.from
      setup.change((now: Setup) => ({ ...withProposedGame(now, incoming), proposer }))
      room.answerBegin(incoming, true, myDisposition(setup.data.getState()))
      show(undefined)
      stopWaiting()
      begin()
    },
    /** Hides the proposal for now. The other player keeps waiting. */
    putAside: (aside: StepKey) => data.setState({ aside }),
    takeUp,
    refuse(): void {
      const { incoming } = data.getState()
      if (incoming) room.answerBegin(incoming, false)
      show(undefined)
      // Stop waiting for an answer to this player's own proposal, too. The other player never saw it: if both propose
      // at the same time, only one proposal is shown.
      stopWaiting()
    },

    receiveTeamBegan(code: string): void {
      teammateTracks(code)
      show(undefined)
      stopWaiting()
    },
    /** Forgets a battle that a teammate tracks in a room other than `code`. */
    forgetTrackerOutside(code: string): void {
      const { trackedIn } = data.getState()
      if (!trackedIn || trackedIn === code) return
      logSync(`setup: joined room ${code}; the tracker heard in ${trackedIn} is not this game's`)
      data.setState({ trackedIn: undefined })
    },
    /**
     * Handles news of a phone that already plays in this setup's room: follows the battle if it is a teammate's phone,
     * or offers to join the battle if it is an opponent's. The offer needs the battle's `state`, which heartbeats lack.
     */
    hearTracker(
      state: LiveState | undefined,
      tracker: TrackingPhone,
      code: string,
      mySeat: TrackingPhone['team'],
    ): void {
      const isTeammate = tracker.team === (mySeat ?? 'host')
      if (!state && !isTeammate) return
      logSync(
        `setup: heard a tracker on team ${tracker.team ?? 'none'} (my seat ${mySeat ?? 'none'}, watching ${code})`,
      )
      const { phase, code: joined } = room.data.getState()
      if (phase !== 'idle' && joined !== code) return
      // Whether a teammate's phone already tracks the battle, according to the opponents' phone.
      const isKnown = tracker.hasLeft ? state?.oppTracked !== undefined : state?.oppTracked
      if (isTeammate || (tracker.team && isKnown)) {
        if (data.getState().incoming?.late) show(undefined)
        teammateTracks(code)
        // Store the room's code even if this phone joined only after the battle had begun, so that it returns to the
        // room after a restart.
        setup.change({ doubles: true, linkedCode: code })
        return
      }
      if (!state?.setup || tracker.hasLeft || data.getState().trackedIn || offeredFor === code) return
      if (tracker.team) {
        lateTimer ??= setTimeout(() => {
          lateTimer = undefined
          offerLate(state, code, tracker.from)
        }, LATE_OFFER_MS)
        return
      }
      if (data.getState().askedAt !== undefined) {
        stopWaiting()
        if (setupAnswersProposal(state.setup, proposal)) {
          offeredFor = code
          beginAsProposed(state.setup.disposition)
          return
        }
      }
      offerLate(state, code, tracker.from)
    },
    /** Forgets what the phones in the room have proposed or begun. Call this when the setup has left its room. */
    forget(): void {
      clearTimeout(lateTimer)
      lateTimer = undefined
      data.setState({ askedAt: undefined, declined: false, incoming: undefined, trackedIn: undefined })
    },
    stop(): void {
      clearTimeout(lateTimer)
      lateTimer = undefined
    },
  }
}
