import { expect, test } from 'vitest'
import { primeAdvantageBlock, setFillAdvantage } from '@/hh3/lists/advantages'
import { allowance } from '@/hh3/lists/credits'
import { addDetachment } from '@/hh3/lists/detachments'
import { setFillConfig } from '@/hh3/lists/force'
import { offerCtxFor, upgradeOpen } from '@/hh3/lists/gates'
import { setDetSubFaction, setSubFaction, subFactionsOf, toggledWithLimit } from '@/hh3/lists/muster'
import { offeredGroups } from '@/hh3/lists/offers'
import type { HH3Roster } from '@/hh3/lists/records'
import { rosterTotals, unarmedUnits } from '@/hh3/lists/rosterTotals'
import { fillSlot, slotCandidates } from '@/hh3/lists/slotFilling'
import { unitCost } from '@/hh3/lists/unitCost'
import { hh3RosterToText } from '@/hh3/sharing/listText'
import { parseHH3List } from '@/hh3/sharing/readListText'
import { decodeHH3Share, encodeHH3Share, hh3ShareToImport } from '@/hh3/sharing/shareCode'
import { detachmentIn, slotFillOf, testForce, withUnits } from '@/hh3/testing/forces'
import {
  data,
  emptyForceOf,
  forceWith,
  groupKeyOffering,
  ultramarinesWithAllies,
  unit,
  withChangedSlotFill,
} from './testing/served.ts'

// What is legal in a force, and which units and options are available through provenances, oaths and advantages.

test('a Magos can have the prime advantage of the trait that he has chosen', () => {
  const led = forceWith({ legion: 'mechanicum' }, [], { 'primary/Command+#0': 'Magos' })
  const lacrymaerta = withChangedSlotFill(led, 'primary', 'Command+#0', {
    config: { choices: { 'Magos#0': { Lacrymaerta: 1 } } },
  })
  const specimens = data.forceSystem!.primeAdvantages.find(({ name }) => name === 'Prime Specimens')!
  const blocks = [led, lacrymaerta].map((force) => {
    const seat = {
      detachment: detachmentIn(force, 'primary'),
      fill: slotFillOf(force, 'primary', 'Command+#0'),
    }
    return primeAdvantageBlock({ data, force, unit: unit('Magos'), ...seat }, specimens)
  })
  expect(blocks).toEqual(['Lacrymaerta units only', undefined])
})

test('an army can have one Hetaeron Guard, or two if it includes a Tribune', () => {
  const places = { 'primary/Command+#0': 'Shield Captain', 'primary/Troops+#0': 'Custodian Guard Sodality' }
  const issues = (leader: Record<string, string>) => {
    const fielded = withUnits(emptyForceOf('legio-custodes'), { ...places, ...leader }, data)
    const guards = ['Command+#0', 'Troops+#0'].reduce(
      (force, slotKey) => withChangedSlotFill(force, 'primary', slotKey, { advantage: 'Hetaeron Guard' }),
      fielded,
    )
    return rosterTotals(data, guards).issues
  }
  expect(issues({})).toContain('Shield Captain: Hetaeron Guard is already taken in this army')
  expect(issues({ 'primary/High Command#0': 'Tribune' })).toEqual([])
})

test('the oath “In Disgrace all are Equal” lets a squad in any slot have a Petty Warlord, who unlocks a detachment', () => {
  const sworn = testForce({ legion: 'blackshields', oaths: ['In Disgrace all are Equal'] }, data)
  const squad = withUnits(sworn, { 'primary/Troops#0': 'Tactical Squad' }, data)
  const led = withChangedSlotFill(squad, 'primary', 'Troops#0', { advantage: 'Petty Warlord' })
  expect(rosterTotals(data, led).issues).toEqual([])
  expect(allowance(data, led).auxAvailable).toBe(1)
  const veterans = withChangedSlotFill(squad, 'primary', 'Troops#0', { advantage: 'Combat Veterans' })
  expect(rosterTotals(data, veterans).issues).toEqual([
    'Tactical Squad: Combat Veterans is never under In Disgrace all are Equal',
  ])
})

