import { trk } from '@/i18n/tr'
import type { NecroProfile } from '../data/profile'
import { isCustomSkill, skillById, skillName } from '../data/skills'
import { BATTLE_CONDITIONS, BATTLE_STATUSES, type FighterBattleStatus } from '../data/statuses'
import { fighterName } from '../lists/gang'
import type { NecroBattle, NecroCrewEntry } from '../lists/records'
import { type FightersById, isInjured, isOffTable } from './crew'

// Works out the reminders for a moment of the battle: the crew's skills and states, a few core rules, and tactics.

export type NecroBattleMoment =
  | 'setup'
  | 'priority'
  | 'activation'
  | 'shoot'
  | 'fight'
  | 'defend'
  | 'activation-end'
  | 'casualty'
  | 'enemy'
  | 'end'
  | 'after'

export interface NecroReminder {
  /** Unique among the reminders of one moment. */
  key: string
  name: string
  line: string
  kind: 'rule' | 'skill' | 'status' | 'condition' | 'tactic'
  /** Names of the fighters that the reminder concerns. */
  who?: string[]
  /** The reminder is listed, but doesn't open the sheet by itself. */
  quiet?: true
  /** The player has written the text. */
  custom?: true
}

/** When each skill comes into play. */
export const SKILL_WHEN: ReadonlyMap<string, readonly NecroBattleMoment[]> = new Map<
  string,
  NecroBattleMoment[]
>([
  ['spring-up', ['activation']],
  ['dodge', ['defend']],
  ['sprint', ['activation']],
  ['catfall', ['activation', 'defend']],
  ['mighty-leap', ['activation']],
  ['clamber', ['activation']],
  ['nerves-of-steel', ['defend']],
  ['bulging-biceps', ['shoot', 'fight']],
  ['fearsome', ['defend']],
  ['bull-charge', ['fight']],
  ['unstoppable', ['activation']],
  ['iron-jaw', ['defend']],
  ['two-weapon-fighter', ['fight']],
  ['rain-of-blows', ['fight']],
  ['combat-master', ['fight']],
  ['heavy-blows', ['fight']],
  ['headbutt', ['fight']],
  ['berserker', ['activation', 'fight']],
  ['overwatch', ['activation', 'enemy']],
  ['infiltrate', ['setup']],
  ['lie-low', ['defend']],
  ['counter-attack', ['enemy', 'defend']],
  ['cut-throat', ['fight']],
  ['backstab', ['fight']],
  ['medicate', ['activation']],
  ['iron-will', ['end']],
  ['munitioneer', ['activation']],
  ['mentor', ['after']],
  ['connected', ['after']],
  ['fast-reload', ['activation']],
  ['fast-shot', ['shoot']],
  ['hip-shooting', ['shoot']],
  ['precision-shot', ['shoot']],
  ['marksman', ['shoot']],
  ['sharpshooter', ['shoot']],
  ['gunfighter', ['shoot']],
  ['inspiring', ['activation']],
  ['juggernaut', ['defend']],
  ['hit-and-run', ['fight']],
])

interface RuleReminder {
  when: NecroBattleMoment
  name: string
  line: string
  /** Only for a fighter that began its activation with this status. */
  began?: FighterBattleStatus
  quiet?: true
}

/** Core rules that are easily forgotten. */
const RULES: readonly RuleReminder[] = [
  {
    when: 'priority',
    name: trk('Priority'),
    line: trk('Roll off: the winner has priority and activates first this round. Every fighter is readied.'),
    quiet: true,
  },
  {
    when: 'activation-end',
    name: trk('Recovery Test'),
    line: trk(
      'A fighter that began its activation Seriously Injured rolls an Injury dice now, one more with an ally within 1", and you choose which counts; with an enemy within 1" it goes Out of Action.',
    ),
    began: 'seriously-injured',
  },
  {
    when: 'activation-end',
    name: trk('Suppressed'),
    line: trk('A fighter that began its activation Suppressed shakes it off as the activation ends.'),
    began: 'suppressed',
  },
  {
    when: 'end',
    name: trk('Bottle Check'),
    line: trk(
      'Only for a gang that had a fighter taken Out of Action this round: a Leadership test on its best Leadership; failed, one fighter flees (two on a double six).',
    ),
    quiet: true,
  },
  {
    when: 'casualty',
    name: trk('Nerve'),
    line: trk('Its allies within 3" test Cool: whoever fails is Suppressed.'),
  },
]

const TACTIC_MOMENTS: readonly NecroBattleMoment[] = ['setup', 'priority']

const OWN_SKILL_LINE = trk('Your own skill: play it as your book says.')
const TACTIC_LINE = trk('A gang tactic in hand: play it when its card says.')

/**
 * Reminders of the core rules for this moment. With a fighter's id in `only`, leaves out those that don't apply to it.
 */
