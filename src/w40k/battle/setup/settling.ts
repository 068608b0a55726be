import type { Roster } from '@/w40k/lists/records'
import type { BattleSession } from '../records'
import { type SetupChoices, withList } from './choices'
import { myDispositionChoices } from './missions'
import { opponentDispositionChoices } from './opponent'
import { playedGameType, type Setup } from './setup'

/** The player's lists, once they have been read. */
export interface Lists {
  getRoster(id: string): Roster | undefined
  active: Roster | null
}

/** A chosen list that is gone gives way to the active one. */
export function withListThatExists(
  choices: SetupChoices,
  { getRoster, active }: Lists,
  battle: BattleSession | null,
): SetupChoices {
  const exists = (id: string | undefined) => id !== undefined && getRoster(id) !== undefined
  if (exists(choices.army?.id) || exists(battle?.rosterId)) return choices
  if (active) return withList(choices, active)
  return choices.army ? { ...choices, army: undefined } : choices
}

/** Takes back what no longer fits the rest; the same record when all does. */
export function settledChoices(setup: Setup): SetupChoices {
  const { choices, battle } = setup
  const game = playedGameType(setup)
  const stale: Partial<SetupChoices> = {}

  const theirs: string[] = opponentDispositionChoices(choices)
  if (choices.opponentDisposition && !theirs.includes(choices.opponentDisposition))
    stale.opponentDisposition = ''
  if (choices.teamDisposition && !myDispositionChoices(setup).includes(choices.teamDisposition))
    stale.teamDisposition = undefined
  if (choices.noTwist && game !== 'kotc') stale.noTwist = undefined
  if (choices.layoutRoll && game !== 'combat-patrol') stale.layoutRoll = undefined

  // Both formats are played one against one, with Tactical secondaries if any.
  if (game && !battle) {
    if (choices.doubles) stale.doubles = undefined
    if (choices.mode === 'fixed') stale.mode = 'tactical'
    if (choices.oppMode === 'fixed') stale.oppMode = undefined
  }
  return Object.keys(stale).length ? { ...choices, ...stale } : choices
}
