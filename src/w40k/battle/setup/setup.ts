import type { Side } from '@/battle/sides'
import { type TrackingMode, trackingToOffer } from '@/prefs/trackingMode'
import { listsOf, rosterEdition } from '@/w40k/data/registry'
import type { PlayRules } from '@/w40k/lists/editions/records'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster } from '@/w40k/lists/records'
import type { BattleSession, GameType, LayoutLetter, SecondaryMode } from '../records'
import type { CrusadeSetup } from '../rules/formats/crusade'
import { firstTurnLines } from '../rules/sides'
import type { SetupChoices } from './choices'

/** The player's preferences, used for whatever they haven't chosen for this battle. */
export interface UsualChoices {
  tracking: TrackingMode
  battlePoints: boolean
  manualDraws: boolean
  oppManualDraws: boolean
}

/** One phone's settings for the table that all players share. `defender` is from that phone's point of view. */
export interface GamingTableChoices {
  terrainLayout?: LayoutLetter
  twist?: string
  defender?: Side
}

/** Data that this phone has received from the others at the table. */
export interface BattleRoom {
  phase: 'idle' | 'waiting' | 'connected'
  /** Who goes first, from the other phone's point of view. */
  theirFirstTurn?: Side
  theirTable?: GamingTableChoices
  /** Ids of the moves before the battle that are ticked on other phones. */
  peerDone?: ReadonlySet<string>
}

export const IDLE_ROOM: BattleRoom = { phase: 'idle' }

/** A battle that is being set up: the choices, and the other data that the setup's rules depend on. */
export interface Setup {
  choices: SetupChoices
  /** The chosen list. */
  list?: Roster
  /** The campaign that the list belongs to. */
  crusade?: CrusadeSetup
  /** The running battle, if there is one. The setup then corrects it. */
  battle: BattleSession | null
  usual: UsualChoices
  room: BattleRoom
  /** The player's name as others see it. */
  myName?: string
  /** The app theme that the player has chosen. */
  themePref?: string
}

/** The chosen game type, unless the list's edition doesn't have that format. */
export const playedGameType = ({ choices, list }: Setup): GameType | undefined =>
  playRulesOf({ edition: list?.edition, gameType: choices.gameType }).format && choices.gameType

/** The rules of the chosen list's edition, adapted to the game's format. */
export const playRulesOfSetup = (setup: Setup): PlayRules =>
  playRulesOf({ edition: rosterEdition(setup.list), gameType: playedGameType(setup) })

/**
 * The lists that can be chosen. During a battle, only lists of the battle's edition, since that decides the missions.
 */
export const playableLists = (lists: readonly Roster[], battle: BattleSession | null): readonly Roster[] =>
  battle ? listsOf(lists, rosterEdition(battle)) : lists

/** The twist in play. One that was chosen before the game became a Combat Patrol is ignored. */
export const playedTwist = (setup: Setup): string | undefined =>
  playedGameType(setup) === 'combat-patrol' || !playRulesOfSetup(setup).missionCards
    ? undefined
    : setup.choices.twist || undefined

/** The terrain layout in play. Layouts belong to the mission cards, so it is undefined in games without them. */
export const playedLayout = (setup: Setup) =>
  playRulesOfSetup(setup).missionCards ? setup.choices.terrainLayout : undefined

export const firstTurnAgreement = ({ choices, room }: Setup) =>
  firstTurnLines(choices.firstTurn, room.phase === 'connected' ? room.theirFirstTurn : undefined)

/** Name of the event or tournament whose game can't be set up until the running battle is over. */
export function eventNameOfWaitingGame({ choices, battle }: Setup): string | undefined {
  const { eventId, eventPairingId, eventName, tournament } = choices
  if (!battle) return undefined
  if (eventId) {
    const isPlayed = !eventPairingId || eventPairingId === battle.eventPairingId
    return eventId === battle.eventId && isPlayed ? undefined : eventName
  }
  const { id, round } = battle.tournament ?? {}
  return tournament?.id === id && tournament?.round === round ? undefined : tournament?.name
}

// ---- Tracking and secondary missions ----

export const trackingModeOf = ({ choices, usual }: Setup): TrackingMode =>
  trackingToOffer(choices.tracking, usual.tracking)

export const usesBattlePoints = ({ choices, usual }: Setup): boolean =>
  choices.battlePoints ?? usual.battlePoints

/**
 * A side's secondary mode. The opponent has the same one as the player unless another is chosen; a linked opponent
 * chooses on their own phone.
 */
export const secondaryModeOf = ({ choices }: Setup, side: Side): SecondaryMode =>
  side === 'opponent' && !choices.linkedCode ? (choices.oppMode ?? choices.mode) : choices.mode

/** Whether the side prefers physical cards, even if its secondary mode doesn't draw any. */
export const realCardsSetting = ({ choices, usual }: Setup, side: Side): boolean =>
  side === 'me'
    ? (choices.manualDraws ?? usual.manualDraws)
    : (choices.oppManualDraws ?? usual.oppManualDraws)

/** Whether the side draws its tactical cards from a deck on the table. */
export const drawsRealCards = (setup: Setup, side: Side): boolean =>
  !(side === 'opponent' && setup.choices.linkedCode) &&
  secondaryModeOf(setup, side) === 'tactical' &&
  realCardsSetting(setup, side)

export const fixedMissionsOf = ({ choices }: Setup, side: Side): string[] =>
  side === 'me' ? choices.fixed : choices.oppFixed