function ruleRows(moment: NecroBattleMoment, battle: NecroBattle, only: string | undefined): NecroReminder[] {
  const active = battle.crew.find(({ fighterId }) => fighterId === only && fighterId === battle.activeId)
  const began = active && !isOffTable(active) ? battle.activeStart?.status : undefined
  return RULES.filter(
    (rule) => rule.when === moment && (!rule.began || only === undefined || rule.began === began),
  ).map(({ name, line, quiet }) => ({
    key: `rule:${name}`,
    kind: 'rule',
    name,
    line,
    ...(quiet && { quiet }),
  }))
}

/** Reminder of a status or condition of one fighter. */
const stateRow = (
  kind: 'status' | 'condition',
  { id, name, text }: { id: string; name: string; text: string },
  who: string,
): NecroReminder => ({ key: `${kind}:${id}`, kind, name, line: text, who: [who] })

/** Reminders for one fighter's activation: its custom skills, status and conditions. */
function ownRows(
  moment: NecroBattleMoment,
  entry: NecroCrewEntry,
  who: string,
  skills: readonly string[],
): NecroReminder[] {
  const conditions = entry.conditions
    .flatMap((id) => BATTLE_CONDITIONS.find((row) => row.id === id) ?? [])
    .map((condition) => stateRow('condition', condition, who))
  if (moment === 'activation-end') return conditions.filter(({ key }) => key === 'condition:webbed')
  if (moment !== 'activation') return []
  const statuses = BATTLE_STATUSES.filter(({ id }) => id === entry.status && id !== 'active')
  return [
    ...skills.filter(isCustomSkill).map<NecroReminder>((id) => ({
      key: id,
      kind: 'skill',
      name: skillName(id),
      line: OWN_SKILL_LINE,
      who: [who],
    })),
    ...statuses.map((status) => stateRow('status', status, who)),
    ...conditions,
  ]
}

const tacticRows = ({ tactics = [] }: NecroBattle): NecroReminder[] =>
  tactics.flatMap<NecroReminder>(({ name, note, played }, at) =>
    played === undefined
      ? {
          key: `tactic:${at}`,
          kind: 'tactic',
          name,
          line: note || TACTIC_LINE,
          ...(note && { custom: true }),
        }
      : [],
  )

/** The reminders for a moment. With `only`, a fighter's id, leaves out reminders about other fighters. */
export function remindersAt(
  moment: NecroBattleMoment,
  battle: NecroBattle,
  fighters: FightersById,
  only?: string,
): NecroReminder[] {
  const own: NecroReminder[] = []
  const bySkill = new Map<string, NecroReminder & { who: string[] }>()
  for (const entry of battle.crew) {
    const fighter = fighters.get(entry.fighterId)
    if (!fighter || isOffTable(entry) || (only !== undefined && only !== entry.fighterId)) continue
    const name = fighterName(fighter)
    const skills = isInjured(entry) ? [] : [...new Set(fighter.skills)]
    if (only !== undefined) own.push(...ownRows(moment, entry, name, skills))
    for (const id of skills) {
      const skill = skillById(id)
      if (!skill || !SKILL_WHEN.get(id)?.includes(moment)) continue
      const row = bySkill.get(id)
      if (row) row.who.push(name)
      else
        bySkill.set(id, {
          key: `skill:${id}`,
          kind: 'skill',
          name: skill.name,
          line: skill.summary,
          who: [name],
        })
    }
  }
  return [
    ...ruleRows(moment, battle, only),
    ...own,
    ...bySkill.values(),
    ...(TACTIC_MOMENTS.includes(moment) ? tacticRows(battle) : []),
  ]
}

// ---- A fighter's card in battle ----

/** The profile as changed by the fighter's conditions, and whether they change its Attacks. */
export const liveProfile = (
  profile: NecroProfile,
  { conditions }: Pick<NecroCrewEntry, 'conditions'>,
): { profile: NecroProfile; changed: boolean } =>
  conditions.includes('frenzy')
    ? { profile: { ...profile, A: profile.A + 1 }, changed: true }
    : { profile, changed: false }

/**
 * Whether a fighter keeps all its actions although it is Suppressed, since it became so only during its own activation.
 */
export const keepsAllActions = (
  { activeId, activeStart }: Pick<NecroBattle, 'activeId' | 'activeStart'>,
  { fighterId, status }: NecroCrewEntry,
): boolean => status === 'suppressed' && activeId === fighterId && activeStart?.status !== 'suppressed'

/** Notes on how a fighter's status and conditions affect it. */
export function profileNotes(entry: NecroCrewEntry, allActions = false): string[] {
  const { status, conditions } = entry
  const notes = [
    isInjured(entry) && trk('Injured: its skills do nothing.'),
    status === 'suppressed' && !allActions && trk('Suppressed: one action this activation.'),
    status === 'seriously-injured' && trk('Seriously Injured: shots at it take -1 to hit.'),
    conditions.includes('frenzy') && trk('Frenzy: +1 Attack.'),
    conditions.includes('webbed') && trk('Webbed: cannot move, -1 to hit.'),
    conditions.includes('intoxicated') && trk('Intoxicated: Weapon and Ballistic Skill worse, Cool better.'),
  ]
  return notes.filter((note) => note !== false)
}
