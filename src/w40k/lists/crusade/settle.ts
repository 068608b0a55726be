import { COUNT_FIELD_OF_RESULT, type GameResult } from '@/basics/gameResult'
import type { Roster, RosterUnit } from '../records'
import { removeUnitTx } from '../transactions'
import { addXp, outOfActionFailed, RP_CAP, SCAR_CAP, xpForKills } from './cards'
import {
  type BattleSettlement,
  type CrusadeCard,
  type CrusadeForce,
  type CrusadeList,
  type CrusadeLogEntry,
  cardOf,
  isCrusadeForce,
  logEntry,
  type NewEntryTimeAndIds,
  type UnitSettlement,
  unitLogFields,
  withCards,
} from './records'

// The effects of a battle on the Crusade force that fought it.

const RP_PER_BATTLE = 1
const XP_BATTLE = 1
const XP_MARKED = 3

export interface CrusadeUnitFacts {
  character: boolean
  titanic: boolean
  /** Whether the unit never gains XP, honours or scars. */
  exempt: boolean
}

const count = (value: number): number => Math.max(0, Math.floor(value))

function withExperience(card: CrusadeCard, result: UnitSettlement, character: boolean): CrusadeCard {
  const destroyed = card.destroyed + count(result.kills)
  const xp =
    XP_BATTLE +
    xpForKills(card.destroyed, destroyed) +
    (result.marked ? XP_MARKED : 0) +
    count(result.bonusXp)
  return addXp({ ...card, destroyed }, xp, character)
}

/** The unit's card after a failed Out of Action test; undefined if the unit leaves the force. */
function afterOutOfAction(
  card: CrusadeCard,
  { choice, honourId, scar }: NonNullable<UnitSettlement['outOfAction']>,
  { now, newId }: NewEntryTimeAndIds,
): CrusadeCard | undefined {
  if (choice !== 'blow' && card.scars.length < SCAR_CAP)
    return scar ? { ...card, scars: [...card.scars, { id: newId(), at: now, name: scar.name }] } : card
  const lost = card.honours.find(({ id }) => id === honourId) ?? card.honours.at(-1)
  return lost && { ...card, honours: card.honours.filter((honour) => honour !== lost) }
}

/** The unit's card after the battle; undefined if the unit leaves the force for good. */
function settleUnit(
  before: CrusadeCard,
  result: UnitSettlement,
  { character, exempt }: Pick<CrusadeUnitFacts, 'character' | 'exempt'>,
  clock: NewEntryTimeAndIds,
): CrusadeCard | undefined {
  const { destroyed, outOfAction } = result
  const fought = {
    ...before,
    battles: before.battles + 1,
    survived: before.survived + (destroyed ? 0 : 1),
  }
  if (exempt) return fought
  const card = withExperience(fought, result, character)
  const failed = destroyed && outOfAction && outOfActionFailed(outOfAction.roll, before)
  return failed ? afterOutOfAction(card, outOfAction, clock) : card
}

function settleForce(force: CrusadeForce, { result, bonusRp }: BattleSettlement): CrusadeForce {
  const tally = COUNT_FIELD_OF_RESULT[result]
  return {
    ...force,
    battles: force.battles + 1,
    [tally]: force[tally] + 1,
    rp: Math.min(RP_CAP, force.rp + RP_PER_BATTLE + count(bonusRp)),
  }
}

const settlementOf = ({ log }: Pick<CrusadeForce, 'log'>, battleId: string): CrusadeLogEntry | undefined =>
  log.find((entry) => entry.kind === 'battle' && entry.battleId === battleId)

/** Whether the results of this battle have been added to the force. */
export const hasSettledBattle = (force: Pick<CrusadeForce, 'log'>, battleId: string): boolean =>
  settlementOf(force, battleId) !== undefined

/** The mustered army without units that its Crusade force has lost for good. */
export const withoutLostUnits = ({ units, crusade }: CrusadeList, army: Roster): Roster =>
  army.units
    .filter(
      ({ uid }) =>
        crusade.log.some((entry) => entry.kind === 'removed' && entry.uid === uid) &&
        !units.some((unit) => unit.uid === uid),
    )
    .reduce((list, { uid }) => removeUnitTx(list, uid), army)

/** Corrects the tally for battles whose result was changed in the battle log after they were settled. */
export function correctResultsTx(
  roster: Roster,
  resultOf: (battleId: string) => GameResult | undefined,
): Roster {
  if (!isCrusadeForce(roster)) return roster
  const force = { ...roster.crusade }
  const log = force.log.map((entry) => {
    const { battleId, result: before } = entry
    const result = before && battleId !== undefined ? resultOf(battleId) : undefined
    if (!before || !result || result === before) return entry
    force[COUNT_FIELD_OF_RESULT[before]] = count(force[COUNT_FIELD_OF_RESULT[before]] - 1)
    force[COUNT_FIELD_OF_RESULT[result]] += 1
    return { ...entry, result }
  })
  const isSame = log.every((entry, at) => entry === force.log[at])
  return isSame ? roster : { ...roster, crusade: { ...force, log } }
}

/** Applies a battle to its force, but only once. Skips units that have left the force since. */
export function settleBattleTx(
  roster: Roster,
  settlement: BattleSettlement,
  factsOf: (unit: RosterUnit) => Pick<CrusadeUnitFacts, 'character' | 'exempt'>,
  clock: NewEntryTimeAndIds,
): Roster {
  const { battleId, result } = settlement
  if (!isCrusadeForce(roster) || hasSettledBattle(roster.crusade, battleId)) return roster
  const log = [...roster.crusade.log]
  let list = withCards(roster, clock.now)
  for (const outcome of settlement.units) {
    const unit = list.units.find(({ uid }) => uid === outcome.uid)
    if (!unit) continue
    const before = cardOf(unit)
    const card = settleUnit(before, outcome, factsOf(unit), clock)
    if (!card) {
      list = removeUnitTx(list, unit.uid)
      log.push(logEntry(clock, 'removed', { ...unitLogFields(unit), battleId }))
      continue
    }
    const settled = { ...unit, crusade: card }
    list = { ...list, units: list.units.map((other) => (other === unit ? settled : other)) }
    const scar = card.scars.length > before.scars.length ? card.scars.at(-1) : undefined
    if (scar) log.push(logEntry(clock, 'scar', { ...unitLogFields(unit), name: scar.name, battleId }))
  }
  const force = settleForce(roster.crusade, settlement)
  const rp = force.rp - roster.crusade.rp
  log.push(logEntry(clock, 'battle', { battleId, result, rp }))
  return { ...list, crusade: { ...force, log } }
}