const squads = Object.fromEntries(
  ['Troops#0', 'Troops#1', 'Troops#2', 'Troops+#0'].map((slotKey) => [
    `primary/${slotKey}`,
    'Tactical Squad',
  ]),
)
const explorators = forceWith({ legion: 'white-scars' }, [], {
  'warlord/Warlord#0': 'Jaghatai Khan',
  ...squads,
  'primary/Transport#0': 'Land Raider Explorator',
})
const deathGuard = { legion: 'death-guard', allegiance: 'traitor' } as const
const dominions = groupKeyOffering(unit('Ruinstorm Lesser Daemons'), 'Lesser Daemons', 'Infernal Tempest')
const HUNTERS = 'Heavy Assault - Cataphractii or Tartaros Only+'
const veterans = (force: HH3Roster) =>
  withChangedSlotFill(force, 'primary', 'Troops#0', { advantage: 'Combat Veterans' })

test.each<[string, HH3Roster, string[]]>([
  [
    'Mortarion makes the Troops slots of four Tactical Squads prime',
    veterans(forceWith(deathGuard, [], { 'warlord/Warlord#0': 'Mortarion', ...squads })),
    [],
  ],
  [
    'without Mortarion, only one of the Troops slots of four Tactical Squads is prime',
    veterans(forceWith(deathGuard, [], squads)),
    ['Tactical Squad: Combat Veterans needs a prime slot'],
  ],
  ['Jaghatai Khan allows a Land Raider Explorator in a Transport slot', explorators, []],
  [
    'in an Atramentar Hunt, Atramentar is the only prime advantage allowed',
    ['Atramentar', 'Combat Veterans'].reduce(
      (force, advantage, at) =>
        withChangedSlotFill(force, 'atramentar-hunt', `${HUNTERS}#${at}`, { advantage }),
      forceWith({ legion: 'night-lords', allegiance: 'traitor' }, ['atramentar-hunt'], {
        'primary/High Command#0': 'Praetor',
        [`atramentar-hunt/${HUNTERS}#0`]: 'Tartaros Terminator Squad',
        [`atramentar-hunt/${HUNTERS}#1`]: 'Cataphractii Terminator Squad',
      }),
    ),
    ['Cataphractii Terminator Squad: Combat Veterans is never under Atramentar Hunt'],
  ],
  [
    'all Daemons of an army must share one Ætheric Dominion, here that of Samus',
    withChangedSlotFill(
      forceWith({ legion: 'daemons-of-the-ruinstorm', allegiance: 'traitor' }, ['lord-of-war'], {
        'lord-of-war/Lord of War#0': 'Samus',
        'primary/Troops#0': 'Ruinstorm Lesser Daemons',
      }),
      'primary',
      'Troops#0',
      { config: { choices: { [dominions]: { 'Infernal Tempest': 1 } } } },
    ),
    ['an army’s Daemons must share one Ætheric Dominion; these have Encroaching Ruin, Infernal Tempest'],
  ],
  [
    'the units of a Taghmata Cohort must share one Faction Trait',
    forceWith({ legion: 'mechanicum' }, ['taghmata-cohort'], {
      'primary/Command#0': 'Arcuitor Magisterium',
      'taghmata-cohort/Support#0': 'Castellax Battle Maniple',
      'taghmata-cohort/Support#1': 'Tech-Thrall Covenant',
    }),
    ['Taghmata Cohort: its units must share one Faction Trait; these have Cybernetica, Lacrymaerta'],
  ],
  [
    'the units of an allied Mechanicum detachment must share one Faction Trait, too',
    withUnits(
      addDetachment(data, ultramarinesWithAllies('mechanicum', 'Arcuitor Magisterium'), 'tactical-support', {
        linkedTo: 'allied-1',
      }),
      {
        'tactical-support-1/Support#0': 'Castellax Battle Maniple',
        'tactical-support-1/Support#1': 'Tech-Thrall Covenant',
      },
      data,
    ),
    ['Tactical Support: its units must share one Faction Trait; these have Cybernetica, Lacrymaerta'],
  ],
  [
    'in an Armoured Phalanx, a Lord of War counts towards the points cap for Lords of War, and other tanks don’t',
    forceWith({ legion: 'imperialis-militia', pointsLimit: 1500 }, ['armoured-phalanx'], {
      'primary/High Command#0': 'Force Commander',
      'armoured-phalanx/Lord of War#0': 'Militia Baneblade Super-Heavy Battle Tank',
      'armoured-phalanx/Armour#0': 'Militia Leman Russ Tank',
    }),
    ['Warlord and Lords of War total 500, over the 375 (25%) cap'],
  ],
  [
    'in a Leviathan Armoured Fist, a Lord of War doesn’t count towards the points cap',
    forceWith({ legion: 'imperialis-militia', pointsLimit: 1500 }, ['leviathan-armoured-fist'], {
      'primary/High Command#0': 'Force Commander',
      'leviathan-armoured-fist/Lord of War#0': 'Militia Baneblade Super-Heavy Battle Tank',
    }),
    [],
  ],
])('%s', (_, force, issues) => {
  expect(rosterTotals(data, force).issues).toEqual(issues)
})

