import '@/w40k/lists/formats/patrols'
import { groupBy } from '@/basics/grouping'
import { ruleTimes } from '@/w40k/battle/rules/rows/ruleTimes'
import type { Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'

// Lists the rules that mention a phase but aren't shown in any phase of a battle.

const MENTIONS_PHASE = /\b(?:phase|Battle-shock step|Reinforcements step)\b/

/**
 * Why a rule isn't shown in any phase: the first reason that matches. A rule without one may have a wording that the
 * app doesn't recognise yet.
 */
const REASONS: readonly [string, RegExp][] = [
  ['only ends an effect', /\buntil [^.]*\bphase\b/i],
  ['happens in a later phase', /\bnext \w+ phase\b/i],
  ['counts its uses', /\bonce per (?:\w+ )?phase\b|\bin (?:this|that|the same|a) phase\b/i],
  ['holds for a whole phase', /\b(?:for|in) (?:that|any) phase\b/i],
  ['looks at the end of a phase', /\bend of (?:a|the|that) phase\b/i],
]

interface Rule {
  owner: string
  name: string
  text: string
}

const rulesOf = ({ id, armyRules = [], detachments = [], units }: Faction): Rule[] => [
  ...armyRules.map(({ name, description: text }) => ({ owner: id, name, text })),
  ...detachments.flatMap(({ name: owner, rules = [], enhancements = [], upgrades = [] }) => [
    ...rules.map(({ name, description: text }) => ({ owner, name, text })),
    ...[...enhancements, ...upgrades].map(({ name, text = '' }) => ({ owner, name, text })),
  ]),
  ...units.flatMap(({ name: owner, abilities }) =>
    abilities.map(({ name, description: text }) => ({ owner, name, text })),
  ),
]

const unlisted = getEditionFactions('11e')
  .flatMap(rulesOf)
  .filter(({ text }) => MENTIONS_PHASE.test(text) && !ruleTimes(text).length)
const texts = [...new Map(unlisted.map((rule) => [rule.text, rule])).values()]
const reasonOf = ({ text }: Rule) => REASONS.find(([, form]) => form.test(text))?.[0] ?? 'NOT READ'

for (const [reason, rules] of groupBy(texts, reasonOf)) {
  console.log(`\n${reason}: ${rules.length}`)
  for (const { owner, name, text } of rules) console.log(`  ${owner}, ${name}: ${text.replace(/\s+/g, ' ')}`)
}
