/*
 * Decides whether a stratagem can be used, and records its use as a ledger entry that costs CP.
 * Nothing is counted separately: CP held, limits reached and units already targeted are all worked
 * out from the session's cpLog. Spending, button states and the usage queries therefore agree as
 * long as they look at the same side and position. The position defaults to the battle's current
 * one; an earlier one lets a forgotten stratagem be entered late.
 */
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import type { Stratagem } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { editionRules } from '@/w40k/lists/playRules'
import type { PhaseTrigger } from '../force'
import type { BattlePosition } from '../records'
import { pushCp, STRATAGEM_PREFIX } from '../rules/ledger'
import { battlePositionOf, positionIndex } from '../rules/positions'
import { coreRulesOf } from '../rules/rows/coreByEdition'
import { activeStratagems, reactiveStratagems } from '../rules/rows/gathering'
import type { StratagemLimit } from '../rules/rows/stratagemLimits'
import {
  blockingLimit,
  cpHeld,
  stratagemLimitsReached,
  stratagemUsedOnUnit,
} from '../rules/rows/stratagemUses'
import {
  type StratagemRules,
  type StratagemVerdict,
  stratagemAvailability,
  stratagemRules,
} from '../rules/rows/stratagemVerdicts'
import { type Battle, type BattleChange, isLinked, ledgerPatch } from './battle'
import { payingSide } from './commandPoints'
import { forcesOf } from './forces'

// Pays for stratagems, including those entered late for an earlier phase.

const rulesOf = (battle: Battle, name: string): StratagemRules | undefined => {
  // The order matters if names collide: the first match is taken, so a core stratagem wins over a
  // detachment's, and the player's detachment over the opponent's.
  const known = [
    editionRules(rosterEdition(battle.roster)).coreStratagems,
    forcesOf(battle).me?.detachmentStratagems,
    forcesOf(battle).opponent?.detachmentStratagems,
  ]
  const found = known.flatMap((stratagems) => stratagems ?? []).find((stratagem) => stratagem.name === name)
  return found && stratagemRules(found)
}

/** The stratagem already used on the unit in that phase, if the edition allows only one. */
const unitTaken = ({ session }: Battle, side: Side, unit: string, position: BattlePosition) =>
  coreRulesOf(rosterEdition(session)).stratagems.oneForUnit
    ? stratagemUsedOnUnit(session.cpLog, side, unit, position)
    : undefined

/** `position`: when the stratagem was used, if not at the battle's current position. */
function spendStratagem(
  battle: Battle,
  name: string,
  cost: number,
  reactive = false,
  unit?: string,
  by?: string,
  position: BattlePosition = battle.session,
): BattleChange {
  const { session } = battle
  const { cpLog, firstTurn } = session
  const { round, activeTurn: turn, phase } = position
  const side = payingSide(battle, reactive, position)
  // A stratagem that isn't found by name can still be paid for, with the limit 'phase' and from
  // round 1 on.
  const { limit = 'phase', fromRound = 1 } = rulesOf(battle, name) ?? {}
  // Undefined means that nothing changes. Exactly enough CP will do: with 1 CP held, a cost of 1
  // passes and a cost of 2 is refused. A late entry is also paid from the CP held now.
  if (cpHeld(cpLog, side) < cost || round < fromRound) return undefined
  if (blockingLimit(stratagemLimitsReached(cpLog, side, name, position), limit)) return undefined
  if (unit && unitTaken(battle, side, unit, position)) return undefined
  // The index needs firstTurn, because that decides whose turn comes first within a round. With
  // the default position both indexes are equal, so the entry isn't late.
  const isLate = positionIndex(position, firstTurn) !== positionIndex(session, firstTurn)
  const recordedIn = { round: session.round, turn: session.activeTurn, phase: session.phase }
  // The entry carries the position where the stratagem was used, and recordedIn adds the current
  // one if it is entered late. For a free stratagem, `0 - cost` gives 0, where `-cost` would give
  // -0.
  return ledgerPatch(
    battle,
    pushCp(cpLog, {
      side,
      delta: 0 - cost,
      reason: STRATAGEM_PREFIX + name,
      kind: 'stratagem',
      round,
      turn,
      phase,
      ...(unit && { unit }),
      ...(by && { by }),
      ...(isLate && { recordedIn }),
    }),
  )
}