test('a printed list can be read back even if a unit is only allowed in its slot because of the Warlord', () => {
  const read = parseHH3List(data, hh3RosterToText(data, explorators))
  expect(read).toMatchObject({ issues: [], roster: { detachments: explorators.detachments } })
})

test('a provenance makes units and upgrades available to the Militia', () => {
  const militia = (subFaction?: string) =>
    testForce({ legion: 'imperialis-militia', ...(subFaction && { subFaction }) }, data)
  const offered = (force: HH3Roster) =>
    slotCandidates(data, force, 'primary', 'Transport#0').map((each) => each.unit.name)
  const survivors = militia('Survivors of the Dark Age')
  expect([offered(militia()), offered(survivors)].map((names) => names.includes('Rhino'))).toEqual([
    false,
    true,
  ])
  const rhino = data.factions
    .find(({ id }) => id === 'imperialis-militia')!
    .units.find(({ name }) => name === 'Rhino')!
  const mounted = fillSlot(data, survivors, 'primary', 'Transport#0', 'imperialis-militia', rhino.id)
  const verdict = (force: HH3Roster) => rosterTotals(data, force).issues
  expect(verdict(mounted)).toEqual([])
  // The exported text must include the provenance (`subFaction`).
  const { subFaction, detachments } = mounted
  expect(parseHH3List(data, hh3RosterToText(data, mounted))).toMatchObject({
    issues: [],
    roster: { subFaction, detachments: [{ fills: detachments[0]!.fills }, {}] },
  })
  const closed = 'Rhino: Survivors of the Dark Age armies only'
  expect(verdict({ ...mounted, subFaction: 'Warrior Elite' })).toContain(closed)

  const troop = unit('Command Troop')
  const [grenadiers, automata] = troop.upgrades!
  expect(unitCost(troop, { upgrades: { [grenadiers!.name]: true } }) - unitCost(troop)).toBe(8)
  const isOpen = (...subFactions: string[]) => upgradeOpen(automata!, { subFactions })
  expect([isOpen(), isOpen('Augmented Levy')]).toEqual([false, true])

  const config = { upgrades: { [automata!.name]: true as const } }
  const led = withUnits(militia('Augmented Levy'), { 'primary/Command#0': 'Command Troop' }, data)
  const mended = setFillConfig(led, 'primary', 'Command#0', config)
  expect(parseHH3List(data, hh3RosterToText(data, mended))!.roster.subFaction).toBe('Augmented Levy')
  expect(verdict({ ...mended, subFaction: 'Warrior Elite' })).toEqual([
    'Command Troop: Repair Automata: Augmented Levy armies only',
  ])
})

