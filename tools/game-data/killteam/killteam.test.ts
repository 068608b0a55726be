/*
 * Tests the released Kill Team data together with the code that reads, corrects and checks it.
 * Some tests look at the real teams and so depend on their current content, while others feed in
 * small made-up texts or a damaged copy of one team. The damaged copies show that the checks do
 * find faults, which the clean run in the first test can't prove.
 */
import { expect, test } from 'vitest'
import type { KTTeam, KTTeamRules } from '@/killteam/data/records'
import { ktRulesData, ktTeamRules, selectionRules, unpickedOptions } from '@/killteam/data/rules'
import { killTeamData, ktOperative, ktTeam } from '@/killteam/data/teams'
import { effectiveCard, sourcesFor } from '@/killteam/datasheets/effects'
import { loadoutOf } from '@/killteam/lists/loadout'
import { checkKillTeamData } from './breaches'
import { unmatchedNames } from './sources'
import { readEffect, readTeamTexts, teamRulesFrom, textsOf } from './texts'
import { weaponRules } from './weapons'

const { teams } = killTeamData()

// Rebuilds each team's rules from its text and the shared text, and compares them with what the
// app has, so a text edited without updating the data fails here. The round trip through JSON
// reduces the rebuilt rules to what JSON can hold, and the team's id labels a failure.
test('the app’s data passes all checks and is up to date with the texts', () => {
  expect(checkKillTeamData(teams, ktRulesData().teams)).toEqual([])
  const shared = textsOf('all')!
  for (const team of teams)
    expect(ktTeamRules(team.id), team.id).toEqual(
      JSON.parse(JSON.stringify(teamRulesFrom(team, textsOf(team.id)!, shared))),
    )
})

const kommandos = ktTeam('kommandos')!
/**
 * Damages a deep copy of the Kommandos, so that no case affects the next, and returns the faults
 * as one text. The copy replaces the original by identity in the list of teams. In the map, the
 * last entry for a key wins, so the changed rules replace the real ones.
 */
const changed = (change: (team: KTTeam, rules: KTTeamRules) => void) => {
  const [team, rules] = structuredClone([kommandos, ktTeamRules('kommandos')!]) as [KTTeam, KTTeamRules]
  change(team, rules)
  const others = teams.map((each) => (each === kommandos ? team : each))
  return checkKillTeamData(others, new Map([...ktRulesData().teams, ['kommandos', rules]])).join('\n')
}

// Each row has a title, the damage and a part of the expected message. What the damaging function
// returns is ignored.
test.each<[string, Parameters<typeof changed>[0], string]>([
  [
    'a missing name that saved rosters may contain',
    (_, rules) => rules.marks?.pop() ?? rules.rules.pop(),
    'is gone',
  ],
  [
    'an ability without a text',
    (team) => team.operatives[0]!.abilities!.push('New'),
    'no text for the ability New',
  ],
  ['a missing ploy', (_, rules) => rules.firefight.pop(), '3 firefight ploys, not 4'],
  [
    'an effect on a weapon that nobody has',
    (_, rules) => (rules.rules[0]!.fx = [{ match: 'lasgun', atk: 1 }]),
    'changes a weapon that nobody has',
  ],
  [
    'a misspelt weapon rule',
    (_, rules) => (rules.rules[0]!.fx = [{ on: 'melee', wr: 'Shok' }]),
    'no weapon rule "Shok"',
  ],
  [
    'a beast that gets grenades',
    (_, rules) => (rules.abilities.Stoopid!.cardWeapons = undefined),
    'Stoopid: gets weapons from equipment',
  ],
  [
    'a rule that only applies at the end of the battle',
    (_, rules) => (rules.rules[0]!.when = ['battle-end']),
    '"battle-end" alone',
  ],
  [
    'a typing error in a weapon’s rules',
    (team) => (team.operatives[0]!.weapons[0]!.wr = 'Rang 8"'),
    'rules "Rang 8""',
  ],
  [
    'an effect that no operative can have',
    (_, rules) => (rules.equipment[0]!.fx = [{ move: 1, only: ['Squig'] }]),
    'nobody has the keyword Squig',
  ],
  ['a limit that counts nobody', (team) => team.limits.push({ category: 'Nob' }), 'nobody is Nob'],
])('the check of the Kill Team data finds %s', (_, change, fault) => {
  // One change can cause several faults, so the expected one only has to be among them.
  expect(changed(change)).toContain(fault)
})

