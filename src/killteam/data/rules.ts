import { trk } from '@/i18n/tr'
import type { KTOperative, KTRule, KTTeam, KTTeamRules } from './records'
import { ktOperative } from './teams'

interface KillTeamRules {
  universal: { firefight: KTRule[]; equipment: KTRule[] }
  teams: ReadonlyMap<string, KTTeamRules>
}

let read: KillTeamRules | undefined

/** The rules of every team in our own words, loaded on first use. */
export function ktRulesData(): KillTeamRules {
  if (!read) {
    const [universal, ...teams]: string[] = require('./rules.json')
    read = { universal: JSON.parse(universal!), teams: new Map(teams.map((team) => JSON.parse(team))) }
  }
  return read
}

export const ktTeamRules = (id: string | undefined): KTTeamRules | undefined =>
  id ? ktRulesData().teams.get(id) : undefined

export const ktUniversalPloys = (): readonly KTRule[] => ktRulesData().universal.firefight

export const ktUniversalEquipmentRules = (): readonly KTRule[] => ktRulesData().universal.equipment

/** Looks up a rule by its name. Ignores names that every object inherits. */
export const ruleNamed = (rules: Record<string, KTRule> | undefined, name: string): KTRule | undefined =>
  rules && Object.hasOwn(rules, name) ? rules[name] : undefined

/**
 * Looks up the abilities and actions that a datacard names. An action gets the AP cost printed on this datacard, which
 * can be lower than its usual one.
 */
export const datacardRules = (
  rules: KTTeamRules | undefined,
  { abilities = [], actions = [] }: Pick<KTOperative, 'abilities' | 'actions'> = {},
  hidden: ReadonlySet<string> = new Set(),
): Record<'ability' | 'action', KTRule[]> => ({
  ability: abilities.flatMap((name) => (hidden.has(name) ? [] : (ruleNamed(rules?.abilities, name) ?? []))),
  action: actions.flatMap(({ name, ap }) => {
    const rule = hidden.has(name) ? undefined : ruleNamed(rules?.actions, name)
    if (!rule) return []
    return ap === undefined || ap === rule.ap ? rule : { ...rule, ap }
  }),
})

/**
 * Abilities and actions of these operatives that affect the whole team; for fallen operatives, only those that last.
 */
export const abilitiesForTeam = (team: KTTeam, ops: readonly { opId: string; out?: boolean }[]): KTRule[] =>
  ops.flatMap(({ opId, out }) => {
    const { ability, action } = datacardRules(ktTeamRules(team.id), ktOperative(team, opId))
    return [...ability, ...action].filter(({ forTeam, lasts }) => forTeam && (lasts || !out))
  })

/** The rules of a team that are about this operative's category. */
export const categoryRulesOf = ({ rules }: KTTeamRules, { cats }: Pick<KTOperative, 'cats'>): KTRule[] =>
  rules.filter(({ killOpCat }) => killOpCat !== undefined && cats.includes(killOpCat))

/** What a roster or a battle has picked: option names by the name of their rule. */
export type KTChoices = Readonly<Record<string, readonly string[]>>

export const rulePicksOf = (choices: KTChoices | undefined, rule: string): readonly string[] =>
  choices && Object.hasOwn(choices, rule) ? (choices[rule] ?? []) : []

/** The rules whose options are picked before a battle. */
export const selectionRules = (rules: KTTeamRules | undefined): KTRule[] =>
  (rules?.rules ?? []).filter((rule) => rule.options?.length && rule.when.includes('select'))

const optionNames = (rules: KTRule[]): string[] =>
  rules.flatMap(({ options = [] }) => options.map(({ name }) => name))

export const pickRuleOptions = (rules: KTTeamRules | undefined): ReadonlySet<string> =>
  new Set(optionNames(selectionRules(rules)))

/** Options ruled out by the player's picks. A rule without any pick rules out nothing. */
export function unpickedOptions(
  rules: KTTeamRules | undefined,
  choices: KTChoices | undefined,
): ReadonlySet<string> {
  const settled = selectionRules(rules).filter((rule) => rulePicksOf(choices, rule.name).length)
  const left = settled.flatMap((rule) => {
    const picked = rulePicksOf(choices, rule.name)
    return optionNames([rule]).filter((name) => !picked.includes(name))
  })
  return new Set(left)
}

const namesOr = (rules: readonly KTRule[] | undefined, fallback: readonly string[]): string[] =>
  rules?.length ? rules.map(({ name }) => name) : [...fallback]

export const teamRuleNames = (team: KTTeam): string[] => namesOr(ktTeamRules(team.id)?.rules, team.rules)

export const teamEquipmentNames = (team: KTTeam): string[] =>
  namesOr(ktTeamRules(team.id)?.equipment, team.equipment)

export const COMMAND_REROLL = 'Command Re-roll'

/** The rule that lets a second operative activate before the opponent does. */
export const GROUP_ACTIVATION = 'Group Activation'

export const PLOY_COST = 1

export const KT_ARCHETYPES: readonly { id: string; name: string }[] = [
  { id: 'security', name: trk('Security') },
  { id: 'seek-destroy', name: trk('Seek & Destroy') },
  { id: 'infiltration', name: trk('Infiltration') },
  { id: 'recon', name: trk('Recon') },
  { id: 'any', name: trk('Any archetype') },
]

/** The archetypes that the team may choose from; "any" stands for all of them. */
export function archetypesOf(rules: KTTeamRules | undefined): string[] {
  const own = rules?.archetypes ?? []
  return own.includes(ANY) ? KT_ARCHETYPES.map(({ id }) => id).filter((id) => id !== ANY) : own
}

const ANY = 'any'

export const archetypeName = (id: string): string => KT_ARCHETYPES.find((row) => row.id === id)?.name ?? id

export const KT_CRIT_OPS: readonly string[] = [
  trk('Secure'),
  trk('Loot'),
  trk('Transmission'),
  trk('Orb'),
  trk('Stake Claim'),
  trk('Energy Cells'),
  trk('Download'),
  trk('Data'),
  trk('Reboot'),
]

export const KT_KILLZONES: readonly string[] = [
  trk('Volkus'),
  trk('Gallowdark'),
  trk('Bheta-Decima'),
  trk('Tomb World'),
  trk('Octarius'),
  trk('Open killzone'),
]
