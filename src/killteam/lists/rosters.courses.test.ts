import { expect, vi } from 'vitest'
import { createDevice } from '@/battle/testing/device'
import { createSkirmishGameStore } from '@/lists/skirmishGameStore'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { KTTeam } from '../data/records'
import { ktTeamRules, selectionRules, teamEquipmentNames } from '../data/rules'
import { ktOperative, ktTeam, ktTeams, ktUniversalEquipment } from '../data/teams'
import { canAddMore } from './composition'
import type { KTBattle, KTRoster, KTRosterOp } from './records'
import {
  addOperative,
  changeRulePicks,
  equipmentMax,
  newRoster,
  pickOption,
  removeOperative,
  renameOperative,
  toggleEquipment,
} from './roster'
import { ROSTER_STORE_CONFIG, readRoster } from './savedRosters'
import { decodeRoster, encodeRoster, rosterText } from './shareCode'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

const TIME = '2026-03-01T10:00:00.000Z'

interface Table {
  device: ReturnType<typeof createDevice<KTRoster, KTBattle>>
  made: number
}

const rosterOn = ({ device }: Table) => device.shelf.get('roster')!

interface Hand {
  team: KTTeam
  chance: RandomSource
  newId: () => string
}

/** A change to the roster, with its description first. */
type Change = [name: string, next: (roster: KTRoster) => KTRoster]

const changes =
  (choose: (roster: KTRoster, hand: Hand) => Change | undefined): CourseMove<Table> =>
  (table, chance) => {
    const roster = rosterOn(table)
    const newId = () => `op-${table.made++}`
    const [name, next] = choose(roster, { team: ktTeam(roster.teamId)!, chance, newId }) ?? []
    if (next) table.device.shelf.edit(roster.id, next)
    return name
  }

const ofOperative = (choose: (op: KTRosterOp, hand: Hand) => Change | undefined) =>
  changes(({ ops }, hand) => {
    const op = hand.chance.oneOf(ops)
    return op && choose(op, hand)
  })

const recruits = changes(({ ops }, { team, chance, newId }) => {
  const card = chance.oneOf(team.operatives)
  return canAddMore(team, ops, card)
    ? [`recruits ${card.name}`, (now) => addOperative(now, card, newId())]
    : undefined
})

const dismisses = ofOperative(({ uid, opId }) => [`dismisses ${opId}`, (now) => removeOperative(now, uid)])

const names = ofOperative(({ uid, opId }, { chance }) => {
  const name = chance.oneOf(['Ann', 'Żaba 💀', 'A: b (c), "d"', 'x'.repeat(40), ''])
  return [`calls ${opId} "${name}"`, (now) => renameOperative(now, uid, name)]
})

const arms = ofOperative(({ uid, opId }, { team, chance }) => {
  const choice = chance.oneOf(ktOperative(team, opId)?.choices ?? [])
  const option = choice && chance.oneOf(choice.options)
  return option && [`arms ${opId}: ${option.id}`, (now) => pickOption(now, uid, choice.id, option.id)]
})

const equips = changes((_, { team, chance }) => {
  const name = chance.oneOf([...teamEquipmentNames(team), ...ktUniversalEquipment()])
  return [`taps ${name}`, (now) => toggleEquipment(now, name)]
})

const choosesRule = changes((_, { team, chance }) => {
  const rule = chance.oneOf(selectionRules(ktTeamRules(team.id)))
  const option = rule && chance.oneOf(rule.options ?? [])
  return (
    option && [`${rule.name}: ${option.name}`, (now) => changeRulePicks(now, rule.name, () => [option.name])]
  )
})

const reopensApp: CourseMove<Table> = async (table) => {
  const before = readRoster(rosterOn(table))
  await table.device.settle()
  await table.device.restart()
  expect(rosterOn(table)).toEqual(before)
  return 'opens the app again'
}

playRandomCourses('a roster is unchanged after a restart, or after being shared as a code or as text', {
  times: 100,
  length: 40,
  async begin(chance) {
    const device = createDevice(ROSTER_STORE_CONFIG, [createSkirmishGameStore])
    await device.settle()
    device.shelf.add(newRoster('roster', chance.oneOf(ktTeams()), 'Roster', TIME))
    return { device, made: 0 }
  },
  moves: [
    [8, recruits],
    [1, dismisses],
    [2, names],
    [4, arms],
    [3, equips],
    [1, choosesRule],
    [1, reopensApp],
  ],
  end(table) {
    const roster = readRoster(rosterOn(table))!
    const whole = {
      ...roster,
      id: `${roster.ops.length}`,
      // Equipment over the limit is dropped on import.
      equipment: roster.equipment.slice(0, equipmentMax(roster)),
      ops: roster.ops.map((op, at) => ({ ...op, uid: `${at}` })),
      updatedAt: TIME,
    }
    for (const text of [encodeRoster(roster), rosterText(roster)]) {
      let made = 0
      expect(decodeRoster(text, () => `${made++}`, TIME)).toEqual({ roster: whole, dropped: 0 })
    }
  },
  clear: ({ device }) => device.close(),
})
