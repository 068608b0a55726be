import type { HH3ConditionalRule, HH3Rule, HH3RuleWhen, HH3Unit } from '../data/records'
import { primeAdvantageChoices } from './advantages'
import { offerCtxFor, unitCtx, upgradeOpen } from './gates'
import { comparableName } from './names'
import { offeredGroups, optionHeadroom } from './offers'
import { ruleWhenHolds } from './rulesInEffect'
import type { UnitInSlot } from './unitInSlot'

/** Names, in lower case, of the options, upgrades and models that the unit could still take in its slot. */
function takeable({ data, force, detachment, fill, unit }: UnitInSlot): ReadonlySet<string> {
  const { config } = fill
  const context = offerCtxFor(data, force, detachment, fill)
  const options = offeredGroups(unit, config, context).flatMap((offer) =>
    offer.choosable.filter(({ name }) => optionHeadroom(unit, config, offer, name) > 0),
  )
  const here = unitCtx(context, unit.models)
  const upgrades = (unit.upgrades ?? []).filter((upgrade) => upgradeOpen(upgrade, here))
  return new Set([...options, ...upgrades, ...unit.models].map(({ name }) => comparableName(name)))
}

/** The conditional rules that would change the given ones: by adding a rule, or by removing one of them. */
export function unappliedConditionalRules(unit: HH3Unit, rules: readonly HH3Rule[]): HH3ConditionalRule[] {
  const names = new Set(rules.map((rule) => rule.name))
  return (unit.conditionalRules ?? []).filter(({ name, hides }) => names.has(name) === !!hides)
}

/**
 * The conditional rules that a unit could still gain or lose. The army's list, oaths and provenances are settled, so
 * rules that need different ones are left out, as are rules that need something the unit can't take.
 */
export function unearnedRules(seat: UnitInSlot, rules: readonly HH3Rule[]): HH3ConditionalRule[] {
  const others = unappliedConditionalRules(seat.unit, rules)
  if (!others.length) return others
  const open = takeable(seat)
  const advantages = new Set(primeAdvantageChoices(seat).map(({ advantage }) => advantage.name))
  const mayHold = (when: HH3RuleWhen): boolean => {
    if (when.any) return when.any.some(mayHold)
    if (when.all) return when.all.every(mayHold)
    if (when.option !== undefined) return open.has(comparableName(when.option))
    if (when.advantage !== undefined) return advantages.has(when.advantage)
    const isSettled = when.oath ?? when.provenance ?? when.primary
    return isSettled === undefined || ruleWhenHolds(seat, when)
  }
  return others.filter(({ when }) => mayHold(when))
}
