import { withFields } from '@/basics/fields'
import type { KTOperative, KTRule, KTTeam } from '../data/records'
import { datacardRules, ktTeamRules, rulePicksOf } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import { defaultPicks } from './loadout'
import type { KTRoster, KTRosterOp } from './records'

// The changes that a player makes to a roster. A change that is refused returns the same object.

const EQUIPMENT_MAX = 4

interface Fielded {
  teamId: string
  ops: readonly Pick<KTRosterOp, 'opId'>[]
}

/** The rule that lets the team take one more piece of equipment, if the team or one of its operatives has one. */
export function extraEquipmentRule({ teamId, ops }: Fielded): KTRule | undefined {
  const team = ktTeam(teamId)
  const rules = ktTeamRules(teamId)
  const abilities = ops.flatMap(({ opId }) => datacardRules(rules, ktOperative(team, opId)).ability)
  return [...(rules?.rules ?? []), ...abilities].find(({ gear }) => gear)
}

export const equipmentMax = (roster: Fielded): number => EQUIPMENT_MAX + (extraEquipmentRule(roster) ? 1 : 0)

export function newRoster(id: string, team: KTTeam, name: string, time: string): KTRoster {
  const needed = team.operatives.flatMap((op) => Array.from({ length: op.min ?? 0 }, () => op))
  return {
    id,
    name,
    teamId: team.id,
    ops: needed.map((op, at) => ({ uid: `${id}-${at}`, opId: op.id, picks: defaultPicks(op) })),
    equipment: [],
    createdAt: time,
    updatedAt: time,
  }
}

export const addOperative = (roster: KTRoster, op: KTOperative, uid: string): KTRoster => ({
  ...roster,
  ops: [...roster.ops, { uid, opId: op.id, picks: defaultPicks(op) }],
})

export const removeOperative = (roster: KTRoster, uid: string): KTRoster => ({
  ...roster,
  ops: roster.ops.filter((op) => op.uid !== uid),
})

export function updateOperative(
  roster: KTRoster,
  uid: string,
  change: (op: KTRosterOp) => KTRosterOp,
): KTRoster {
  const ops = roster.ops.map((op) => (op.uid === uid ? change(op) : op))
  return ops.every((op, at) => op === roster.ops[at]) ? roster : { ...roster, ops }
}

/** An empty name restores the name of the datacard. */
export const renameOperative = (roster: KTRoster, uid: string, name: string): KTRoster =>
  updateOperative(roster, uid, (op) =>
    name === (op.name ?? '') ? op : withFields(op, { name: name || undefined }),
  )

export const pickOption = (roster: KTRoster, uid: string, choiceId: string, optionId: string): KTRoster =>
  updateOperative(roster, uid, (op) => ({ ...op, picks: { ...op.picks, [choiceId]: optionId } }))

export function toggleEquipment(roster: KTRoster, name: string): KTRoster {
  const { equipment } = roster
  if (equipment.includes(name)) return { ...roster, equipment: equipment.filter((each) => each !== name) }
  return equipment.length < equipmentMax(roster) ? { ...roster, equipment: [...equipment, name] } : roster
}

/** Makes the new picks from the current ones; both are names of options. */
export type RulePicksChange = (picked: readonly string[]) => string[]

export const changeRulePicks = (roster: KTRoster, rule: string, next: RulePicksChange): KTRoster => ({
  ...roster,
  choices: { ...roster.choices, [rule]: next(rulePicksOf(roster.choices, rule)) },
})