test('the weapons of a provenance are only offered to armies with that provenance, and a Force Commander allows a second provenance', () => {
  const troop = unit('Infantry Troop')
  const offered = (force: HH3Roster, detKey = 'primary') =>
    offeredGroups(troop, {}, offerCtxFor(data, force, detachmentIn(force, detKey)))
      .flatMap(({ choosable }) => choosable.map(({ name }) => name))
      .filter((name) => /^(?:Volkite caliver|Needle rifle|Arc rifle)$/.test(name))
  const militia = testForce({ legion: 'imperialis-militia', subFaction: 'Gene-crafted' }, data)
  expect(offered(militia)).toEqual(['Needle rifle'])
  const beside = (name: string, max: number) => toggledWithLimit(subFactionsOf(militia), name, max)
  expect(beside('Warrior Elite', 1)).toEqual(['Warrior Elite'])
  const both = setSubFaction(militia, ...beside('Armoury of Old Night', 2))
  expect(new Set(offered(both))).toEqual(new Set(['Needle rifle', 'Volkite caliver']))
  const alone = 'Armoury of Old Night needs Force Commander in the army'
  expect(rosterTotals(data, both).issues).toEqual([alone])

  const rabble = setSubFaction(militia, 'Debased Rabble')
  expect(rosterTotals(data, rabble).issues).toEqual(['Debased Rabble: traitor forces only'])

  const volkite = {
    choices: { [groupKeyOffering(troop, 'Militia Infantry', 'Volkite caliver')]: { 'Volkite caliver': 1 } },
  }
  const needle = {
    choices: { [groupKeyOffering(troop, 'Militia Infantry', 'Needle rifle')]: { 'Needle rifle': 1 } },
  }
  const manned = withUnits(
    both,
    {
      'primary/High Command#0': 'Force Commander',
      'primary/Troops#0': 'Infantry Troop',
      'primary/Troops#1': 'Infantry Troop',
    },
    data,
  )
  const armed = setFillConfig(
    setFillConfig(manned, 'primary', 'Troops#0', needle),
    'primary',
    'Troops#1',
    volkite,
  )
  expect(rosterTotals(data, armed).issues).toEqual([])
  const { subFaction, secondSubFaction } = armed
  for (const { issues, roster } of [
    parseHH3List(data, hh3RosterToText(data, armed))!,
    hh3ShareToImport(data, decodeHH3Share(encodeHH3Share(armed))!),
  ])
    expect([issues, roster]).toMatchObject([[], { subFaction, secondSubFaction }])
  const closed = 'Infantry Troop: Volkite caliver: Armoury of Old Night armies only'
  expect(rosterTotals(data, setSubFaction(armed, 'Gene-crafted')).issues).toEqual([closed])

  // The Militia in a household's army has a provenance of its own.
  const household = addDetachment(
    data,
    { ...emptyForceOf('questoris-familia'), subFaction: 'Questoris Imperialis' },
    'yeomanry-mesnie',
  )
  const ofMesnie = setDetSubFaction(household, 'yeomanry-mesnie-1', 'Arms of the Omnissiah')
  expect([household, ofMesnie].map((force) => offered(force, 'yeomanry-mesnie-1'))).toEqual([
    [],
    ['Arc rifle'],
  ])
})

test('a Shattered Legions force with too many Legions is reported', () => {
  const oaths = ['Iron Hands', 'Salamanders', 'Raven Guard', 'Ultramarines']
  const { issues } = rosterTotals(data, { ...emptyForceOf('shattered-legions'), oaths })
  expect(issues).toEqual(['Legions of the Force: at most 3'])
})

