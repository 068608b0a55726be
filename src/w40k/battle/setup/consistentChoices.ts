import type { Roster } from '@/w40k/lists/records'
import type { BattleSession } from '../records'
import {
  type CrusadeSetup,
  newBattleCrusade,
  theirCrusadePoints,
  withCrusadePoints,
} from '../rules/formats/crusade'
import { type SetupChoices, withList } from './choices'
import { myDispositionChoices } from './missions'
import { detachmentsOfEdition, opponentDispositionChoices } from './opponent'
import { playedGameType, type Setup } from './setup'

/** The player's lists, once they have been read. */
export interface PlayerLists {
  getRoster(id: string): Roster | undefined
  active: Roster | null
}

/** Replaces a chosen list that no longer exists with the active one. */
export function withListThatExists(
  choices: SetupChoices,
  { getRoster, active }: PlayerLists,
  battle: BattleSession | null,
): SetupChoices {
  const exists = (id: string | undefined) => id !== undefined && getRoster(id) !== undefined
  if (exists(choices.army?.id) || exists(battle?.rosterId)) return choices
  if (active) return withList(choices, active)
  return choices.army ? { ...choices, army: undefined } : choices
}

/** A Crusade army gets agendas to pick, and blessings depending on how far the opponent is ahead. */
export function withCrusade(
  choices: SetupChoices,
  crusade: CrusadeSetup | undefined,
  battle: BattleSession | null,
  before?: SetupChoices,
): SetupChoices {
  const { crusadeGame: game, opponentArmy } = choices
  const told = theirCrusadePoints(opponentArmy)
  if (game?.forceId !== crusade?.force.id)
    return { ...choices, crusadeGame: crusade && newBattleCrusade(crusade, told) }
  if (!game || !crusade) return choices
  // Points that the player has set since the army was chosen stay, even when the setup is opened again.
  const isNew = before && opponentArmy !== before.opponentArmy
  const isSet = game.theirPoints !== theirCrusadePoints(before?.opponentArmy)
  const theirPoints = isNew && (told !== undefined || !isSet) ? told : game.theirPoints
  // Another list of the same force has points of its own.
  const points = battle ? game.points : crusade.points
  if (points === game.points && theirPoints === game.theirPoints) return choices
  return { ...choices, crusadeGame: withCrusadePoints(game, { points, theirPoints }) }
}

/** Resets choices that no longer fit the others. Returns the same object if all of them fit. */
export function consistentChoices(setup: Setup): SetupChoices {
  const { choices, battle } = setup
  const game = playedGameType(setup)
  const stale: Partial<SetupChoices> = {}

  const theirs: string[] = opponentDispositionChoices(setup)
  if (choices.opponentDisposition && !theirs.includes(choices.opponentDisposition))
    stale.opponentDisposition = ''
  if (choices.teamDisposition && !myDispositionChoices(setup).includes(choices.teamDisposition))
    stale.teamDisposition = undefined
  if (choices.noTwist && game !== 'kotc') stale.noTwist = undefined
  if (choices.layoutRoll && game !== 'combat-patrol') stale.layoutRoll = undefined

  // An army that was received or imported has the detachments of its list.
  if (!choices.opponentArmy && !battle) {
    const known = detachmentsOfEdition(setup)
    if (known.length < choices.opponentDetachments.length) stale.opponentDetachments = known
  }

  // Both formats are played one against one, with Tactical secondaries if any.
  if (game && !battle) {
    if (choices.doubles) stale.doubles = undefined
    if (choices.mode === 'fixed') stale.mode = 'tactical'
    if (choices.oppMode === 'fixed') stale.oppMode = undefined
  }
  return Object.keys(stale).length ? { ...choices, ...stale } : choices
}
