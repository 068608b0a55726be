import type { KTRule, KTRuleOption, KTRuleTag, KTTeam, KTTeamRules } from '../data/records'
import {
  COMMAND_REROLL,
  datacardRules,
  type KTChoices,
  PLOY_COST,
  rulePicksOf,
  unpickedOptions,
} from '../data/rules'
import { ktOperative } from '../data/teams'

/** The moments of a battle at which rules are brought up, with the rule tags that belong to each. */
export const KT_MOMENTS = {
  setup: ['select', 'setup'],
  initiative: ['tp-start', 'initiative'],
  ready: ['ready'],
  gambits: ['gambit'],
  'firefight-start': ['firefight-start'],
  activation: ['activation', 'shoot', 'fight', 'attack', 'action', 'activation-end'],
  enemy: ['enemy', 'defend'],
  counteract: ['counteract'],
  incapacitated: ['incapacitated'],
  'firefight-end': ['firefight-end'],
  'tp-end': ['tp-end'],
  'battle-end': ['battle-end'],
} satisfies Record<string, KTRuleTag[]>

export type KTMoment = keyof typeof KT_MOMENTS

export interface KTReminderContext {
  team: KTTeam
  rules?: KTTeamRules
  /** Our operatives in play, with their names in the battle. */
  standing: readonly { opId: string; name: string }[]
  equipment: readonly string[]
  universal: { firefight: readonly KTRule[]; equipment: readonly KTRule[] }
  /** Rules that have been used up, by the keys of their reminders. */
  spent: Readonly<Record<string, 'tp' | 'battle'>>
  /** Names of the ploys used in this turning point. */
  ploysUsed: readonly string[]
  choices: KTChoices
}

export type KTReminderSource =
  'faction' | 'strategy' | 'firefight' | 'universal' | 'equipment' | 'ability' | 'action'

export interface KTReminder {
  /** Identifies the rule among those that a battle has recorded as used. */
  key: string
  name: string
  line: string
  more?: string
  source: KTReminderSource
  limit?: 'tp' | 'battle'
  spent?: true
  ap?: number
  options?: KTRuleOption[]
  /** The options that the player has picked. */
  picked?: KTRuleOption[]
  /** Cost of a ploy in command points. */
  cost?: number
  /** How many command points the ploy can cost above its usual price. */
  dearer?: number
  /** The ploy can't be used in the first turning point. */
  later?: true
  /** A ploy that was used this turning point and still works. */
  inEffect?: true
  /** Names of our operatives in play that have the ability or action. */
  who?: string[]
}

export function reminderOf(
  source: KTReminderSource,
  { name, line, more, limit, ap, options, later, dearer }: KTRule,
  { spent }: Pick<KTReminderContext, 'spent'>,
  extra: Partial<KTReminder> = {},
): KTReminder {
  const key = `${source}:${name}`
  return {
    key,
    name,
    line,
    ...(more && { more }),
    source,
    ...(limit && { limit }),
    ...(ap !== undefined && { ap }),
    ...(options && { options }),
    ...(later && { later }),
    ...(dearer && { dearer }),
    // Only a rule with a limit can be used up. An earlier app version may have marked others.
    ...(limit && Object.hasOwn(spent, key) && { spent: true }),
    ...extra,
  }
}

function pickedOf({ name, options = [], picks }: KTRule, choices: KTChoices): Pick<KTReminder, 'picked'> {
  // Ignore picks for a rule that asks for none: an earlier version of the app may have asked.
  const names = picks === 0 ? [] : rulePicksOf(choices, name)
  const picked = options.filter((option) => names.includes(option.name))
  return picked.length ? { picked } : {}
}

/** The reminders for a moment. With `opId`, those from datacards are limited to that datacard. */
export function remindersAt(moment: KTMoment, context: KTReminderContext, opId?: string): KTReminder[] {
  const { team, rules, universal, ploysUsed } = context
  if (!rules) return []
  const tags: readonly KTRuleTag[] = KT_MOMENTS[moment]
  const hits = ({ when }: KTRule) => when.some((tag) => tags.includes(tag))
  const rows = (source: KTReminderSource, found: readonly KTRule[], extra?: Partial<KTReminder>) =>
    found.map((rule) => reminderOf(source, rule, context, { ...extra, ...pickedOf(rule, context.choices) }))
  const ploys = (source: KTReminderSource, found: readonly KTRule[]) =>
    found.map((ploy) =>
      // Whether a ploy is used up depends only on `ploysUsed`: ignore its entry in `spent`.
      reminderOf(source, ploy, context, {
        cost: PLOY_COST,
        spent: ploysUsed.includes(ploy.name) ? true : undefined,
      }),
    )

  const unpicked = unpickedOptions(rules, context.choices)
  const standing = context.standing.filter((each) => opId === undefined || each.opId === opId)
  /** One row per rule, naming all standing operatives that have it. */
  function onCards(source: 'ability' | 'action'): KTReminder[] {
    const groups = new Map<string, { rule: KTRule; who: Set<string> }>()
    for (const { opId: id, name: bearer } of standing) {
      for (const rule of datacardRules(rules, ktOperative(team, id), unpicked)[source]) {
        if (source === 'ability' && !hits(rule)) continue
        const group = groups.get(rule.name) ?? { rule, who: new Set() }
        groups.set(rule.name, group)
        group.who.add(bearer)
      }
    }
    return [...groups.values()].map(({ rule, who }) => reminderOf(source, rule, context, { who: [...who] }))
  }

  const activation = moment === 'activation'
  const isUsed = ({ name }: KTRule) => ploysUsed.includes(name)
  // While our operatives act, list all used strategy ploys, since any of them can help.
  const weAct = activation || moment === 'counteract'
  const strategy = rules.strategy.filter((ploy) => isUsed(ploy) && (weAct || hits(ploy)))
  const lasting = rules.firefight.filter((ploy) => isUsed(ploy) && ploy.lasts && moment === 'enemy')
  const carried = [...rules.equipment, ...universal.equipment].filter(({ name }) =>
    context.equipment.includes(name),
  )
  return [
    ...rows('faction', rules.rules.filter(hits)),
    ...(moment === 'gambits'
      ? ploys('strategy', rules.strategy)
      : rows('strategy', strategy, { inEffect: true })),
    ...rows('firefight', lasting, { inEffect: true }),
    ...(activation ? [] : ploys('firefight', rules.firefight.filter(hits))),
    ...(moment === 'enemy'
      ? rows(
          'universal',
          universal.firefight.filter(({ name }) => name === COMMAND_REROLL),
          { cost: PLOY_COST },
        )
      : []),
    ...rows('equipment', carried.filter(hits)),
    ...onCards('ability'),
    ...(activation ? onCards('action') : []),
  ]
}

export const stillOpen = (reminders: readonly KTReminder[]): KTReminder[] =>
  reminders.filter(({ spent }) => !spent)