/** State and text of a stratagem's button. `asked`: the side that would use it. */
const stratagemState =
  (battle: Battle) =>
  (
    stratagem: Stratagem,
    unit?: string,
    position: BattlePosition = battle.session,
    asked?: Side,
  ): StratagemVerdict => {
    const { cpLog } = battle.session
    // In a linked battle, 'opponent' becomes 'me' here. If no side was asked for, this stays
    // undefined, and the payer follows from whose turn the stratagem belongs to.
    const side = asked && (isLinked(battle.session) ? 'me' : asked)
    const payer = side ?? payingSide(battle, stratagem.turn === 'opponent', position)
    return stratagemAvailability(stratagem, {
      ...battlePositionOf(position),
      side,
      cp: cpHeld(cpLog, payer),
      reached: stratagemLimitsReached(cpLog, payer, stratagem.name, position),
      unitTaken: unit && unitTaken(battle, payer, unit, position),
    })
  }

/** The Stratagems of an earlier phase, to record one that was forgotten. */
const stratagemsAt =
  (battle: Battle) =>
  (position: BattlePosition): { active: PhaseTrigger[]; reactive: PhaseTrigger[] } => {
    const { activeTurn, phase } = position
    const forces = forcesOf(battle)
    // A linked battle leaves out the opponent's stratagems: on the opponent's turn, `active` is
    // empty and `reactive` holds the player's own.
    const isShown = (side: Side) => side === 'me' || !isLinked(battle.session)
    const active = isShown(activeTurn) ? forces[activeTurn] : undefined
    const reactive = isShown(flip(activeTurn)) ? forces[flip(activeTurn)] : undefined
    return {
      active: active ? activeStratagems(active, phase) : [],
      reactive: reactive ? reactiveStratagems(reactive, phase) : [],
    }
  }

// ---- Usage limits ----

const reachedBy = (
  battle: Battle,
  name: string,
  reactive: boolean,
  position: BattlePosition = battle.session,
) => stratagemLimitsReached(battle.session.cpLog, payingSide(battle, reactive, position), name, position)

export const stratagemOperations = { spendStratagem }

export const stratagemQueries = {
  stratagemState,
  stratagemsAt,
  stratagemUsedThisPhase:
    (battle: Battle) =>
    (name: string, reactive = false, position?: BattlePosition): boolean =>
      reachedBy(battle, name, reactive, position).has('phase'),
  // Checks the stratagem's own limit instead of always 'phase'. CP and the earliest round play no
  // part, so false doesn't mean that it can be paid for.
  stratagemSpent:
    (battle: Battle) =>
    (
      { name, limit = 'phase' }: { name: string; limit?: StratagemLimit },
      reactive = false,
      position?: BattlePosition,
    ): boolean =>
      blockingLimit(reachedBy(battle, name, reactive, position), limit) !== undefined,
  /** The stratagem used on a unit in the current phase, or in that of `position`. */
  unitStratagemThisPhase:
    (battle: Battle) =>
    (unit: string, reactive = false, position: BattlePosition = battle.session): string | undefined =>
      stratagemUsedOnUnit(battle.session.cpLog, payingSide(battle, reactive, position), unit, position),
  // Takes the side as given instead of working out who pays, and looks at the current position
  // only.
  stratagemUsedThisPhaseBy:
    ({ session }: Battle) =>
    (name: string, side: Side): boolean =>
      stratagemLimitsReached(session.cpLog, side, name, session).has('phase'),
}
