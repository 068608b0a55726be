/*
 * Checks which team effects are offered to each side of an attack and what they do to the
 * simulation's input and result. The `attack` helper turns effects into entries with `teamFx`,
 * switches them all on and hands them to `ktThreat`. Some tests spy on the simulation functions,
 * which still run, to see the arguments they receive; others compare whole results.
 */
import { expect, test, vi } from 'vitest'
import type { KTEffect, KTTeamRules, KTWeapon } from '../data/records'
import { ktTeamRules } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import * as simulation from './simulation'
import { type KTThreatInput, ktThreat, mostWhileInjured, teamFx } from './threat'

const blade: KTWeapon = { id: 'b', name: 'Blade', melee: true, atk: '4', hit: '4+', dmg: '3/4', wr: '' }
const gun: KTWeapon = { ...blade, id: 'g', name: 'Gun', melee: false, wr: 'Balanced' }

/**
 * All effects sit in one rule, so their keys are Drill#0, Drill#1 and so on, in the order given.
 */
const rulesWith = (...fx: KTEffect[]): KTTeamRules => ({
  archetypes: [],
  rules: [{ name: 'Drill', when: [], line: '', fx }],
  strategy: [],
  firefight: [],
  equipment: [],
  abilities: {},
  actions: {},
})

/** An attack with every effect switched on. */
function attack(weapon: KTWeapon, fx: KTEffect[] = [], more: Partial<KTThreatInput> = {}) {
  // Both sides get the same effects; `teamFx` sorts out which belong where.
  const attackFx = teamFx(rulesWith(...fx), undefined, 'attack')
  const defenceFx = teamFx(rulesWith(...fx), undefined, 'defence')
  return ktThreat({
    weapon,
    attackFx,
    defenceFx,
    on: new Set([...attackFx, ...defenceFx].map(({ key }) => key)),
    save: '4+',
    left: 8,
    startWounds: 8,
    cover: false,
    obscured: false,
    injured: false,
    attackerWounds: 15,
    assists: 0,
    enemyAssists: 0,
    ...more,
  })!
}

test('effects are listed for the side that benefits from them', () => {
  const rules = rulesWith({ atk: 1 }, { dr: 1 }, { apl: 1 }, { reroll: 'defence' }, { weapon: blade })
  // The number in a key is the place in the rule's full list, so it has gaps: the `apl` and
  // `weapon` effects, 2 and 4, are in neither list.
  expect(teamFx(rules, undefined, 'attack').map(({ key }) => key)).toEqual(['Drill#0'])
  expect(teamFx(rules, undefined, 'defence').map(({ key }) => key)).toEqual(['Drill#1', 'Drill#3'])
})

test('every operative of a team lists a team-wide effect once, whichever operative it comes from', () => {
  const sourcesOf = (op: string) =>
    teamFx(ktTeamRules('battleclade'), ktOperative(ktTeam('battleclade'), op), 'attack')
      .map(({ source }) => source)
      .filter((source) => ['Achillan Eye', 'Omniscanner'].includes(source))
  expect(sourcesOf('gun-servitor')).toEqual(['Achillan Eye', 'Omniscanner'])
  expect(sourcesOf('technoarcheologist')).toEqual(['Achillan Eye', 'Omniscanner'])
})

test('assisting operatives and injuries change the Hit in a fight', () => {
  const fight = vi.spyOn(simulation, 'simulateFight')
  expect(attack(blade, [], { assists: 2, injured: true }).w.hit).toBe('2+')
  // The fight gets 4 - 2 + 1 = 3+, while the returned weapon shows the assists without the injury.
  // Of 15 wounds, an injured attacker has at most 7 left.
  expect(fight.mock.lastCall?.[0]).toMatchObject({ hit: '3+', wounds: 7 })
  expect(attack(blade, [], { assists: 3, left: 3, retaliate: blade }).w.hit).toBe('2+')
  expect(fight.mock.lastCall?.[0].hit).toBe('2+')
  // With 3 of 8 wounds left, the target is injured, so its 4+ becomes 5+.
  expect(fight.mock.lastCall?.[1].hit).toBe('5+')
  expect([8, 9, 15, 1].map(mostWhileInjured)).toEqual([3, 4, 7, 1])
})

test('effects that are switched on change the dice', () => {
  const shoot = vi.spyOn(simulation, 'simulateShoot')
  const one: KTEffect = { reroll: 'attack', how: 'one' }
  const { w } = attack(gun, [one, one, { atk: 1, on: 'melee' }, { hit: 1 }, { cover: 1 }, { save: 1 }])
  expect(w).toMatchObject({ atk: '4', hit: '3+' })
  // Balanced isn't part of this count: it stays in the weapon's text, and the simulation adds it
  // later.
  expect(shoot.mock.lastCall?.[0]).toMatchObject({ rerolls: { one: 2 }, coverExtra: 1, save: '3+' })
  const inCover = (wr: string, ...fx: KTEffect[]) => attack({ ...gun, wr }, fx, { cover: true }).r
  // Whole results can be compared because the seed depends on dice, Hit and wounds, which are the
  // same in both shots.
  expect(inCover('Saturate', { ignoreWr: 'Saturate' })).toEqual(inCover(''))
  expect(inCover('Saturate')).not.toEqual(inCover(''))
})

test('a save retained without rolling is worth as much as a cover save and adds to it; a critical one is worth more', () => {
  const [normal, crit]: KTEffect[] = [{ kept: 'normal' }, { kept: 'crit' }]
  const shot = (cover: boolean, ...fx: KTEffect[]) => attack(gun, fx, { cover }).r
  expect(shot(false, normal!)).toEqual(shot(true))
  expect(shot(true, normal!)).toEqual(shot(true, { cover: 1 }))
  const damage = [[], [normal!], [crit!]].map(
    (fx) => (shot(false, ...fx) as simulation.KTShootResult).avgDamage,
  )
  // Equal to its own descending sort and without duplicates means that the damage falls strictly
  // from one case to the next.
  expect(damage).toEqual(damage.toSorted((a, b) => b - a))
  expect(new Set(damage).size).toBe(3)
})
