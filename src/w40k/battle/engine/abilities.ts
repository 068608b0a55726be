import { norm } from '@/basics/names'
import type { Side } from '@/battle/sides'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import type { PhaseTrigger } from '../force'
import { choiceState } from '../rules/choices/offeredChoices'
import { type NewLedgerEntry, pushCp } from '../rules/ledger'
import {
  abilityAllowanceOf,
  abilityLimitOf,
  activationReason,
  activationRows,
  isUsedUp,
  triggerUseLimit,
  unitAbilityUses,
  unitRowSpent,
  usedActivation,
} from '../rules/rows/activations'
import { rowSeat } from '../rules/rows/reminders'
import { carries } from '../rules/rows/usableRules'
import { armyChoiceOperations } from './armyChoices'
import { actingSide, type Battle, type BattleChange, isLinked } from './battle'
import { choiceQueries } from './choices'
import { undoCp } from './commandPoints'
import { forcesOf } from './forces'
import { canMarkDestroyed } from './losses'

// Rules and abilities with a limited number of uses. Each use is recorded in the ledger and can be undone.

/** The side that a row belongs to. A phone without a link shows the rows of both sides. */
const sideOfRow = (battle: Battle, row: PhaseTrigger): Side =>
  isLinked(battle.session) ? 'me' : rowSeat(row, actingSide(battle.session))

function noteUse(
  { session }: Battle,
  name: string,
  use: Pick<NewLedgerEntry, 'side' | 'unit' | 'uid' | 'by'>,
): BattleChange {
  const { cpLog, round, activeTurn: turn, phase } = session
  const { by, ...whose } = use
  const reason = activationReason(name)
  return {
    cpLog: pushCp(cpLog, {
      ...whose,
      delta: 0,
      reason,
      kind: 'ability',
      round,
      turn,
      phase,
      ...(by && { by }),
    }),
  }
}

/** The army choice whose only option is the rule itself, such as a Waaagh!: using the rule picks that option. */
const callOf = (battle: Battle, { source, name }: PhaseTrigger, side: Side) =>
  source === 'army'
    ? choiceQueries
        .offeredChoices(battle)
        .find((offered) => offered.side === side && offered.choice.selfOption && offered.choice.rule === name)
    : undefined

/** Uses a rule of the army. */
function activateAbility(battle: Battle, row: PhaseTrigger, by?: string): BattleChange {
  const { session } = battle
  const limit = triggerUseLimit(row)
  const side = sideOfRow(battle, row)
  const call = callOf(battle, row, side)
  if (call) {
    const { choice, owner } = call
    return choiceState(session, call).open
      ? armyChoiceOperations.pickArmyChoice(battle, choice.rule, choice.selfOption!, side, false, owner, by)
      : undefined
  }
  if (!limit || usedActivation(session, row.name, limit, session.round, side, session.activeTurn))
    return undefined
  return noteUse(battle, row.name, { side, by })
}

interface NamedUnit {
  uid: string
  name: string
}

/** The uses of the unit's ability that count towards the limit now, and the limit. */
function usesNow(battle: Battle, side: Side, uid: string, name: string, text?: string) {
  const { cpLog: log, round, activeTurn: turn } = battle.session
  const limit = abilityLimitOf(name, text)
  const unit = forcesOf(battle)[side]?.units.find((entry) => entry.uid === uid)
  const uses = limit ? unitAbilityUses({ log, side, round, turn }, uid, name, limit) : []
  const allowance = abilityAllowanceOf(unit, { name, text })
  return { uses, of: allowance.times, usedUp: isUsedUp(uses, allowance, { round, turn }) }
}

/** Records a use of the unit's ability, or undoes the last one if no use is left. */
function toggleUnitAbilityUsed(
  battle: Battle,
  side: Side,
  { uid, name }: NamedUnit,
  ability: { name: string; text?: string },
  by?: string,
): BattleChange {
  if (!canMarkDestroyed(battle, side) || !abilityLimitOf(ability.name, ability.text)) return undefined
  const { uses, usedUp } = usesNow(battle, side, uid, ability.name, ability.text)
  const last = uses.at(-1)
  return last && usedUp
    ? undoCp(battle, last.id)
    : noteUse(battle, ability.name, { side, unit: name, uid, by })
}

/**
 * Uses the ability of a row if only one unit can. If several can, the player has to mark the use on the unit's
 * datasheet.
 */
function activateUnitAbility(battle: Battle, row: PhaseTrigger, by?: string): BattleChange {
  const { session } = battle
  const side = sideOfRow(battle, row)
  const { cpLog: log, round, activeTurn: turn, deadCpUnits } = session
  const able = (forcesOf(battle)[side]?.units ?? []).filter(
    (unit) =>
      row.unit !== undefined &&
      norm(unit.name) === norm(row.unit) &&
      carries(unit, row) &&
      !unitRowSpent({ log, side, round, turn }, unit.uid, row.name, row.text, abilityAllowanceOf(unit, row)),
  )
  const living = able.filter((unit) => !isMarkedDead(deadCpUnits?.[side], unit))
  const [unit, another] = living.length ? living : able
  return unit && !another ? toggleUnitAbilityUsed(battle, side, unit, row, by) : undefined
}

export const abilityOperations = { activateAbility, toggleUnitAbilityUsed, activateUnitAbility }

export const abilityQueries = {
  unitAbilityUsed:
    (battle: Battle) =>
    (side: Side, uid: string, name: string, text?: string): boolean =>
      usesNow(battle, side, uid, name, text).usedUp,
  /** Uses so far and the limit, such as "1/2"; empty if the unit can use the ability only once. */
  unitPiecesUsed:
    (battle: Battle) =>
    (side: Side, uid: string, name: string, text?: string): string => {
      const { uses, of } = usesNow(battle, side, uid, name, text)
      return of > 1 ? `${uses.length}/${of}` : ''
    },
  activationRows: ({ session }: Battle) => activationRows(session),
}
