/*
 * Works out the prices a player can choose between for a ploy: zero if a rule in play may waive
 * the cost, then the usual price, then the dearer ones. `pricesOf` only needs to know whether
 * `rulesMakingPloyFree` finds anything.
 */
import type { KTRule } from '../data/records'
import { datacardRules, ktTeamRules, PLOY_COST, unpickedOptions } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import type { KTBattle } from '../lists/records'
import type { KTReminder } from './reminders'
import { choicesInEffect, ploysUsed } from './ruleState'

export type KTPloy = Pick<KTReminder, 'source' | 'name' | 'dearer'>

/** Rules in play that can make a ploy free. Whether they do now is for the player to judge. */
export function rulesMakingPloyFree(battle: KTBattle, { source, name }: KTPloy): KTRule[] {
  const team = ktTeam(battle.teamId)
  const rules = ktTeamRules(battle.teamId)
  if (!team || !rules) return []
  const unpicked = unpickedOptions(rules, choicesInEffect(battle))
  const used = ploysUsed(battle)
  const inPlay = [
    ...rules.rules,
    ...rules.strategy.filter((ploy) => used.includes(ploy.name)),
    ...rules.equipment.filter((piece) => battle.equipment.includes(piece.name)),
    ...battle.ops.flatMap(({ opId, out }) =>
      datacardRules(rules, ktOperative(team, opId), unpicked).ability.filter(({ lasts }) => lasts || !out),
    ),
  ]
  // An entry in `free` matches one ploy by name or a whole source. `below` is exclusive and counts
  // fallen operatives too: with 10, nine entries in `ops` pass and ten don't.
  const frees = ({ free, below = Infinity }: KTRule) =>
    free?.some((each) => each === name || each === source) && battle.ops.length < below
  // A rule object reached through several operatives is listed once.
  return [...new Set(inPlay.filter(frees))]
}

/** What a ploy can cost now, cheapest first. */
export function pricesOf(battle: KTBattle, ploy: KTPloy): number[] {
  const more = Array.from({ length: ploy.dearer ?? 0 }, (_, at) => PLOY_COST + at + 1)
  return [...(rulesMakingPloyFree(battle, ploy).length ? [0] : []), PLOY_COST, ...more]
}
