import type { HH3ConditionalRule, HH3Model, HH3Rule } from '@/hh3/data/records'
import type { Node } from '../source/catalogue.ts'
import { modifiersOf } from './conditionContext.ts'
import type { OptionContext } from './gates.ts'
import { ASTARTES_LISTS, LEGIONS_SHARED_LIST } from './lists.ts'
import { isWeapon } from './profiles.ts'

const cardTextOf = ({ description = '', characteristics = [] }: Node): string =>
  [description, ...characteristics.map(({ $text }) => $text)].join(' ').replace(/\s+/g, ' ')

/** Whether a card lists a rule only because its weapons or other rules mention it. */
export const isExplanatoryRule = ({ rules = [], profiles = [] }: Node, name: string): boolean =>
  profiles.some((profile) => isWeapon(profile) && cardTextOf(profile).includes(name)) ||
  mentionsRuleWithValue([...rules, ...profiles], name)

/**
 * Whether a card's text mentions a rule with its value, such as "Feel No Pain (5+)". The text then says when the rule
 * applies, for example only in a challenge.
 */
export function mentionsRuleWithValue(cards: readonly Node[], name: string): boolean {
  const [, stem, value] = /^(.+) \((.+)\)$/.exec(name) ?? []
  const isTold = (text: string) => text.includes(name) || text.includes(`${value} ${stem}`)
  return stem !== undefined && cards.some((each) => isTold(cardTextOf(each)))
}

/** Categories to list among a unit's rules and traits. */
const RANK = /^Officer of the Line \(\d\)$/
const MARK = /^(?:Master of the Legion|Psyker|Anathemata|Shield|Smokescreen)$/
const MACHINE_MARK = /^(?:Cybernetica|Macrotek)$/
const IRREGULARS = 'Irregulars'
/** Traits that are missing everywhere in the sources, by the unit's name. */
const FORGOTTEN = new Map([['Militia Malcador Heavy Tank', ['Imperialis Militia', '[Allegiance]']]])

/** Armies whose own trait applies to all of their models except vehicles. */
const OF_ALL = new Map([['anathema-psykana', 'Anathema']])

const DEEP_STRIKE = { name: 'Deep Strike' }

/**
 * Rules that wargear and disciplines give to all who have them. The sources only state these in sentences, or on one of
 * several cards.
 */
const GRANTED_RULES = new Map<string, HH3Rule>([
  ['Corvid Pattern Jump Pack', DEEP_STRIKE],
  ['Ætheric Juncture Splicer', DEEP_STRIKE],
  ['Anathemata', { name: 'Anathemata Discipline' }],
  ['Stormcalling', { name: 'Move Through Cover' }],
  ['Runecasting', { name: 'Caster of Runes', kind: 'trait' }],
])

export const rulesGrantedBy = (name: string): HH3Rule[] => [GRANTED_RULES.get(name) ?? []].flat()

/** Rules and traits that the sources leave out for some units. */
export function missingRules(
  { home, tree }: OptionContext,
  node: Node,
  models: readonly HH3Model[],
): HH3Rule[] {
  const categories = (node.categoryLinks ?? []).map(({ name = '' }) => name)
  const isOfLegion = ASTARTES_LISTS.includes(home) || home === LEGIONS_SHARED_LIST
  const isMachine = models.some(({ statline }) => statline?.Type?.startsWith('Artificia'))
  const traits = [
    ...categories.filter((name) => MARK.test(name)),
    ...(home === 'mechanicum' ? categories.filter((name) => MACHINE_MARK.test(name)) : []),
    ...(isOfLegion && !isMachine ? ['[Legiones Astartes]', '[Allegiance]'] : []),
    ...(FORGOTTEN.get(node.name ?? '') ?? []),
  ]
  // One Delegatus lacks the rule "Consul-Delegatus" in the sources. Recognise him by the text "Only one Delegatus …".
  const isDelegate = modifiersOf(node).some(({ modifier }) =>
    /^Only one Delegatus/.test(String(modifier.value)),
  )
  // The Militia's heavy weapons only have "Irregulars" as a category, not as a rule.
  const isIrregular = modifiersOf(node).some(
    ({ modifier }) =>
      modifier.field === 'category' && tree.target(String(modifier.value))?.name === IRREGULARS,
  )
  const ofAll = models.some(({ statline }) => statline) && OF_ALL.get(home)
  return [
    ...categories.filter((name) => RANK.test(name)).map((name) => ({ name })),
    ...(ofAll ? [{ name: ofAll }] : []),
    ...(isIrregular ? [{ name: IRREGULARS }] : []),
    ...(isDelegate ? [{ name: 'Consul-Delegatus' }] : []),
    ...traits.map((name) => ({ name, kind: 'trait' })),
    ...models.flatMap(({ fixedWeapons = [] }) => fixedWeapons.flatMap(({ name }) => rulesGrantedBy(name))),
  ]
}

/** Rules that a unit only has in a certain detachment. The sources only state them on the trait that unlocks it. */
const IN_DETACHMENT = new Map<string, HH3ConditionalRule>([
  ['Arcuitor Magisterium', { name: 'Crux Magisterium', when: { detachment: 'Crux of Judgement' } }],
])

export const rulesInDetachment = ({ name = '' }: Node): HH3ConditionalRule[] =>
  [IN_DETACHMENT.get(name.trim()) ?? []].flat()

const HOUSEHOLD = { name: '[Questoris Familia]', kind: 'trait' }
const OF_OTHERS = /^(?:Cybernetica|Imperialis Militia|Solar Auxilia)$/

/** Units taken in by a household of knights have its trait instead of their own army's. */
export function withHouseholdTrait({ home }: OptionContext, rules: readonly HH3Rule[]): readonly HH3Rule[] {
  if (home !== 'questoris-familia') return rules
  const kept = rules.filter(({ name }) => !OF_OTHERS.test(name))
  return kept.some(({ name }) => name === HOUSEHOLD.name) ? kept : [...kept, HOUSEHOLD]
}
