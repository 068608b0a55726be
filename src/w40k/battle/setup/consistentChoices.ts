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
export function withMissingListReplaced(
  choices: SetupChoices,
  { getRoster, active }: PlayerLists,
  battle: BattleSession | null,
): SetupChoices {
  const exists = (id: string | undefined) => id !== undefined && getRoster(id) !== undefined
  if (exists(choices.army?.id) || exists(battle?.rosterId)) return choices
  if (active) return withList(choices, active)
  return choices.army ? { ...choices, army: undefined } : choices
}

/**
 * Another Crusade force starts without agendas or blessings. If only the Crusade points have changed, the blessings are
 * cleared.
 */
export function withCrusadeChoices(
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
  // Keep the opponent's Crusade points if the player has entered them, even when the setup opens again. Only a newly
  // chosen army that states its own points replaces them.
  const isNew = before && opponentArmy !== before.opponentArmy
  const isSet = game.theirPoints !== theirCrusadePoints(before?.opponentArmy)
  const theirPoints = isNew && (told !== undefined || !isSet) ? told : game.theirPoints
  // Until the battle begins, use the Crusade points of the chosen list: another list of the same force can have
  // different ones.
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

  // Check only detachments that were picked by hand: a received or imported army keeps those of its list.
  if (!choices.opponentArmy && !battle) {
    const known = detachmentsOfEdition(setup)
    if (known.length < choices.opponentDetachments.length) stale.opponentDetachments = known
  }

  // Reset doubles and Fixed missions: King of the Colosseum and Combat Patrol have neither.
  if (game && !battle) {
    if (choices.doubles) stale.doubles = undefined
    if (choices.mode === 'fixed') stale.mode = 'tactical'
    if (choices.oppMode === 'fixed') stale.oppMode = undefined
  }
  return Object.keys(stale).length ? { ...choices, ...stale } : choices
}
