import { exhaustiveRecord } from '@/basics/fields'
import { flip } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { LiveSetup } from '../link/messages'
import type { SetupChoices } from '../setup/choices'
import { myDisposition } from '../setup/missions'
import { opponentDispositionChoices } from '../setup/opponent'
import { type BattleStartBlocker, startBlockerExceptMoves } from '../setup/readiness'
import { playedGameType, playedLayout, playedTwist, realCardsSetting, type Setup } from '../setup/setup'
import type { BeginProposal, IncomingProposal } from './messages'
import { lateJoinSummary, proposalSummary } from './summary'

// Builds the proposal to begin a battle, and applies it on either phone.

/** How long a proposal counts as seen after the other phone last said so, which it does every few seconds. */
export const SEEN_FRESH_MS = 9000
export const SEEN_HEARTBEAT_MS = 3000
/** How long to wait for an answer. An older app never sends one. */
export const ANSWER_WAIT_MS = 25_000

/** Whether the player may begin without an answer. */
export const beginAnywayOffered = (waitOver: boolean, seenAt: number, now: number): boolean =>
  waitOver && !(seenAt > 0 && now - seenAt < SEEN_FRESH_MS)

/** The proposal to begin this battle; undefined until it is settled who goes first and who defends. */
export function buildProposal(setup: Setup): BeginProposal | undefined {
  const { choices, list, myName } = setup
  const { firstTurn, defender } = choices
  if (!firstTurn || !defender) return undefined
  const gameType = playedGameType(setup)
  const isKotc = gameType === 'kotc'
  const proposed = exhaustiveRecord<LiveSetup>({
    name: myName || list?.name || tr('Your opponent'),
    pointsLimit: choices.pointsLimit,
    gameType,
    twistRollOff: isKotc ? choices.twistRollOff : undefined,
    kotcTable: isKotc ? choices.kotcTable : undefined,
    doubles: choices.doubles === true,
    mode: choices.mode,
    manualDraws: realCardsSetting(setup, 'me') || undefined,
    fixed: choices.fixed,
    twist: playedTwist(setup),
    twistMission: choices.twistMission || undefined,
    terrainLayout: playedLayout(setup),
    firstTurn,
    defender,
    disposition: myDisposition(setup),
  })
  return { ...proposed, summary: proposalSummary(setup, proposed) }
}

/** The offer to join a battle that has begun without this phone. */
export function lateJoinOffer(setup: Setup, theirs: LiveSetup, from = 'late'): IncomingProposal {
  const { opponentName, opponentArmy } = setup.choices
  const typed = opponentName.trim() || opponentArmy?.displayName || opponentArmy?.name
  const name = theirs.name || typed || tr('Your opponent')
  return { ...theirs, name, from, late: true, summary: lateJoinSummary(setup, theirs, name) }
}

/** The other player's setup with the sides as seen from this phone. */
const fromHere = (theirs: LiveSetup): LiveSetup => ({
  ...theirs,
  firstTurn: flip(theirs.firstTurn),
  defender: flip(theirs.defender),
  twistRollOff: theirs.twistRollOff && flip(theirs.twistRollOff),
})

/** Adopts the settings that both players share. Each keeps their own army and secondary missions. */
export const withSharedGameSettings = (choices: SetupChoices, terms: LiveSetup): SetupChoices => ({
  ...choices,
  pointsLimit: terms.pointsLimit,
  gameType: terms.gameType,
  twistRollOff: terms.twistRollOff,
  kotcTable: terms.kotcTable ?? 'colosseum',
  doubles: terms.doubles || undefined,
  twist: terms.twist,
  noTwist: (terms.gameType === 'kotc' && !terms.twist) || undefined,
  twistMission: terms.twistMission,
  terrainLayout: terms.terrainLayout ?? choices.terrainLayout,
  firstTurn: terms.firstTurn,
  defender: terms.defender,
})

/**
 * Sets the opponents' Force Disposition to the one that their phone has sent, if one of the opponents' armies can have
 * it.
 */
export function withTheirDisposition(setup: Pick<Setup, 'choices' | 'list'>, said?: string): SetupChoices {
  const opponentDisposition = opponentDispositionChoices(setup).find((name) => name === said)
  return opponentDisposition ? { ...setup.choices, opponentDisposition } : setup.choices
}

export const withProposedGame = ({ choices, list }: Setup, theirs: LiveSetup): SetupChoices =>
  withTheirDisposition(
    { choices: withSharedGameSettings(choices, fromHere(theirs)), list },
    theirs.disposition,
  )

/**
 * The first thing that this player still has to set before confirming. Pre-battle moves don't count: they are ticked
 * beside the proposal.
 */
export const needBeforeConfirming = (setup: Setup, theirs: LiveSetup): BattleStartBlocker | undefined =>
  startBlockerExceptMoves({
    ...setup,
    choices: withProposedGame(setup, theirs),
    room: { ...setup.room, theirFirstTurn: undefined },
  })

/** Whether the battle that the other phone plays is the one that this phone proposed. */
export function setupAnswersProposal(setup: LiveSetup | undefined, proposal: LiveSetup | undefined): boolean {
  if (!setup || !proposal) return false
  const theirs = fromHere(setup)
  const sameLayout =
    !theirs.terrainLayout || !proposal.terrainLayout || theirs.terrainLayout === proposal.terrainLayout
  const shared = ({ pointsLimit, gameType, doubles, twist = '', firstTurn, defender }: LiveSetup) =>
    [pointsLimit, gameType, doubles, twist, firstTurn, defender].join('|')
  return sameLayout && shared(theirs) === shared(proposal)
}
