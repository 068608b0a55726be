import { expect, vi } from 'vitest'
import { createDevice } from '@/battle/testing/device'
import { createSkirmishGameStore } from '@/lists/skirmishGameStore'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { NECRO_FACTIONS } from '../data/factions'
import { FIGHTER_ROLES } from '../data/fighters'
import { atMax, NECRO_STATS } from '../data/profile'
import { NECRO_SKILLS } from '../data/skills'
import { putWeapon, raisedStatsText, takeAdvance, takeSkill } from './fighter'
import {
  adjust,
  changeFighter,
  dropBattle,
  gangRating,
  injure,
  logGame,
  newFighter,
  newGang,
  recruit,
  removeFighter,
  undoRecruit,
} from './gang'
import type { NecroBattle, NecroFighter, NecroGang } from './records'
import { GANG_STORE_CONFIG } from './savedGangs'
import { decodeGang, encodeGang, gangText } from './shareCode'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

interface Table {
  device: ReturnType<typeof createDevice<NecroGang, NecroBattle>>
  made: number
  credits: number
  /** The value of each fighter, and what the gang paid for it. */
  fighters: Map<string, { cost: number; paid: number }>
}

const gangOn = ({ device }: Table) => device.shelf.get('gang')!

const change = ({ device }: Table, next: (gang: NecroGang) => NecroGang) => device.shelf.edit('gang', next)

/** An id and a time for the next entry in the log. */
function entryOn(table: Table) {
  vi.advanceTimersByTime(60_000)
  return { id: `n${table.made++}`, at: new Date().toISOString() }
}

const recruits: CourseMove<Table> = (table, chance) => {
  const entry = entryOn(table)
  const { id, at } = entry
  const cost = 5 * chance.below(40)
  const paid = chance.oneIn(4) ? 0 : cost
  const role = chance.oneOf(FIGHTER_ROLES).id
  const fighter = newFighter({ id, role, type: '', cost, time: at })
  change(table, (gang) => recruit(gang, fighter, paid > 0, entry))
  table.fighters.set(id, { cost, paid })
  table.credits -= paid
  return `pays ${paid} of ${cost} for ${id}, a ${role}`
}

const earns: CourseMove<Table> = (table, chance) => {
  const credits = chance.below(200) - 100
  change(table, (gang) => adjust(gang, 'credits', credits, 'Trade', entryOn(table)))
  table.credits += credits
  return `earns ${credits} credits`
}

const fights: CourseMove<Table> = (table, chance) => {
  const credits = chance.below(100)
  const game = { opponent: 'Bob', result: 'win', credits, reputation: 1 } as const
  change(table, (gang) => logGame(gang, game, entryOn(table)))
  table.credits += credits
  return `wins a battle and ${credits} credits`
}

const hasNotFought: CourseMove<Table> = (table, chance) => {
  const battle = chance.oneOf(gangOn(table).log.filter(({ kind }) => kind === 'battle'))
  if (!battle) return
  change(table, (gang) => dropBattle(gang, battle.id))
  table.credits -= battle.credits ?? 0
  return `removes a battle that won ${battle.credits} credits`
}

interface Seat {
  fighter: NecroFighter
  edit: (next: (fighter: NecroFighter) => NecroFighter) => void
  chance: RandomSource
}

const ofFighter =
  (does: (table: Table, seat: Seat) => string | undefined): CourseMove<Table> =>
  (table, chance) => {
    const fighter = chance.oneOf(gangOn(table).fighters)
    if (!fighter) return
    const edit: Seat['edit'] = (next) => change(table, (gang) => changeFighter(gang, fighter.id, next))
    const did = does(table, { fighter, edit, chance })
    return did && `${fighter.id} ${did}`
  }

const leaves = ofFighter((table, { fighter: { id } }) => {
  change(table, (gang) => removeFighter(gang, id))
  table.fighters.delete(id)
  return 'leaves'
})

const neverJoined = ofFighter((table, { fighter: { id } }) => {
  change(table, (gang) => undoRecruit(gang, id))
  table.credits += table.fighters.get(id)!.paid
  table.fighters.delete(id)
  return 'was recruited by mistake'
})

const getsBetter = ofFighter((table, { fighter, edit, chance }) => {
  const stat = chance.oneOf(NECRO_STATS).key
  if (atMax(stat, fighter.profile[stat])) return
  edit((now) => takeAdvance(now, [stat], { ...entryOn(table), line: raisedStatsText([stat]) }))
  return `improves ${stat}`
})

const learns = ofFighter((table, { edit, chance }) => {
  const skill = chance.oneOf(NECRO_SKILLS).id
  edit((now) => takeSkill(now, skill, { ...entryOn(table), line: 'Skill' }))
  return `learns ${skill}`
})

const isHurt = ofFighter((table, { edit, chance }) => {
  const d66 = 10 * (1 + chance.below(6)) + 1 + chance.below(6)
  edit((now) => injure(now, d66, entryOn(table)))
  return `gets the injury ${d66}`
})

const isArmed = ofFighter((table, { edit, chance }) => {
  const name = chance.oneOf(['Lasgun', 'Żar "9", (heavy)'])
  edit((now) => putWeapon(now, { id: entryOn(table).id, name, melee: chance.oneIn(2), ammo: '4+' }))
  return `takes ${name}`
})

const reopensApp: CourseMove<Table> = async (table) => {
  const before = gangOn(table)
  await table.device.settle()
  await table.device.restart()
  expect(gangOn(table)).toEqual(before)
  return 'opens the app again'
}

/** What the share code of a gang contains: everything but its log, ids and times. */
const shared = ({ log: _, tactics = [], ...gang }: NecroGang) =>
  JSON.parse(
    JSON.stringify({ ...gang, tactics }, (key, value) => (/^(id|\w+At)$/.test(key) ? undefined : value)),
  )

playRandomCourses('a gang has the right credits and rating, and can be read from its code and text', {
  times: 100,
  length: 60,
  async begin(chance): Promise<Table> {
    const device = createDevice(GANG_STORE_CONFIG, [createSkirmishGameStore])
    await device.settle()
    const factionId = chance.oneOf(NECRO_FACTIONS).id
    const time = new Date().toISOString()
    device.shelf.add(newGang({ id: 'gang', name: 'Gang', factionId, credits: 1000, time }))
    return { device, made: 0, credits: 1000, fighters: new Map() }
  },
  moves: [
    [4, recruits],
    [1, leaves],
    [1, neverJoined],
    [1, earns],
    [1, fights],
    [1, hasNotFought],
    [1, getsBetter],
    [1, learns],
    [1, isHurt],
    [1, isArmed],
    [1, reopensApp],
  ],
  always(table) {
    const { credits, fighters } = gangOn(table)
    expect(credits).toBe(table.credits)
    const costs = fighters.map(({ id, state }) => (state === 'dead' ? 0 : table.fighters.get(id)!.cost))
    expect(gangRating(fighters)).toBe(costs.reduce((sum, cost) => sum + cost, 0))
  },
  end(table) {
    const gang = gangOn(table)
    let made = 0
    for (const text of [encodeGang(gang), gangText(gang)])
      expect(shared(decodeGang(text, () => `${made++}`, '').gang!)).toEqual(shared(gang))
  },
  clear: ({ device }) => device.close(),
})
