/*
 * Writes the description that a player reads about a specialism, from the option itself and from
 * modifiers on the root that depend on it. Each part is worked out separately and stays empty if
 * there is nothing to say. The filled parts are joined in a fixed order: gifts, lost keywords,
 * equipment, units to lead, abilities.
 */
import type { CrucibleCondition, CrucibleModifier, CrucibleNode } from '@/w40k/data/crucible'
import { crucibleOptionDetail } from '@/w40k/lists/crucible/optionDetail'
import { listed } from './source/names'

/**
 * Describes everything that a specialism gives: characteristics, keywords, weapons, units to lead, and its ability.
 * Returns nothing if the app can describe it from the option itself.
 */
export function specialismText(
  option: CrucibleNode,
  root: CrucibleNode,
  texts: ReadonlyMap<string, string>,
): string | undefined {
  const severalModels = root.children.some(({ type }) => type === 'model')
  const { key, children, profiles } = option
  // Changes that the option makes to the character. Some catalogues store them with the character instead of the
  // option, and name the option as their condition.
  const ofRoot = [root, ...root.profiles]
    .flatMap(({ modifiers = [] }) => modifiers)
    .filter(({ when }) => asksFor(when, key))
    .filter(({ field, type, value }) => !option.modifiers.some(sameAs({ field, type, value })))
    .map((modifier): CrucibleModifier => ({ ...modifier, when: undefined }))
  const modifiers = [...option.modifiers, ...ofRoot]
  // Profiles with modifiers of their own are left out, since their text may not hold as it stands.
  const abilities = profiles
    .filter(({ modifiers: conditions }) => !conditions)
    .flatMap(({ text = '' }) => texts.get(text) ?? [])
  // Leave out a save that an ability's text already states.
  const saves = profiles.filter(
    ({ invuln }) => invuln && !abilities.some((text) => text.includes(`a ${invuln} invulnerable save`)),
  )
  const gifts = crucibleOptionDetail(
    new Map(),
    { ...option, modifiers, children: [], profiles: saves },
    severalModels,
  ).text
  // "Faction: Orks" is shown as "ORKS".
  const lost = modifiers
    .filter(({ field, type }) => field === 'category' && type === 'remove')
    .map(({ value }) =>
      String(value)
        .replace(/^Faction: /, '')
        .toUpperCase(),
    )
  // Only children with a minimum above 0 are sure to come with the option; the others are still a
  // choice.
  const carried = children
    .filter(({ constraints }) => constraints.some(({ type, value }) => type === 'min' && value > 0))
    .map(({ name }) => name)
  const leads = leadsWith(option, modifiers)
  // Gifts or lost keywords that come from the option's own modifiers are not enough for a text.
  if (!carried.length && !leads && !ofRoot.length && !profiles.some(({ text }) => text)) return undefined
  const it = severalModels ? 'This unit' : gifts ? 'It' : 'This model'
  return [
    gifts,
    lost.length && `${it} loses the ${listed(lost)} keyword${lost.length > 1 ? 's' : ''}.`,
    carried.length && `${it} also carries: ${listed(carried)}.`,
    leads && `${it} can${leads.more ? ' also' : ''} lead: ${listed(leads.units)}.`,
    ...abilities,
  ]
    .filter(Boolean)
    .join(' ')
}

const sameAs =
  ({ field, type, value }: CrucibleModifier) =>
  (other: CrucibleModifier): boolean =>
    other.field === field && other.type === type && other.value === value

/**
 * Accepts an "atLeast" condition on the option, directly or as one branch of an `any`. Conditions
 * joined by `all` are refused, as the option alone wouldn't fulfil them.
 */
function asksFor(when: CrucibleCondition | undefined, key: string): boolean {
  if (typeof when !== 'object') return false
  if ('any' in when && Array.isArray(when.any)) return when.any.some((part) => asksFor(part, key))
  return 'node' in when && when.node === key && 'op' in when && when.op === 'atLeast'
}

function leadsWith(
  { profiles }: CrucibleNode,
  modifiers: readonly CrucibleModifier[],
): { units: string[]; more: boolean } | undefined {
  // Turns "• Boyz\n• Nobz" into "Boyz" and "Nobz".
  const unitsIn = (text: string) => text.split('\n').map((line) => line.replace(/^• /, ''))
  const own = profiles.find(({ leaderRaw }) => leaderRaw)
  if (own) return { units: unitsIn(own.leaderRaw!), more: false }
  // Without a list of its own, the option may change the character's list. An appended text adds
  // units, which the sentence expresses with "also"; other types of change don't.
  const change = modifiers.find(({ field }) => field === 'char:Abilities:Description')
  return change && { units: unitsIn(String(change.value)), more: change.type === 'append' }
}