test('a Shattered Legions force that has chosen its Legions only has their armouries and heroes', () => {
  const offeredTo = (...oaths: string[]) => {
    const force = { ...emptyForceOf('shattered-legions'), oaths }
    const context = offerCtxFor(data, force, detachmentIn(force, 'primary'))
    const names = offeredGroups(unit('Praetor'), {}, context).flatMap(({ choosable }) =>
      choosable.map(({ name }) => name),
    )
    return ['Drakenscale', 'Trophies of Judgement'].filter((name) => names.includes(name))
  }
  expect(offeredTo('Salamanders', 'Raven Guard')).toEqual(['Drakenscale'])
  expect(offeredTo()).toHaveLength(2)

  const hasPolux = (...oaths: string[]) =>
    slotCandidates(data, { ...emptyForceOf('shattered-legions'), oaths }, 'primary', 'Command#0').some(
      (candidate) => candidate.unit.name === 'Alexis Polux',
    )
  expect([hasPolux('Imperial Fists'), hasPolux(), hasPolux('Salamanders')]).toEqual([true, true, false])
})

test('a Paladin of the Hekatonystika chooses his Order', () => {
  const advantage = data.forceSystem!.primeAdvantages.find(({ name }) =>
    name.startsWith('Paladin of the Hek'),
  )!
  const orders = (more: object) =>
    offeredGroups(unit('Centurion'), undefined, { legion: 'dark-angels', ...more })
      .filter(({ group }) => group.requiresOption === advantage.name)
      .map(({ choosable }) => choosable.length)
  expect([orders({}), orders({ advantage })]).toEqual([[], [6]])
})

test('a household’s knight can only make a vow that his rank allows, and that no other knight has made', () => {
  const [first, second] = ['Lord of War+#0', 'Lord of War+#1']
  const household = withUnits(
    { ...emptyForceOf('questoris-familia'), subFaction: 'Questoris Mendicant' },
    { [`primary/${first}`]: 'Knight Questoris', [`primary/${second}`]: 'Cerastus Knight Lancer' },
    data,
  )
  const vowing = (name: string, model: string, vow: string) => ({
    choices: { [groupKeyOffering(unit(name), model, vow)]: { [vow]: 1 } },
  })
  const sworn = setFillConfig(
    household,
    'primary',
    first,
    vowing('Knight Questoris', 'Questoris Knight', 'Vow of Belligerence'),
  )
  const issuesOf = (force: HH3Roster) =>
    rosterTotals(data, force).issues.filter((issue) => issue.includes('Vow of'))
  const again = vowing('Cerastus Knight Lancer', 'Knight Lancer', 'Vow of Belligerence')
  expect(issuesOf(sworn)).toEqual([])
  expect(issuesOf(setFillConfig(sworn, 'primary', second, again))).toEqual([
    'an army may include only one model with Vow of Belligerence, and this one has 2',
  ])
  expect(issuesOf({ ...sworn, subFaction: 'Questoris Imperialis' })).toHaveLength(1)
  expect(issuesOf(setFillAdvantage(sworn, 'primary', first, 'Scion Uhlan'))).toHaveLength(1)
})

test('a Titan without weapons isn’t legal, and its slot is reported', () => {
  const force = withUnits(emptyForceOf('legio-titanicus'), { 'primary/Lord of War#0': 'Warlord Titan' }, data)
  expect(rosterTotals(data, force).issues).toContain('Warlord Titan: Arm weapons: choose 2')
  expect(unarmedUnits(data, force)).toMatchObject([{ detKey: 'primary', slotKey: 'Lord of War#0' }])
  const key = groupKeyOffering(unit('Warlord Titan'), 'Warlord Titan', 'Mori quake cannon')
  const config = { choices: { [key]: { 'Mori quake cannon': 2 } } }
  expect(unarmedUnits(data, withChangedSlotFill(force, 'primary', 'Lord of War#0', { config }))).toEqual([])
})