test('a ploy without a text and a ploy with a misspelt name are reported', () => {
  const { rules, strategy, firefight, ...others } = ktTeamRules('kommandos')!
  const printed = [...rules, ...strategy, ...firefight].map(({ name }) => ({
    kind: 'strategy ploy',
    name: name.toUpperCase(),
    text: '',
  }))
  // The printed names are in capitals, so an empty result shows that case doesn't matter.
  expect(unmatchedNames(printed, { ...others, rules, strategy, firefight })).toEqual([])
  // Leaves out the first ploy and misspells the second. The first gives one message and the second
  // two, since its printed name has no partner and neither has the misspelt one.
  const [first, second, ...rest] = strategy
  const misspelt = { ...second!, name: 'Skulk Abuot' }
  expect(unmatchedNames(printed, { ...others, rules, strategy: [misspelt, ...rest], firefight })).toEqual([
    `no text for the strategy ploy ${first!.name.toUpperCase()}`,
    `no text for the strategy ploy ${second!.name.toUpperCase()}`,
    'no source has "Skulk Abuot"',
  ])
})

// The slips include missing commas, spaces and inch marks, bold markup, and a dash that stands for
// no rules.
test.each([
  ['Rang 8", Piercing1', 'Range 8", Piercing 1'],
  ['Brutal Severe, Lethal 5+ Piercing 1', 'Brutal, Severe, Lethal 5+, Piercing 1'],
  ['**PSYCHIC**, Blast 1', 'PSYCHIC, Blast 1"'],
  ['-', ''],
])('weapon rules "%s" are corrected', (slip, right) => {
  expect(weaponRules(slip)).toBe(right)
})

// The made-up text packs many notations into a few lines: braces hold effects with their parts
// split by semicolons, => separates the key from the displayed name, and an underscore stands for
// a space, so Some_Kind is read as 'Some Kind'.
test('a team’s text file says when its rules apply, and gives their effects, options and displayed names', () => {
  const { rules, abilities, marks } = readTeamTexts(`# rules
Tactics | select picks=2 | Pick two.
- Hard: Hits. {melee; atk 1; max 4} {if Near; wr Rending}
# abilities
Beast => Wild Beast | activation tp out=Some_Kind | Roars.
# marks
Frenzy | levels: Low, High | down`)
  expect(rules[0]).toMatchObject({
    picks: 2,
    options: [
      {
        line: 'Hits.',
        fx: [
          { on: 'melee', atk: 1, max: 4 },
          { if: 'Near', wr: 'Rending' },
        ],
      },
    ],
  })
  expect(abilities.get('Beast')).toMatchObject({ name: 'Wild Beast', limit: 'tp', killOpCat: 'Some Kind' })
  expect(marks).toEqual([{ name: 'Frenzy', levels: ['Low', 'High'], killOp: 'down' }])
  expect(() => readTeamTexts('# rules\nTactics | someday | Text.', 'x.txt')).toThrow(
    /^x.txt:2: no moment "someday": select, .*$/,
  )
  expect(() => readEffect('atk many')).toThrow('no effect')
})

