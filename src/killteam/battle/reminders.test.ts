/*
 * Checks which reminders come up at which moment, and when they count as used, in effect or
 * picked. Most tests spread small changes over one made-up `context`, so an expected list can be
 * traced by hand from the rules below. The medikit test and the one that runs for each team use
 * the real rules data instead, and so can fail when that data changes. Expected lists also fix the
 * order of the rows: faction, strategy, firefight, universal, equipment, ability, action.
 */
import { expect, test } from 'vitest'
import type { KTOperative, KTRule, KTTeam, KTTeamRules } from '../data/records'
import { ktRulesData, ktTeamRules } from '../data/rules'
import { ktTeam, ktTeams } from '../data/teams'
import { KT_MOMENTS, type KTMoment, type KTReminderContext, remindersAt, stillOpen } from './reminders'

const rule = (name: string, ...when: KTRule['when']): KTRule => ({ name, when, line: `${name}.` })
const card = (id: string, abilities: string[], actions: string[] = []) =>
  ({ id, abilities, actions: actions.map((name) => ({ name })) }) as unknown as KTOperative
/**
 * The options share their names with abilities in `rules`, so a pick here decides which of those
 * abilities are shown.
 */
const tactics = { ...rule('Tactics', 'select'), options: ['Hardy', 'Mobile'].map((name) => rule(name)) }
/**
 * Calm is the key of a second ability whose rule is also named Hardy. Reminders are grouped by
 * rule name, so the two datacards share one row.
 */
const rules: KTTeamRules = {
  archetypes: [],
  rules: [tactics, { ...rule('Oath', 'gambit'), limit: 'tp' }],
  strategy: [rule('Rush', 'gambit'), rule('Take Cover', 'gambit', 'defend')],
  firefight: [
    rule('Duck', 'enemy'),
    rule('Dive', 'activation'),
    { ...rule('Hide', 'activation'), lasts: true },
  ],
  equipment: [rule('Rope', 'activation')],
  abilities: {
    Hardy: rule('Hardy', 'enemy'),
    Mobile: rule('Mobile', 'activation'),
    Calm: rule('Hardy', 'enemy'),
  },
  actions: { Heal: { ...rule('Heal', 'always'), ap: 1 } },
}
/**
 * With no choices made, no option counts as unpicked, so Hardy and Mobile both show.
 */
const context: KTReminderContext = {
  team: { operatives: [card('a', ['Hardy', 'Mobile'], ['Heal']), card('b', ['Calm'])] } as unknown as KTTeam,
  rules,
  standing: [
    { opId: 'a', name: 'Ann' },
    { opId: 'b', name: 'Bob' },
  ],
  equipment: ['Mines'],
  universal: { firefight: [rule('Command Re-roll', 'attack')], equipment: [rule('Mines', 'enemy')] },
  spent: {},
  ploysUsed: [],
  choices: {},
}
const at = (moment: KTMoment, change: Partial<KTReminderContext> = {}, opId?: string) =>
  remindersAt(moment, { ...context, ...change }, opId).map(({ key }) => key)

test('each moment has reminders of its rules, ploys, equipment, abilities and actions', () => {
  expect(at('setup')).toEqual(['faction:Tactics'])
  expect(at('gambits')).toEqual(['faction:Oath', 'strategy:Rush', 'strategy:Take Cover'])
  // Dive and Hide are missing although they are tagged for this moment: firefight ploys aren't
  // offered during an activation. Rope is missing because only Mines are carried.
  expect(at('activation', { ploysUsed: ['Rush'] })).toEqual([
    'strategy:Rush',
    'ability:Mobile',
    'action:Heal',
  ])
  expect(at('enemy')).toEqual([
    'firefight:Duck',
    'universal:Command Re-roll',
    'equipment:Mines',
    'ability:Hardy',
  ])
  // `opId` narrows only the rows from datacards, so the equipment stays while Mobile and Heal,
  // both from datacard a, drop out.
  expect(at('activation', { equipment: ['Rope'] }, 'b')).toEqual(['equipment:Rope'])
  expect(at('setup', { rules: undefined })).toEqual([])
})

test('used strategy ploys stay in effect while our operatives act; while the enemy acts, only ploys that protect or last do', () => {
  const inEffect = (moment: KTMoment, ploysUsed: string[]) =>
    remindersAt(moment, { ...context, ploysUsed }).flatMap((row) => (row.inEffect ? row.name : []))
  const both = ['Rush', 'Take Cover']
  expect(inEffect('activation', both)).toEqual(both)
  expect(inEffect('counteract', both)).toEqual(both)
  // Take Cover stays because of its `defend` tag, which belongs to the enemy moment. Rush is only
  // tagged as a gambit.
  expect(inEffect('enemy', both)).toEqual(['Take Cover'])
  expect(inEffect('enemy', ['Rush', 'Dive', 'Hide'])).toEqual(['Hide'])
})

