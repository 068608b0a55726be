/*
 * Checks the lookups of teams, datacards and rules against the real JSON data instead of fixtures,
 * so an edit to the data can fail a test here. The cases go from finding a team by its id to
 * printed weapon figures, picked options, fallen operatives and the fallback for a team without
 * rules.
 */
import { expect, test } from 'vitest'
import { abilitiesForTeam, ktTeamRules, pickRuleOptions, teamEquipmentNames, unpickedOptions } from './rules'
import { ktOperative, ktTeam, ktTeams } from './teams'

test('teams and datacards are only found by their ids, and not by names that every object inherits', () => {
  // Looking up each team by its own id also catches two different teams that share an id, since
  // the search returns the first match.
  expect(ktTeams().map(({ id }) => ktTeam(id))).toEqual(ktTeams())
  expect([ktTeam(''), ktTeam('constructor'), ktTeam(undefined)]).toEqual([undefined, undefined, undefined])
  expect([ktOperative(undefined, 'x'), ktOperative(ktTeam('kommandos'), 'constructor')]).toEqual([
    undefined,
    undefined,
  ])
  expect(ktTeamRules('constructor')).toBeUndefined()
})

test('each datacard has its own figures for a weapon that several carry', () => {
  const team = ktTeam('angels-of-death')
  const captain = ktOperative(team, 'space-marine-captain')!
  expect([captain.apl, captain.move, captain.save, captain.wounds]).toEqual([3, '6"', '3+', 15])
  // The same weapon name is read from two datacards, which shows that figures belong to the
  // operative and not to the name.
  const fist = (id: string) => ktOperative(team, id)!.weapons.find(({ name }) => name === 'Power fist')!
  expect([fist('space-marine-captain').atk, fist('space-marine-captain').hit]).toEqual(['5', '3+'])
  expect([fist('intercessor-sergeant').atk, fist('intercessor-sergeant').hit]).toEqual(['4', '4+'])
})

test.each([
  ['sanctifier', 'missionary', 'Brazier of holy fire', { melee: false }],
  ['pathfinders', 'shasui-pathfinder', 'Pulse carbine', { atk: '4', hit: '3+' }],
  ['wrecka-krew', 'tankbusta-rokkiteer', 'Pulsa rokkit', { dmg: '0/0' }],
  ['kommandos', 'kommando-burna-boy', 'Burna (deluge)', { wr: 'Range 4", Saturate, Seek, Torrent 0"' }],
])('the data has the printed values for %s, %s: %s', (team, op, name, figures) => {
  // A wrong id or name leaves `weapon` undefined, which fails the match below. Only the listed
  // figures are compared.
  const weapon = ktOperative(ktTeam(team), op)?.weapons.find((each) => each.name === name)
  expect(weapon).toMatchObject(figures)
})

test('a pick rules out the other options; without a pick, none are ruled out', () => {
  const rules = ktTeamRules('angels-of-death')
  const all = pickRuleOptions(rules)
  expect(all.size).toBe(8)
  expect(unpickedOptions(rules, {}).size).toBe(0)
  // One of the 8 options is picked, so 7 are ruled out; with two picks, 6 are.
  expect(unpickedOptions(rules, { 'Chapter Tactics': ['Aggressive'] }).size).toBe(7)
  const two = unpickedOptions(rules, { 'Chapter Tactics': ['Aggressive', 'Hardy'] })
  expect([two.size, two.has('Hardy'), two.has('Mobile')]).toEqual([6, false, true])
})

test('fallen operatives no longer affect their team, unless the ability lasts', () => {
  // Both operatives are either standing or fallen. Only an ability marked as lasting is left in
  // the second case.
  const namesOf = (out: boolean) =>
    abilitiesForTeam(
      ktTeam('death-korps')!,
      ['death-korps-watchmaster', 'death-korps-zealot'].map((opId) => ({ opId, out })),
    ).map(({ name }) => name)
  expect([namesOf(false), namesOf(true)]).toEqual([
    ['Bring it Down!', 'Uplifting Primer'],
    ['Bring it Down!'],
  ])
})

test('a team that is missing from the rules data still shows the names of its equipment', () => {
  // No rules exist for the id "none", so the names come from the team's own `equipment` list.
  const team = { ...ktTeam('kommandos')!, id: 'none', equipment: ['Rope'] }
  expect(teamEquipmentNames(team)).toEqual(['Rope'])
})