test('rules say which operatives the kill op ignores or counts as incapacitated', () => {
  const squig = teams.flatMap(({ operatives }) => operatives).find(({ name }) => /Bomb Squig/.test(name))!
  expect(squig.abilities).toContain('Expendable')
  expect(ktTeamRules('wrecka-krew')!.abilities.Expendable!.killOp).toBe('out')
  expect(ktTeamRules('gellerpox-infected')!.rules).toContainEqual(
    expect.objectContaining({ killOp: 'out', killOpCat: 'Mutoid Vermin' }),
  )
  expect(ktTeamRules('fellgor-ravagers')!.marks).toContainEqual({ name: 'Frenzy', killOp: 'down' })
})

test('a roster can pick as many options as the team’s rule allows', () => {
  // A rule without a number of picks allows one. The comparison covers the whole result, so a new
  // rule with options has to be added below.
  const picks = teams.flatMap(({ id }) =>
    selectionRules(ktTeamRules(id)).map((rule) => [rule.name, rule.picks ?? 1]),
  )
  expect(Object.fromEntries(picks)).toEqual({
    'Chapter Tactics': 2,
    'Accursed Gifts': 2,
    'Fleshmelded Weapons': 2,
    'Techno-curse': 1,
    // Each operative has a Mark of Chaos, so a team can have all five marks. Boons of Tzeentch are for Sorcerers, of
    // whom a team can have three.
    'Marks of Chaos': 5,
    'Custom Bolt Carbine': 2,
    'Boons of Tzeentch': 3,
    'Clanblade Upgrades': 2,
    'Leystalker Upgrades': 2,
    'Stonesinger Upgrades': 2,
  })
})

test('operatives that an Inquisitor requisitions carry the weapons of their own team', () => {
  // Ids and groups are blanked, so that only the weapons' names and values count. Operatives with
  // the same name are merged into one record, keyed by weapon.
  const figures = (teamId: string, name: string) =>
    Object.fromEntries(
      ktTeam(teamId)!
        .operatives.filter((op) => op.name === name)
        .flatMap(({ weapons }) =>
          weapons.map((weapon) => [weapon.name, { ...weapon, id: '', group: undefined }]),
        ),
    )
  const lent = ktTeam('inquisitorial-agents')!.operatives.map(({ name }) => name)
  // Only names that both teams have are compared, with the operative's own team as the standard.
  for (const own of ['death-korps', 'exaction-squad', 'imperial-navy-breachers'])
    for (const { name } of ktTeam(own)!.operatives.filter((op) => lent.includes(op.name)))
      expect(figures('inquisitorial-agents', name), name).toEqual(figures(own, name))
})

// The same card is tried with two different upgrades, so the weapon's absence in the second case
// is down to the pick and not to the card.
test('a weapon that depends on an option is only carried if the option is picked', () => {
  const rules = ktTeamRules('exodite-dragon-masters')
  const card = ktOperative(ktTeam('exodite-dragon-masters'), 'dragon-master-stonesinger')!
  const carries = (upgrade: string) =>
    loadoutOf(card, {}, unpickedOptions(rules, { 'Stonesinger Upgrades': [upgrade] })).some(
      ({ name }) => name === 'Earthen Wrath',
    )
  expect([carries('Earthen Wrath'), carries('Sow The Seeds')]).toEqual([true, false])
})

test('the two picked Chapter Tactics change the weapons, and the other six don’t apply', () => {
  const rules = ktTeamRules('angels-of-death')
  const card = ktOperative(ktTeam('angels-of-death'), 'intercessor-sergeant')!
  const choices = { 'Chapter Tactics': ['Aggressive', 'Siege Specialist'] }
  const { weapons } = effectiveCard(card, sourcesFor(rules, card, { choices }))
  // The two picks act on different weapons: the melee ones have to gain Rending and the others
  // Saturate.
  for (const { melee, wr } of weapons) expect(wr).toContain(melee ? 'Rending' : 'Saturate')
  // The card lists all eight tactics as abilities, so two picks leave 8 - 2 = 6 that don't apply.
  const silent = (card.abilities ?? []).filter((name) => unpickedOptions(rules, choices).has(name))
  expect(silent).toHaveLength(6)
})