test('a reminder names all operatives that have the rule, except those that fell or whose option wasn’t picked', () => {
  const who = (change: Partial<KTReminderContext> = {}) =>
    remindersAt('enemy', { ...context, ...change }).find(({ name }) => name === 'Hardy')?.who
  expect(who()).toEqual(['Ann', 'Bob'])
  expect(who({ standing: context.standing.slice(1) })).toEqual(['Bob'])
  // Picking Mobile leaves Hardy unpicked, which hides Ann's ability. Bob's datacard lists Calm,
  // which isn't an option of Tactics, so his rule stays despite its name.
  expect(who({ choices: { Tactics: ['Mobile'] } })).toEqual(['Bob'])
})

test('an action costs what the datacard of the operative says', () => {
  const medikit = (teamId: string, opId: string) =>
    remindersAt(
      'activation',
      {
        ...context,
        team: ktTeam(teamId)!,
        rules: ktTeamRules(teamId),
        standing: [{ opId, name: 'Ann' }],
      },
      opId,
    ).find(({ name }) => name === 'Medikit')?.ap
  // A cost of 0 must come through as 0: `reminderOf` drops `ap` only when it is undefined.
  expect(medikit('inquisitorial-agents', 'kasrkin-combat-medic')).toBe(0)
  expect(medikit('inquisitorial-agents', 'tempestus-scion-medic')).toBe(1)
})

test('used rules and ploys are no longer listed as open; a ploy only counts as used once it has been paid for', () => {
  const open = (change: Partial<KTReminderContext>, moment: KTMoment = 'gambits') =>
    stillOpen(remindersAt(moment, { ...context, ...change })).map(({ name }) => name)
  // Oath has a limit, so its entry in `spent` closes it. Rush is a ploy, for which only
  // `ploysUsed` counts.
  expect(open({ spent: { 'faction:Oath': 'tp', 'strategy:Rush': 'tp' } })).toEqual(['Rush', 'Take Cover'])
  expect(open({ ploysUsed: ['Rush'] })).toEqual(['Oath', 'Take Cover'])
  // Mines had a limit when they were marked as used, and have none now.
  expect(open({ spent: { 'equipment:Mines': 'battle' } }, 'enemy')).toContain('Mines')
})

test.each(ktTeams().map((team) => [team.name, team] as const))(
  '%s: every rule comes up at some moment',
  (_, team) => {
    const own = ktTeamRules(team.id)!
    const battle: KTReminderContext = {
      ...context,
      team,
      rules: own,
      standing: team.operatives.map(({ id, name }) => ({ opId: id, name })),
      equipment: team.equipment,
      universal: ktRulesData().universal,
    }
    // Goes through all moments with no ploys used, so the strategy rows can only come from the
    // gambits moment, which lists each strategy ploy whatever its tags.
    const shown = (Object.keys(KT_MOMENTS) as KTMoment[]).flatMap((moment) => remindersAt(moment, battle))
    const names = (source: string) =>
      new Set(shown.filter((row) => row.source === source).map(({ name }) => name))
    // No moment includes the `always` tag, so a rule with that tag alone never comes up and is
    // left out of the expected names.
    const named = (list: readonly KTRule[]) => list.filter(({ when }) => when.join() !== 'always')
    expect(names('strategy')).toEqual(new Set(own.strategy.map(({ name }) => name)))
    expect(names('ability')).toEqual(new Set(named(Object.values(own.abilities)).map(({ name }) => name)))
    // Actions aren't filtered by `named`, since an activation lists them without looking at their
    // tags.
    expect(names('action')).toEqual(new Set(Object.values(own.actions).map(({ name }) => name)))
    expect(names('equipment')).toEqual(new Set(named(own.equipment).map(({ name }) => name)))
    expect(remindersAt('enemy', battle).length).toBeGreaterThan(1)
  },
)

// `picks` of 0 means that the rule asks for no pick, so a stored one is ignored. Undefined still
// lets it through.
test.each([
  ['in effect', undefined, ['Mobile']],
  ['that no longer asks for it', 0, undefined],
])('a pick is shown only if its rule still asks for one: a rule %s', (_, picks, picked) => {
  const named = { ...rules, strategy: [{ ...rule('Rush', 'gambit'), options: tactics.options, picks }] }
  // Rush is the first row because no faction rule here is tagged for an activation.
  const [rush] = remindersAt('activation', {
    ...context,
    rules: named,
    ploysUsed: ['Rush'],
    choices: { Rush: ['Mobile'] },
  })
  expect(rush?.picked?.map(({ name }) => name)).toEqual(picked)
})
