import { withFields } from '@/basics/fields'
import type { KTOperative, KTTeam } from '../data/records'
import { picksOf } from '../data/rules'
import { defaultPicks } from './loadout'
import type { KTRoster, KTRosterOp } from './records'

/** The changes that a player makes to a roster. What is refused gives the very same record. */

export const EQUIPMENT_MAX = 4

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

/** An empty name leaves the operative that of its datacard. */
export const renameOperative = (roster: KTRoster, uid: string, name: string): KTRoster =>
  updateOperative(roster, uid, (op) =>
    name === (op.name ?? '') ? op : withFields(op, { name: name || undefined }),
  )

export const pickOption = (roster: KTRoster, uid: string, choiceId: string, optionId: string): KTRoster =>
  updateOperative(roster, uid, (op) => ({ ...op, picks: { ...op.picks, [choiceId]: optionId } }))

export function toggleEquipment(roster: KTRoster, name: string): KTRoster {
  const { equipment } = roster
  if (equipment.includes(name)) return { ...roster, equipment: equipment.filter((each) => each !== name) }
  return equipment.length < EQUIPMENT_MAX ? { ...roster, equipment: [...equipment, name] } : roster
}

/** Names of options, made from those that are picked at present. */
export type NextPicks = (picked: readonly string[]) => string[]

export const pickForTeam = (roster: KTRoster, rule: string, next: NextPicks): KTRoster => ({
  ...roster,
  choices: { ...roster.choices, [rule]: next(picksOf(roster.choices, rule)) },
})
