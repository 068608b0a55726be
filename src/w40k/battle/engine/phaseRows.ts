/*
 * Collects the rows of rules that the players can use or must remember in the current phase. Each
 * query first finds the force it is about and returns an empty list if there is none. The gathered
 * rows of the acting and the reacting side then pass through left, which drops those that are
 * dismissed, used up or not picked. The opponent's stratagems on a linked phone skip that step, as
 * they are only for reference.
 */
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import type { PhaseId } from '@/w40k/data/phases'
import type { BattleForce, CardAbility, PhaseTrigger } from '../force'
import type { BattleSession } from '../records'
import { battleShockDue, battleShockTrigger } from '../rules/battleShock'
import { activePicks, choiceOfPickedOption, hasUsedOncePerBattle } from '../rules/choices/armyChoicePicks'
import { isKotcGame } from '../rules/formats/gameTypes'
import { kotcTriggers } from '../rules/formats/kotcBattle'
import { patrolTriggers } from '../rules/formats/patrolBattle'
import { twistTriggers } from '../rules/formats/twistBattle'
import { everyUnitDead } from '../rules/marks'
import { triggerUseLimit, usedActivation } from '../rules/rows/activations'
import { fightsFirstRows } from '../rules/rows/fightsFirst'
import {
  activePhaseTriggers,
  activeStratagems,
  reactiveAbilities,
  reactiveStratagems,
  type UsableRuleFilter,
} from '../rules/rows/gathering'
import { reactingRowId, reinforcementsTrigger } from '../rules/rows/reminders'
import { actingSide, type Battle, isLinked } from './battle'
import { forcesOf } from './forces'
import { unitInstancesOf } from './losses'
import { reuseEqualRows } from './memo'
import { turnQueries } from './turns'

// The rules that both players can use, or must remember, in the phase.

const marksOf = ({ deadCpUnits }: BattleSession, side: Side) => deadCpUnits?.[side] ?? []

const optionsFor = (battle: Battle, side: Side): UsableRuleFilter => {
  const { session } = battle
  return {
    midRound: turnQueries.midRound(battle),
    destroyed: marksOf(session, side),
    pointsLimit: session.pointsLimit,
    spent: { log: session.cpLog, side, round: session.round, turn: session.activeTurn },
  }
}

/**
 * The side that this phone shows as reacting to the other side's turn. On a linked phone, always the phone's player.
 */
export const reactingSide = ({ session }: Battle): Side =>
  isLinked(session) ? 'me' : flip(session.activeTurn)

/**
 * Undefined while the turn belongs to a side that this phone doesn't show as acting. triggers and
 * quickStratagems are then empty.
 */
const actingForce = (battle: Battle): BattleForce | undefined =>
  battle.session.activeTurn === actingSide(battle.session)
    ? forcesOf(battle)[actingSide(battle.session)]
    : undefined

/**
 * The comparison matters only on a linked phone, where the reacting side stays 'me' even in the
 * player's own turn. On an unlinked phone the two sides always differ.
 */
const reactingForce = (battle: Battle): BattleForce | undefined =>
  battle.session.activeTurn === reactingSide(battle) ? undefined : forcesOf(battle)[reactingSide(battle)]

/** Whether a side has no units left in a King of the Colosseum game. */
const isTabled = (battle: Battle): boolean =>
  isKotcGame(battle.session) &&
  (['me', 'opponent'] as const).some((side) =>
    everyUnitDead(marksOf(battle.session, side), unitInstancesOf(battle, side)),
  )

function coreRows(battle: Battle, { units, edition }: BattleForce, side: Side): PhaseTrigger[] {
  const { session } = battle
  const { phase, round, modelsLost } = session
  if (phase === 'movement') return [reinforcementsTrigger(round, edition)]
  if (phase !== 'command') return []
  const due = battleShockDue(units, modelsLost?.[side], marksOf(session, side), edition)
  return [battleShockTrigger(due, edition)]
}

/** Whether the ability is one of several on its datasheet to pick from, and the player has picked another. */
function passedOver(session: BattleSession, side: Side, { unit, section, name }: CardAbility): boolean {
  // An ability without a section is not one of several to pick from, so no pick can rule it out.
  if (!section) return false
  // Picks are stored per owner: undefined stands for the side's own, and 'partner' adds those of
  // the second army.
  const picks = [undefined, 'partner'].flatMap((owner) => activePicks(session, side, owner))
  const ofCard = picks.filter((pick) => {
    const card = choiceOfPickedOption(pick, session)?.card
    // Both have to match, so a pick on one datasheet, or in another section of the same one,
    // leaves this ability alone.
    return card?.unit === unit && card?.section === section
  })
  // Until something is picked, all options stay visible. With A, B and C on a card and only B
  // picked, A and C are passed over; with A and B picked, only C is.
  return ofCard.length > 0 && !ofCard.some(({ option }) => option === name)
}

const fightRows = (phase: PhaseId, force: BattleForce, session: BattleSession, side: Side) =>
  phase === 'fight'
    ? fightsFirstRows(force, marksOf(session, side), (ability) => passedOver(session, side, ability))
    : []

/** Leaves out rows that the player has dismissed, and rules that the side has used up or not picked. */
function left(battle: Battle, rows: readonly PhaseTrigger[], side: Side): PhaseTrigger[] {
  const { session } = battle
  const dismissed = turnQueries.dismissedHere(battle)
  return rows.filter((row) => {
    if (passedOver(session, side, row)) return false
    const limit = triggerUseLimit(row)
    // A row without a use limit can't be used up here, as `limit` is then falsy.
    const used = limit && usedActivation(session, row.name, limit, session.round, side, session.activeTurn)
    // Only army rules are checked by name for a use once per battle. A row of another source with
    // the same name is not affected.
    const called = row.source === 'army' && hasUsedOncePerBattle(session, side, row.name)
    return !used && !called && !dismissed(row.id)
  })
}

function triggers(battle: Battle): PhaseTrigger[] {
  const { session } = battle
  const { phase, twist } = session
  const force = actingForce(battle)
  const side = actingSide(battle.session)
  // Without an acting force, even the rows of the game type, such as those for twists, are left
  // out.
  if (!force) return []
  const rows = [
    ...coreRows(battle, force, side),
    ...fightRows(phase, force, session, side),
    ...twistTriggers(twist, phase),
    ...kotcTriggers(session, phase, { tabled: isTabled(battle) }),
    ...patrolTriggers(session, phase),
    ...activePhaseTriggers(force, phase, optionsFor(battle, side)),
  ]
  return left(battle, rows, side)
}

function quickStratagems(battle: Battle): PhaseTrigger[] {
  const force = actingForce(battle)
  const side = actingSide(battle.session)
  return force
    ? left(battle, activeStratagems(force, battle.session.phase, optionsFor(battle, side)), side)
    : []
}

function reactiveTriggers(battle: Battle): PhaseTrigger[] {
  const { session } = battle
  const { phase } = session
  const force = reactingForce(battle)
  const side = reactingSide(battle)
  if (!force) return []
  const options = optionsFor(battle, side)
  const rows = [
    ...fightRows(phase, force, session, side),
    ...reactiveStratagems(force, phase, options),
    ...reactiveAbilities(force, phase, options),
  ]
  // Give the rows ids of their own on an unlinked phone: it shows both sides, which may have the same rows.
  const own = isLinked(session) ? rows : rows.map((row) => ({ ...row, id: reactingRowId(side, row.id) }))
  // The prefix has to be added before this call, because dismissed rows are recognized by the id
  // that the player saw.
  return left(battle, own, side)
}

/** The opponent's stratagems, shown for reference on a linked phone. */
function opponentStratagems(battle: Battle): PhaseTrigger[] {
  const { session } = battle
  const force = isLinked(session) ? forcesOf(battle).opponent : undefined
  if (!force) return []
  // In the opponent's turn these are the stratagems for the acting side, in the player's own turn
  // those for reacting.
  const gather = session.activeTurn === 'opponent' ? activeStratagems : reactiveStratagems
  // Only the destroyed units are passed on. Neither the log of uses nor the points limit is, so
  // those can't narrow this list.
  const rows = gather(force, session.phase, { destroyed: marksOf(session, 'opponent') })
  return rows.map((row) => ({ ...row, id: `theirs:${row.id}` }))
}

/**
 * Rows are matched by their id, so ids have to be unique within the result of one query.
 */
const kept = (rows: (battle: Battle) => PhaseTrigger[]) => reuseEqualRows(rows, ({ id }) => id)

export const phaseRowQueries = {
  triggers: kept(triggers),
  quickStratagems: kept(quickStratagems),
  reactiveTriggers: kept(reactiveTriggers),
  opponentStratagems: kept(opponentStratagems),
}
