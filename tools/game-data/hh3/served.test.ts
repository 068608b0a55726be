import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { powersIn, powersOffered, powersPrinted } from '@/hh3/battle/powers'
import { focusWillpower } from '@/hh3/battle/psychic'
import { armyReactionCards, unitReactionRefusal } from '@/hh3/battle/reactions'
import { newCondition } from '@/hh3/battle/statuses'
import { isVehicleUnit } from '@/hh3/battle/unitModels'
import { battleUnits } from '@/hh3/battle/units'
import { armourProfiles, totalHullPoints } from '@/hh3/battle/vehicles'
import type { HH3Data, HH3OptionGroup, HH3Unit } from '@/hh3/data/records'
import { modelsAsWorn, modelsInForce } from '@/hh3/datasheets/profiles'
import { primeAdvantageBlock, setFillAdvantage } from '@/hh3/lists/advantages'
import { validateConfig } from '@/hh3/lists/configChecks'
import { allowance } from '@/hh3/lists/credits'
import { addDetachment, availableDetachments } from '@/hh3/lists/detachments'
import { gateIssues } from '@/hh3/lists/fillChecks'
import { newHH3Roster, setFillConfig, unitOfFill } from '@/hh3/lists/force'
import { type HH3OfferContext, offerCtxFor, upgradeOpen } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { setDetSubFaction, setSubFaction, subFactionsOf, toggled } from '@/hh3/lists/muster'
import { migrateNames } from '@/hh3/lists/nameChanges'
import { offeredGroups, unarmedIssues } from '@/hh3/lists/offers'
import { groupKeyOf, upgradeGroupKeyOf } from '@/hh3/lists/optionGroups'
import { isArmy } from '@/hh3/lists/pack'
import type { HH3FillConfig, HH3Roster } from '@/hh3/lists/records'
import { rosterTotals, unarmedUnits } from '@/hh3/lists/rosterTotals'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { SIRE_RULES } from '@/hh3/lists/ruleTables'
import { alliedLists, fillSlot, slotCandidates } from '@/hh3/lists/slotFilling'
import { slotRestrictionAllows } from '@/hh3/lists/slots'
import { unitCost } from '@/hh3/lists/unitCost'
import { hh3RosterToText } from '@/hh3/sharing/listText'
import { parseHH3List } from '@/hh3/sharing/readListText'
import { decodeHH3Share, encodeHH3Share, hh3ShareToImport } from '@/hh3/sharing/shareCode'
import { detachmentIn, fillIn, testForce, withUnits } from '@/hh3/testing/forces'
import {
  collectHH3DefenderModels,
  collectHH3Weapons,
  hh3AttackerFrom,
  hh3DefenderFrom,
} from '@/hh3/threat/weapons'
import { packBreaches } from './check.ts'
import { keepPlaces } from './places.ts'
import { data, keyOffering, ownForce, served, unit, units, withFill } from './testing/served.ts'
import { weaponsIn } from './texts.ts'

test('the pack that is served is whole, and is the one that its manifest announces', () => {
  const text = served('hh3.json')
  const { sha256, bytes, schemaVersion } = JSON.parse(served('hh3-manifest.json'))
  expect({ sha256, bytes, schemaVersion }).toEqual({
    sha256: createHash('sha256').update(text).digest('hex'),
    bytes: Buffer.byteLength(text),
    schemaVersion: 4,
  })
  expect(bytes).toBeLessThan(6_000_000)
  expect(packBreaches(data)).toEqual([])
})

test.each([
  ['Tactical Squad', {}, 100],
  ['Tactical Squad', { Legionary: 19 }, 200],
  ['Tarantula Battery', {}, 45],
  ['Spartan Assault Tank', {}, 400],
  ['Mortarion', {}, 425],
  ['Thallax Cohort', { Thallax: 5, 'Thallax Praetorian': 1 }, 130],
])('%s with %o costs %i points', (name, modelCounts, points) => {
  expect(unitCost(unit(name), { modelCounts })).toBe(points)
})

test('a restricted slot takes the units that are meant, and no others', () => {
  const host = data.forceSystem?.detachments.find(({ id }) => id === 'the-host-of-destruction')
  const [slot] = host?.slots ?? []
  const elites = units.filter(({ roles }) => roles.includes('Elites'))
  const taken = elites.filter((each) => slotRestrictionAllows(each, slot?.restriction))
  expect(taken.map(({ name }) => name)).toEqual(['Myrmidon Secutor Host', 'Myrmidon Destructor Host'])
})

test('what an option offers further is a choice of its own', () => {
  const groups = unit('Ruinstorm Daemon Hierarch').models[0]?.weaponGroups ?? []
  const disciplines = groups.find(({ requiresOption }) => requiresOption === 'Putrid Corruption')
  expect(disciplines?.options).toMatchObject([{ name: 'Biomancy', points: 20 }])
  // Any pistol of the Militia leaves a hand for a blade.
  const [sergeant] = unit('Infantry Troop').models
  const blades = sergeant!.weaponGroups!.filter(({ options }) =>
    options.some(({ name }) => name === 'Chainaxe'),
  )
  expect(blades.map(({ requiresOption }) => requiresOption)).toContain('Laspistol')
})

test('each rule that is printed on a weapon or a unit opens a text', () => {
  const silent = units.flatMap(({ name, rules }) =>
    rules
      .filter(({ kind, description }) => kind !== 'trait' && !description)
      .map((rule) => [name, rule.name]),
  )
  expect(silent).toEqual([])
  const breaching = data.weaponRules?.filter(({ name }) => name === 'Breaching')
  expect(breaching).toMatchObject([{ kind: 'special', text: expect.stringContaining('AP 2') }])
})

test('what the sources tell of a unit by a category alone is among its traits and rules', () => {
  const told = (name: string) => unit(name).rules.map((rule) => rule.name)
  expect(told('Magnus the Red')).toEqual(
    expect.arrayContaining(['Psyker', 'Master of the Legion', '[Legiones Astartes]']),
  )
  expect(told('Delegatus In Terminator Armour')).toContain('Consul-Delegatus')
  expect(told('Excindio Battle-automata')).not.toContain('[Legiones Astartes]')
  // What he gains for a while by Void Commander is no rule of his own.
  expect(told('Alexis Polux')).not.toContain('Feel No Pain (5+)')
})

test('the datasheet of a Psyker tells the powers that it has, and those of the disciplines that it can take', () => {
  const told = (name: string) => powersPrinted(data, unit(name)).rules.map((rule) => rule.name)
  expect(told('Magnus the Red')).toEqual(expect.arrayContaining(['Fated Shots', 'Clarity']))
  expect(told('Zardu Layak')).toEqual(['Breach the Veil', 'Soul Binding'])

  const force = fielding({ legion: 'thousand-sons', allegiance: 'traitor' }, [], {
    'primary/High Command#0': 'Ahzek Ahriman',
  })
  const [detachment] = force.detachments
  const [fill] = detachment!.fills
  const seat = { data, force, detachment: detachment!, fill: fill!, unit: unit('Ahzek Ahriman') }
  const { rules, gambits } = powersIn(seat)
  expect(rules).toContainEqual(expect.objectContaining({ name: 'Tranquillity', source: 'Thaumaturgy' }))
  expect(gambits.map(({ name }) => name)).toEqual(['Every Strike Foreseen'])

  const offered = powersOffered(data, unit('Librarian'), 'ultramarines')
  expect(offered.map(({ when }) => when.option)).toEqual([
    'Biomancy',
    'Divination',
    'Telepathy',
    'Thaumaturgy',
  ])
})

test('a mount decides which rules its rider has, and their values', () => {
  const force = newHH3Roster(data, { name: 'Riders', legion: 'ultramarines', allegiance: 'loyalist' })
  const rider = unit('Mounted Centurion')
  const place = { slotKey: 'Command#0', role: 'Command', prime: false, factionId: 'legiones-astartes' }
  const group = rider.models[0]!.weaponGroups!.findIndex(({ name }) => name === 'Mount')
  const rulesWith = (picks: Record<string, number>) => {
    const config = { choices: { [groupKeyOf(rider.models[0]!.name, group)]: picks } }
    const fill = { ...place, unitId: rider.id, config }
    const rules = effectiveRules({ data, force, detachment: force.detachments[0]!, fill, unit: rider })
    return rules.map(({ name }) => name).filter((name) => /^(?:Bulky|Deep Strike|Outflank)/.test(name))
  }
  expect(rulesWith({})).toEqual(['Bulky (2)', 'Outflank'])
  expect(rulesWith({ 'Scimitar Jetbike': 1 }).sort()).toEqual(['Bulky (3)', 'Deep Strike'])
})

/** A pack of one model, with a group for each of these names: "May take: Vexilla" offers a vexilla. */
const packOf = (...groups: string[]): HH3Data => ({
  id: 'hh3',
  factions: [
    {
      id: 'list',
      name: 'List',
      units: [
        {
          id: 'squad',
          name: 'Squad',
          roles: ['Troops'],
          rules: [],
          models: [
            {
              name: 'One',
              weaponGroups: groups.map((group) => {
                const [name = '', option = 'Bolter'] = group.split(': ')
                return { name, options: [{ name: option }] }
              }),
            },
          ],
        },
      ],
    },
  ],
})

test.each([
  [
    ['First', 'Gone', 'Last'],
    ['New', 'Last', 'First'],
    ['First: Bolter', 'Gone: closed', 'Last: Bolter', 'New: Bolter'],
  ],
  [
    ['May take: Vexilla'],
    ['May take: Phosphex shells', 'May take: Vexilla'],
    ['May take: Vexilla', 'May take: Phosphex shells'],
  ],
])(
  'groups keep their places in the next pack, and those that are gone stay closed: %j',
  (before, now, kept) => {
    const [squad] = keepPlaces(packOf(...before), packOf(...now)).factions[0]!.units
    const told = ({ name, gateUnresolved, options: [option] }: HH3OptionGroup) =>
      `${name}: ${gateUnresolved ? 'closed' : option?.name}`
    expect(squad!.models[0]!.weaponGroups!.map(told)).toEqual(kept)
  },
)

test('every list can be a force of its own, but for assassins and abominations, who serve in others', () => {
  const serving = data.factions.map(({ id }) => id).filter((id) => !isArmy(data, id))
  expect(serving).toEqual(['divisio-assassinorum', 'cults-abominatio'])
})

test.each([
  ["Lion El'Johnson", 'loyalist'],
  ['Cassian Dracos Reborn', 'loyalist'],
  ['Samus', 'traitor'],
  ['Praetor', undefined],
])('%s fights for: %s', (name, cause) => {
  expect(unit(name).allegiance).toBe(cause)
})

test.each([
  ['Praevian', 'Master of Automata'],
  ['Constantin Valdor', 'Deep Strike'],
  ['Centurion in Saturnine Terminator Armour', 'Officer of the Line (2)'],
])('%s has %s from what it always carries', (name, rule) => {
  expect(unit(name).rules.map((each) => each.name)).toContain(rule)
})

test('whom a household of knights takes in has its trait, and not that of another army', () => {
  const household = data.factions.find(({ id }) => id === 'questoris-familia')!
  const armies = ['[Questoris Familia]', 'Cybernetica', 'Imperialis Militia', 'Solar Auxilia']
  const traits = household.units.map(({ rules }) =>
    armies.filter((trait) => rules.some((rule) => rule.name === trait)),
  )
  expect(traits).toEqual(household.units.map(() => ['[Questoris Familia]']))
})

test.each([
  ['Militia Industrial Rig', 'Auto-Repair', []],
  ["Cor'bax Utterblight", 'Feel No Pain', ['Feel No Pain (5+)']],
  ['Caladius Grav-Tank', 'Deep Strike', ['Deep Strike']],
])('%s: %s as all of its models have it', (name, rule, told) => {
  const names = unit(name).rules.map((each) => each.name)
  expect(names.filter((each) => each.startsWith(rule))).toEqual(told)
})

test('a Terminator has one list for each of his weapons, and a pair of claws takes the place of both', () => {
  const squad = unit('Cataphractii Terminator Squad')
  const place = (option: string) => keyOffering(squad, 'Cataphractii Terminator', option)
  expect(place('Thunder hammer')).not.toBe(place('Combi-melta'))
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  const hammers = { [place('Thunder hammer')]: { 'Thunder hammer': 5 } }
  expect(validateConfig(squad, { choices: hammers })).toHaveLength(1)
  expect(carried({ [place('Pair of lightning claws')]: { 'Pair of lightning claws': 1 } })).toEqual([
    '3 Volkite charger',
    '3 Power sword',
    '1 Pair of lightning claws',
  ])
})

/** How many detachments of a name a force may add, one after the other, or an allied contingent of it. */
function addable(force: HH3Roster, name: string, forAlly?: string): number {
  const def = availableDetachments(data, force, { forAlly }).find((each) => each.name === name)
  return def ? 1 + addable(addDetachment(data, force, def.id, { linkedTo: forAlly }), name, forAlly) : 0
}

test('a detachment says which missions it is for', () => {
  const { detachments } = data.forceSystem!
  expect(detachments.flatMap(({ name, missions }) => (missions ? `${name}: ${missions}` : []))).toEqual([
    'Leviathan Armoured Fist: Leviathan',
    'Leviathan Bastion of Fire: Leviathan',
    'Armoured Command Squadron Detachment: Armoured Spearhead',
  ])
})

test('an Archmagos opens the detachment of his own trait alone', () => {
  const bare = testForce({ legion: 'mechanicum' }, data)
  const led = withUnits(bare, { 'primary/High Command#0': 'Archmagos' }, data)
  expect(addable(led, 'Crux of Judgement')).toBe(0)
  const malagra = withFill(led, 'primary', 'High Command#0', {
    config: { choices: { 'Archmagos#0': { Malagra: 1 } } },
  })
  expect(['Crux of Judgement', 'The Heart of Power'].map((name) => addable(malagra, name))).toEqual([1, 0])
  const crux = withUnits(
    addDetachment(data, malagra, 'crux-of-judgement'),
    { 'crux-of-judgement-1/Command - Arcuitor Magisterium Only#0': 'Arcuitor Magisterium' },
    data,
  )
  expect(allowance(data, crux).rawAux).toBe(0)
})

test('a Magos can have the prime advantage of the trait that he has chosen', () => {
  const led = fielding({ legion: 'mechanicum' }, [], { 'primary/Command+#0': 'Magos' })
  const lacrymaerta = withFill(led, 'primary', 'Command+#0', {
    config: { choices: { 'Magos#0': { Lacrymaerta: 1 } } },
  })
  const specimens = data.forceSystem!.primeAdvantages.find(({ name }) => name === 'Prime Specimens')!
  const blocks = [led, lacrymaerta].map((force) => {
    const seat = { detachment: detachmentIn(force, 'primary'), fill: fillIn(force, 'primary', 'Command+#0') }
    return primeAdvantageBlock({ data, force, unit: unit('Magos'), ...seat }, specimens)
  })
  expect(blocks).toEqual(['Lacrymaerta units only', undefined])
})

test('an army has one Hetaeron Guard, and one more with a Tribune', () => {
  const places = { 'primary/Command+#0': 'Shield Captain', 'primary/Troops+#0': 'Custodian Guard Sodality' }
  const issues = (leader: Record<string, string>) => {
    const fielded = withUnits(ownForce('legio-custodes'), { ...places, ...leader }, data)
    const guards = ['Command+#0', 'Troops+#0'].reduce(
      (force, slotKey) => withFill(force, 'primary', slotKey, { advantage: 'Hetaeron Guard' }),
      fielded,
    )
    return rosterTotals(data, guards).issues
  }
  expect(issues({})).toContain('Shield Captain: Hetaeron Guard is already taken in this army')
  expect(issues({ 'primary/High Command#0': 'Tribune' })).toEqual([])
})

test('a doctrine opens two Tercios for a Command Section, for what one costs elsewhere', () => {
  const force = (subFaction: string) =>
    withUnits(
      testForce({ legion: 'solar-auxilia', subFaction }, data),
      { 'primary/Command#0': 'Veletaris Command Section' },
      data,
    )
  expect(addable(force('Siege Pattern Cohort'), 'Veletaris Tercio')).toBe(1)
  const solar = force('Solar Pattern Cohort')
  expect(addable(solar, 'Veletaris Tercio')).toBe(2)
  const both = ['', ''].reduce((each) => addDetachment(data, each, 'veletaris-tercio'), solar)
  expect(allowance(data, both).rawAux).toBe(0)
  expect(addable(force('Iron Pattern Cohort'), 'Iron Tercio')).toBe(1)
})

/** An army of Ultramarines with allies, whom one of their officers leads. */
const withAllies = (legion: string, leader: string): HH3Roster =>
  withUnits(
    addDetachment(data, ownForce('ultramarines'), 'allied', { legion }),
    { 'allied-1/Command#0': leader },
    data,
  )

test('the doctrine of an allied cohort opens its Tercios, too', () => {
  const allies = withAllies('solar-auxilia', 'Line Command Section')
  const tercios = (doctrine: string, name: string) =>
    addable(setDetSubFaction(allies, 'allied-1', doctrine), name, 'allied-1')
  expect(tercios('Iron Pattern Cohort', 'Iron Tercio')).toBe(1)
  expect(tercios('Ultima Pattern Cohort', 'Iron Tercio')).toBe(0)
  expect(tercios('Ultima Pattern Cohort', 'Infantry Tercio')).toBe(2)
})

test('a household has a Talon for each Scion Aspirant, and one by its paradigm', () => {
  const knights = withUnits(
    { ...ownForce('questoris-familia'), subFaction: 'Questoris Mendicant' },
    { 'primary/Lord of War+#0': 'Knight Questoris' },
    data,
  )
  expect(addable(knights, 'Armiger Talon')).toBe(1)
  const scion = withFill(knights, 'primary', 'Lord of War+#0', { advantage: 'Scion Aspirant' })
  expect(addable(scion, 'Armiger Talon')).toBe(2)
  const lords = withUnits(
    addDetachment(data, knights, 'knight-lord-of-war'),
    { 'knight-lord-of-war-1/Lord of War#0': 'Knight Questoris' },
    data,
  )
  const ranked = withFill(lords, 'knight-lord-of-war-1', 'Lord of War#0', { advantage: 'Preceptor' })
  const twice = withFill(ranked, 'primary', 'Lord of War+#0', { advantage: 'Preceptor' })
  const ofRanks = (force: HH3Roster) =>
    rosterTotals(data, force).issues.filter((issue) => issue.includes('Preceptor'))
  expect(ofRanks(ranked)).toEqual([])
  expect(new Set(ofRanks(twice))).toEqual(
    new Set(['Knight Questoris: Preceptor is already taken in this army']),
  )
})

test.each([
  ['word-bearers', 'Daemonic Manifestation', 'Erebus', 'Herald', 2],
  ['imperialis-militia', 'Militia Daemonic Manifestation', 'Force Commander', 'Rogue Psyker', 2],
  ['imperialis-militia', 'Militia Daemonic Manifestation', 'Force Commander', 'Discipline Master Cadre', 0],
])('in an army of the %s, %s is there for %s and %s: %i', (legion, name, leader, officer, times) => {
  const led = { 'primary/High Command#0': leader, 'primary/Command#0': officer }
  expect(addable(fielding({ legion, allegiance: 'traitor' }, [], led), name)).toBe(times)
})

test.each([
  ['The Hammer of Olympia', 'iron-warriors', 'Warsmith', 'High Command#0'],
  ['Planetfall Speartip', 'dark-angels', 'Master of Descent', 'Command#0'],
])('%s is unlocked by the %s’ %s in the primary detachment, not in an Officer Cadre', (...row) => {
  const [name, legion, opener, slotKey] = row
  const { id } = data.forceSystem!.detachments.find((def) => def.name === name)!
  const issuesWith = (place: string) =>
    rosterTotals(data, fielding({ legion }, ['officer-cadre', id], { [place]: opener })).issues
  const locked = `${name} is no longer unlocked by anything in the force`
  expect(issuesWith(`primary/${slotKey}`)).not.toContain(locked)
  expect(issuesWith('officer-cadre/Command+#0')).toContain(locked)
})

test('in disgrace every slot is prime for a Petty Warlord, who earns a detachment', () => {
  const sworn = testForce({ legion: 'blackshields', oaths: ['In Disgrace all are Equal'] }, data)
  const squad = withUnits(sworn, { 'primary/Troops#0': 'Tactical Squad' }, data)
  const led = withFill(squad, 'primary', 'Troops#0', { advantage: 'Petty Warlord' })
  expect(rosterTotals(data, led).issues).toEqual([])
  expect(allowance(data, led).auxAvailable).toBe(1)
  const veterans = withFill(squad, 'primary', 'Troops#0', { advantage: 'Combat Veterans' })
  expect(rosterTotals(data, veterans).issues).toEqual([
    'Tactical Squad: Combat Veterans is never under In Disgrace all are Equal',
  ])
})

test('the rule of each Primarch for Troops is known, and names units that there are', () => {
  const printed = units.flatMap(({ rules }) => rules.filter(({ name }) => /^Sire of /.test(name)))
  expect(SIRE_RULES.map(({ rule }) => rule).sort()).toEqual(printed.map(({ name }) => name).sort())
  const named = SIRE_RULES.flatMap((row) => [
    ...(row.units ?? []),
    ...Object.keys(row.among ?? {}),
    ...(row.inTransports ?? []),
  ])
  expect(named.filter((name) => !unit(name))).toEqual([])
})

/** A force with these detachments beside its own two, each named by its id, and with units in them. */
function fielding(fields: Partial<HH3Roster>, added: string[], fielded: Record<string, string>): HH3Roster {
  const force = testForce(fields, data)
  const more = added.map((defId) => ({ key: defId, defId, fills: [] }))
  return withUnits({ ...force, detachments: [...force.detachments, ...more] }, fielded, data)
}
const squads = Object.fromEntries(
  ['Troops#0', 'Troops#1', 'Troops#2', 'Troops+#0'].map((slotKey) => [
    `primary/${slotKey}`,
    'Tactical Squad',
  ]),
)
const explorators = fielding({ legion: 'white-scars' }, [], {
  'warlord/Warlord#0': 'Jaghatai Khan',
  ...squads,
  'primary/Transport#0': 'Land Raider Explorator',
})
const deathGuard = { legion: 'death-guard', allegiance: 'traitor' } as const
const dominions = keyOffering(unit('Ruinstorm Lesser Daemons'), 'Lesser Daemons', 'Infernal Tempest')
const veterans = (force: HH3Roster) =>
  withFill(force, 'primary', 'Troops#0', { advantage: 'Combat Veterans' })

test.each<[string, HH3Roster, string[]]>([
  [
    'Mortarion makes the Troops slots of four Tactical Squads prime',
    veterans(fielding(deathGuard, [], { 'warlord/Warlord#0': 'Mortarion', ...squads })),
    [],
  ],
  [
    'without him one of them is',
    veterans(fielding(deathGuard, [], squads)),
    ['Tactical Squad: Combat Veterans needs a prime slot'],
  ],
  ['the Khan takes Explorators along', explorators, []],
  [
    'Daemons have one dominion, that of Samus here',
    withFill(
      fielding({ legion: 'daemons-of-the-ruinstorm', allegiance: 'traitor' }, ['lord-of-war'], {
        'lord-of-war/Lord of War#0': 'Samus',
        'primary/Troops#0': 'Ruinstorm Lesser Daemons',
      }),
      'primary',
      'Troops#0',
      { config: { choices: { [dominions]: { 'Infernal Tempest': 1 } } } },
    ),
    ['all Daemons of an army share one Ætheric Dominion, and these have Encroaching Ruin, Infernal Tempest'],
  ],
  [
    'a cohort of the Mechanicum has one trait, the primary detachment any',
    fielding({ legion: 'mechanicum' }, ['taghmata-cohort'], {
      'primary/Command#0': 'Arcuitor Magisterium',
      'taghmata-cohort/Support#0': 'Castellax Battle Maniple',
      'taghmata-cohort/Support#1': 'Tech-Thrall Covenant',
    }),
    ['Taghmata Cohort: all its units share one Faction Trait, and these have Cybernetica, Lacrymaerta'],
  ],
  [
    'so have the cohorts of allies',
    withUnits(
      addDetachment(data, withAllies('mechanicum', 'Arcuitor Magisterium'), 'tactical-support', {
        linkedTo: 'allied-1',
      }),
      {
        'tactical-support-1/Support#0': 'Castellax Battle Maniple',
        'tactical-support-1/Support#1': 'Tech-Thrall Covenant',
      },
      data,
    ),
    ['Tactical Support: all its units share one Faction Trait, and these have Cybernetica, Lacrymaerta'],
  ],
  [
    'a Lord of War counts in an Armoured Phalanx, too, and its tanks don’t',
    fielding({ legion: 'imperialis-militia', pointsLimit: 1500 }, ['armoured-phalanx'], {
      'primary/High Command#0': 'Force Commander',
      'armoured-phalanx/Lord of War#0': 'Militia Baneblade Super-Heavy Battle Tank',
      'armoured-phalanx/Armour#0': 'Militia Leman Russ Tank',
    }),
    ['Warlord and Lords of War total 500, over the 375 (25%) cap'],
  ],
  [
    'in a Leviathan Armoured Fist it doesn’t',
    fielding({ legion: 'imperialis-militia', pointsLimit: 1500 }, ['leviathan-armoured-fist'], {
      'primary/High Command#0': 'Force Commander',
      'leviathan-armoured-fist/Lord of War#0': 'Militia Baneblade Super-Heavy Battle Tank',
    }),
    [],
  ],
])('%s', (_, force, issues) => {
  expect(rosterTotals(data, force).issues).toEqual(issues)
})

test('an Artillery Division has no Medicae, and a force that was stored with them says so', () => {
  const stored = fielding({ legion: 'imperialis-militia' }, ['artillery-division'], {
    'primary/High Command#0': 'Force Commander',
    'artillery-division/Support#0': 'Rapier Troop',
  })
  const medicae = withFill(stored, 'artillery-division', 'Support#0', { unitId: unit('Militia Medicae').id })
  expect(rosterTotals(data, stored).issues).toEqual([])
  expect(rosterTotals(data, medicae).issues).toEqual([
    expect.stringMatching('Militia Medicae does not satisfy Fire Support Troop or'),
  ])
})

test('a printed list is read with the slots that its Warlord opens', () => {
  const read = parseHH3List(data, hh3RosterToText(data, explorators))
  expect(read).toMatchObject({ issues: [], roster: { detachments: explorators.detachments } })
})

test('a unit that one detachment alone has room for is offered there, and nowhere else', () => {
  const force = fielding({ legion: 'solar-auxilia' }, ['iron-tercio'], {})
  const offered = (detKey: string, slotKey: string) =>
    slotCandidates(data, force, detKey, slotKey).map((each) => each.unit.name)
  expect(offered('primary', 'Troops#0')).toEqual(['Lasrifle Section'])
  expect(offered('iron-tercio', 'Troops - Tech-Priest unit only#0')).toContain('Tech-Priest')
})

test('a Titan is a vehicle, in battle as in the simulator', () => {
  const warhound = unit('Warhound Titan')
  expect([isVehicleUnit(warhound), totalHullPoints(warhound)]).toEqual([true, 36])
  const legs = { model: 'Warhound Titan (Legs)', front: '14', rear: '14', hp: 10 }
  expect(armourProfiles(warhound).at(-1)).toMatchObject(legs)
  const [gun] = collectHH3Weapons(warhound)
  expect(hh3AttackerFrom(gun, 1)).toEqual({ models: 1, bs: 3 })
  const part = collectHH3DefenderModels(warhound).at(-1)
  expect(part?.name).toBe(legs.model)
  expect(hh3DefenderFrom(part, 'Rear', '-', 1)).toMatchObject({ kind: 'vehicle', av: 14, hp: 10 })
})

test('a Titan fires with the Ballistic Skill of its crew', () => {
  const reaver = unit('Reaver Titan')
  const choices = { [keyOffering(reaver, 'Reaver Titan', 'Majoris')]: { Majoris: 1 } }
  const models = modelsAsWorn(reaver, { choices })
  expect(armourProfiles({ ...reaver, models }).map(({ bs }) => bs)).toEqual(['-', '5', '5', '-'])
})

test('the Thousand Sons have 1 more Willpower than is printed, on their datasheets and in battle', () => {
  const psykers = fielding({ legion: 'thousand-sons', allegiance: 'traitor' }, [], {
    'primary/High Command#0': 'Ahzek Ahriman',
    'primary/Command#0': 'Librarian',
  })
  expect(['Ahzek Ahriman', 'Librarian'].map((name) => focusWillpower(unit(name)))).toEqual([9, 9])
  expect(battleUnits(data, psykers, 0).map((row) => focusWillpower(row.unit))).toEqual([10, 10])
  const [detachment] = psykers.detachments
  const sheets = detachment!.fills.map((fill) =>
    modelsInForce({ data, force: psykers, detachment: detachment!, fill, unit: unitOfFill(data, fill)! }),
  )
  expect(sheets.map(([model]) => model!.statline!.WP)).toEqual(['10', '10'])
})

test('whoever fights as Thousand Sons can nullify a psychic power; transports have no mind for it', () => {
  const canNullify = (legion: string, place: string, name: string) => {
    const force = fielding({ legion }, [], { [`primary/${place}#0`]: name })
    return armyReactionCards(data, force).some(({ reaction }) => reaction.name === 'Nullify')
  }
  expect(canNullify('thousand-sons', 'Troops', 'Tactical Squad')).toBe(true)
  expect(canNullify('thousand-sons', 'Transport', 'Rhino')).toBe(false)
  expect(canNullify('ultramarines', 'Troops', 'Tactical Squad')).toBe(false)
})

test.each([
  ['Lorgar, a Psyker', 'word-bearers', 'warlord/Warlord#0', 'Lorgar Aurelian'],
  ['Jenetia Krole, who is deaf to the warp', 'anathema-psykana', 'primary/High Command#0', 'Jenetia Krole'],
])('%s, can nullify a psychic power', (_, legion, slot, name) => {
  const { allegiance } = unit(name)
  const force = fielding({ legion, allegiance }, [], { [slot]: name })
  const card = armyReactionCards(data, force).find(({ reaction }) => reaction.name === 'Nullify')
  const [row] = battleUnits(data, force, 0)
  expect(unitReactionRefusal(card!.reaction, { ...row!, name, condition: newCondition() })).toBeUndefined()
})

test('the Inductii of the Iron Hands react as if they had a medic, those of others do not', () => {
  const canHeal = (legion: string) => {
    const squad = `${legion}-inductii-squad`
    const force = fillSlot(data, ownForce(legion), 'primary', 'Troops#0', legion, squad)
    const card = armyReactionCards(data, force).find(({ reaction }) => reaction.name === 'Medic!')
    const [row] = battleUnits(data, force, 0)
    return card && !unitReactionRefusal(card.reaction, { ...row!, condition: newCondition() })
  }
  expect(canHeal('iron-hands')).toBe(true)
  expect(canHeal('dark-angels')).toBeUndefined()
})

test('allies are lists that can field a unit', () => {
  const allied = data.forceSystem!.detachments.find(({ kind }) => kind === 'allied')!
  const lists = alliedLists(data, ownForce('ultramarines'), allied).map(({ id }) => id)
  expect(lists).toContain('solar-auxilia')
  expect(lists).not.toContain('divisio-assassinorum')
})

test('a provenance opens units and upgrades to the Militia', () => {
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
  // A printed list tells its provenance by its units alone.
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

test('weapons of a provenance are offered under it alone, and a Force Commander brings a second one', () => {
  const troop = unit('Infantry Troop')
  const offered = (force: HH3Roster, detKey = 'primary') =>
    offeredGroups(troop, {}, offerCtxFor(data, force, detachmentIn(force, detKey)))
      .flatMap(({ choosable }) => choosable.map(({ name }) => name))
      .filter((name) => /^(?:Volkite caliver|Needle rifle|Arc rifle)$/.test(name))
  const militia = testForce({ legion: 'imperialis-militia', subFaction: 'Gene-crafted' }, data)
  expect(offered(militia)).toEqual(['Needle rifle'])
  const beside = (name: string, max: number) => toggled(subFactionsOf(militia), name, max)
  expect(beside('Warrior Elite', 1)).toEqual(['Warrior Elite'])
  const both = setSubFaction(militia, ...beside('Armoury of Old Night', 2))
  expect(new Set(offered(both))).toEqual(new Set(['Needle rifle', 'Volkite caliver']))
  const alone = 'Armoury of Old Night needs Force Commander in the army'
  expect(rosterTotals(data, both).issues).toEqual([alone])

  const rabble = setSubFaction(militia, 'Debased Rabble')
  expect(rosterTotals(data, rabble).issues).toEqual(['Debased Rabble: traitor forces only'])

  const volkite = {
    choices: { [keyOffering(troop, 'Militia Infantry', 'Volkite caliver')]: { 'Volkite caliver': 1 } },
  }
  const needle = {
    choices: { [keyOffering(troop, 'Militia Infantry', 'Needle rifle')]: { 'Needle rifle': 1 } },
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
    { ...ownForce('questoris-familia'), subFaction: 'Questoris Imperialis' },
    'yeomanry-mesnie',
  )
  const ofMesnie = setDetSubFaction(household, 'yeomanry-mesnie-1', 'Arms of the Omnissiah')
  expect([household, ofMesnie].map((force) => offered(force, 'yeomanry-mesnie-1'))).toEqual([
    [],
    ['Arc rifle'],
  ])
})

test('shattered Legions have the armouries and heroes of their own survivors', () => {
  const offeredTo = (...oaths: string[]) => {
    const force = { ...ownForce('shattered-legions'), oaths }
    const context = offerCtxFor(data, force, detachmentIn(force, 'primary'))
    const names = offeredGroups(unit('Praetor'), {}, context).flatMap(({ choosable }) =>
      choosable.map(({ name }) => name),
    )
    return ['Drakenscale', 'Trophies of Judgement'].filter((name) => names.includes(name))
  }
  expect(offeredTo('Salamanders', 'Raven Guard')).toEqual(['Drakenscale'])
  expect(offeredTo()).toHaveLength(2)

  const hasPolux = (...oaths: string[]) =>
    slotCandidates(data, { ...ownForce('shattered-legions'), oaths }, 'primary', 'Command#0').some(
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

test('a knight of a household makes a vow that his rank allows, and nobody else makes the same', () => {
  const [first, second] = ['Lord of War+#0', 'Lord of War+#1']
  const household = withUnits(
    { ...ownForce('questoris-familia'), subFaction: 'Questoris Mendicant' },
    { [`primary/${first}`]: 'Knight Questoris', [`primary/${second}`]: 'Cerastus Knight Lancer' },
    data,
  )
  const vowing = (name: string, model: string, vow: string) => ({
    choices: { [keyOffering(unit(name), model, vow)]: { [vow]: 1 } },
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

test('a Titan without weapons isn’t legal, and its issue leads to it', () => {
  const force = withUnits(ownForce('legio-titanicus'), { 'primary/Lord of War#0': 'Warlord Titan' }, data)
  expect(rosterTotals(data, force).issues).toContain('Warlord Titan: Arm weapons: choose 2')
  expect(unarmedUnits(data, force)).toMatchObject([{ detKey: 'primary', slotKey: 'Lord of War#0' }])
  const key = keyOffering(unit('Warlord Titan'), 'Warlord Titan', 'Mori quake cannon')
  const config = { choices: { [key]: { 'Mori quake cannon': 2 } } }
  expect(unarmedUnits(data, withFill(force, 'primary', 'Lord of War#0', { config }))).toEqual([])
})

test('models carry what is printed, less what they exchange one by one or all together', () => {
  const squad = unit('Assault Squad')
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  const place = squad.upgrades!.findIndex(({ name }) => name.includes('combat shield'))
  const { name, group } = squad.upgrades![place]!
  expect(carried({ 'Legionary#1': { 'Plasma pistol': 1 } })).toEqual([
    '9 Chainsword',
    '1 Plasma pistol',
    '8 Bolt pistol',
  ])
  expect(validateConfig(squad, { choices: { 'Legionary#1': { 'Plasma pistol': 1 } } })).toEqual([])
  expect(carried({ [upgradeGroupKeyOf(name, place)]: { [group!.options[0]!.name]: 1 } })).toEqual([
    '9 Chainsword',
    '9 Combat shield',
  ])
})

test.each([
  ['Mounted Centurion', 'Outrider Centurion', 'Scimitar Jetbike', 'Heavy bolter'],
  ['Line Command Section', 'Troop Master', 'Power sword', 'Laspistol'],
  ['Red Butchers', 'Devoured', 'Power fist', 'Combi-bolter'],
  ['Veletaris Storm Section', 'Veletarii Prime', 'Power sword', 'Laspistol'],
  ['Contemptor Dreadnought', 'Contemptor Dreadnought', 'Paired Gravis power fists', 'Combi-bolter'],
])('with the first half of a choice comes the second: %s', (name, model, first, second) => {
  const fielded = unit(name)
  const carried = (choices: HH3FillConfig['choices']) => {
    const [{ lines }] = configuredLoadout(fielded, { choices }, {}) as [
      ReturnType<typeof configuredLoadout>[0],
    ]
    return lines.map((line) => line.name)
  }
  expect(carried({})).not.toContain(second)
  expect(carried({ [keyOffering(fielded, model, first)]: { [first]: 1 } })).toEqual(
    expect.arrayContaining([first, second]),
  )
})

test.each([
  ['Gal Vorbak', 'Flamer', 'Bolter', 4],
  ['Infantry Troop', 'Flamer', 'Militia rifle', 18],
  ['Mortalis Destroyer Squad', 'Plasma pistol', 'Two bolt pistols', 3],
  ['Mortalis Destroyer Squad', 'Plasma pistol', 'Bolt pistol', 1],
  ['Red Hand Destroyer Mortalis Squad', 'Thunder hammer', 'Two bolt pistols', 3],
  ['Red Hand Destroyer Mortalis Squad', 'Thunder hammer', 'Bolt pistol', 1],
])('who takes a special weapon gives up his own: %s', (name, special, usual, left) => {
  const squad = unit(name)
  const model = squad.models.at(-1)!.name
  const choices = { [keyOffering(squad, model, special)]: { [special]: 1 } }
  const { lines } = configuredLoadout(squad, { choices }, {}).find((block) => block.model === model)!
  expect(lines.find((line) => line.name === usual)?.count).toBe(left)
})

test.each([
  ['Centurion Command Squad', 'Veteran', 'Lascannon', 1],
  ['Veteran Breacher Squad', 'Breacher Veteran', 'Lascutter', 2],
  ['Cavalry Troop', 'Militia Outrider', 'Melta bombs', 1],
  ['Sekhmet Terminator Cabal', 'Sekhmet', 'Reaper autocannon', 1],
])('%s: of five models only so many may have it', (name, model, item, most) => {
  const squad = unit(name)
  const armed = (count: number) =>
    validateConfig(squad, { choices: { [keyOffering(squad, model, item)]: { [item]: count } } })
  expect([armed(most).length, armed(most + 1).length]).toEqual([0, 1])
})

test.each([
  ['Centurion Command Squad', 'Veteran', 'Bolter', 4],
  ['Mounted Praetor', 'Outrider Praetor', 'Bolt pistol', undefined],
])('%s: the weapon that an oath exchanges is told once, and goes', (name, model, usual, had) => {
  const armed = unit(name)
  const at = armed.models
    .find((each) => each.name === model)!
    .weaponGroups!.findIndex((group) => group.name === `Weapons of Desperation - ${usual}`)
  const left = (choices = {}) =>
    configuredLoadout(armed, { choices }, { legion: 'blackshields', oaths: ['The Weapons of Desperation'] })
      .find((block) => block.model === model)!
      .lines.filter((line) => line.name === usual)
      .map(({ count }) => count)
  expect(left()).toEqual([had])
  const all = { [groupKeyOf(model, at)]: { 'Reclaimed lasgun': had ?? 1 } }
  expect(left(all)).toEqual([])
})

test('a psyker of tainted flesh has a second discipline, and not the same one twice', () => {
  const psyker = unit('Rogue Psyker')
  const [first, second] = psyker.models[0]!.weaponGroups!.flatMap(({ name }, at) =>
    name.startsWith('Psychic Disciplines') ? groupKeyOf('Rogue Psyker', at) : [],
  ) as [string, string]
  const issues = (name: string) =>
    [undefined, 'Tainted Flesh'].map((army) => {
      const choices = { [first]: { Biomancy: 1 }, [second]: { [name]: 1 } }
      const context = { legion: 'imperialis-militia', subFactions: army ? [army] : [] }
      return validateConfig(psyker, { choices }).length + gateIssues(psyker, { choices }, context).length
    })
  expect([issues('Telepathy'), issues('Biomancy')]).toEqual([
    [1, 0],
    [2, 1],
  ])
})

test('no weapon lacks the profile that its namesakes have', () => {
  const weapons = data.factions.flatMap((faction) => faction.units).flatMap(weaponsIn)
  const known = new Set(weapons.filter(({ modes }) => modes.length).map(({ name }) => name))
  expect(weapons.filter(({ name, modes }) => !modes.length && known.has(name))).toEqual([])
})

test('a Rapier has its gun, and a Moirax asks for weapons', () => {
  const carried = (choices = {}) =>
    configuredLoadout(unit('Rapier Battery'), { choices }).find(({ model }) => model === 'Rapier Carrier')!
      .lines
  expect(carried()).toMatchObject([{ name: 'Gravis heavy bolter battery' }])
  const cannon = {
    '@sub:Rapier Crew/@upgrade:Exchange gravis heavy bolter battery for:#0': { 'Graviton cannon': 1 },
  }
  expect(carried(cannon)).toMatchObject([{ name: 'Graviton cannon' }])
  expect(unarmedIssues(unit('Armiger Moirax'), undefined, {})).toContain('Weapon Options: choose 2')
})

test('Inductii have a bolter each, and one vexilla for all', () => {
  const inductiiOf = (list: string) =>
    data.factions.find(({ id }) => id === list)!.units.find(({ name }) => name === 'Inductii Squad')!
  const [block] = configuredLoadout(inductiiOf('alpha-legion'))
  expect(block!.lines).toContainEqual(expect.objectContaining({ name: 'Bolter', count: 10 }))
  const pack = inductiiOf('space-wolves')
  const choices = { [keyOffering(pack, 'Inductii', 'Vexilla')]: { Vexilla: 2 } }
  expect(validateConfig(pack, { choices })).toHaveLength(1)
})

test('a squad has a pistol for each blade that it has taken', () => {
  const section = unit('Line Command Section')
  const sword = { [keyOffering(section, 'Veteran', 'Power sword')]: { 'Power sword': 1 } }
  const pistols = (count: number) => ({
    [keyOffering(section, 'Veteran', 'Laspistol')]: { Laspistol: count },
  })
  expect(validateConfig(section, { choices: { ...sword, ...pistols(1) } })).toEqual([])
  expect(validateConfig(section, { choices: { ...sword, ...pistols(2) } })).not.toEqual([])
})

test.each([
  ['Contemptor Dreadnought', 'Paired Gravis power fists', 'Gravis melta cannon'],
  ['Praetor', 'Paragon blade', 'Bayonet'],
  ['Delegatus In Terminator Armour', 'Pair of lightning claws', 'Combi-melta'],
])('what a model gives up takes other things with it: %s', (name, first, lost) => {
  const fielded = unit(name)
  const [{ name: model }] = fielded.models as [HH3Unit['models'][0]]
  const pick = (option: string) => ({ [keyOffering(fielded, model, option)]: { [option]: 1 } })
  expect(validateConfig(fielded, { choices: pick(first) })).toEqual([])
  expect(validateConfig(fielded, { choices: pick(lost) })).toEqual([])
  expect(validateConfig(fielded, { choices: { ...pick(first), ...pick(lost) } })).not.toEqual([])
})

test.each([
  ['Contemptor Dreadnought', 'Gravis bolt cannon', 2],
  ['Rhino', 'Pintle Mounted bolter', 2],
  ['Castellax Battle Maniple', 'Bolter', 4],
])('two arms with the same gun are told as two: %s', (name, gun, count) => {
  const lines = configuredLoadout(unit(name)).flatMap((block) => block.lines)
  expect(lines.filter((line) => line.name === gun)).toMatchObject([{ count }])
})

test('mounted officers begin with a pistol and a chainsword', () => {
  for (const name of ['Mounted Praetor', 'Mounted Primus Medicae']) {
    const [{ lines }] = configuredLoadout(unit(name), {}, {}) as [ReturnType<typeof configuredLoadout>[0]]
    expect(lines.map((line) => line.name)).toEqual(expect.arrayContaining(['Bolt pistol', 'Chainsword']))
  }
})

test('who exchanges two things for two of a list can’t have the same one twice', () => {
  const armed = (first: string, second: string) =>
    validateConfig(unit('Mounted Praetor'), {
      choices: { 'Outrider Praetor#0': { [first]: 1 }, 'Outrider Praetor#1': { [second]: 1 } },
    })
  expect(armed('Power sword', 'Power axe')).toEqual([])
  expect(armed('Power sword', 'Power sword')).toEqual(['Power sword: at most 1 per unit'])
})

test('a pack has one bayonet for each bolter of its kind of model, whatever its leader carries', () => {
  const pack = unit('Grey Slayer Pack')
  const picks = (model: string, name: string, count: number): HH3FillConfig['choices'] => ({
    [keyOffering(pack, model, name)]: { [name]: count },
  })
  const armed = (model: string, bolters: number, bayonets: number) => ({
    ...picks(model, 'Bolter', bolters),
    ...picks('Grey Slayer', 'Bayonet', bayonets),
  })
  expect(validateConfig(pack, { choices: armed('Grey Slayer', 2, 2) })).toEqual([])
  expect(validateConfig(pack, { choices: armed('Grey Slayer', 1, 2) })).not.toEqual([])
  expect(validateConfig(pack, { choices: armed('Huscarl', 1, 1) })).not.toEqual([])
})

test('Secutarii have lances and shields until they swap both for galvanic casters', () => {
  const cohort = unit('Secutarii Cohort')
  const place = cohort.upgrades!.findIndex(({ group }) => group?.printedKit)
  const key = upgradeGroupKeyOf(cohort.upgrades![place]!.name, place)
  const carried = (config?: HH3FillConfig) =>
    configuredLoadout(cohort, config).flatMap(({ lines }) => lines.map((line) => line.name))
  expect(carried()).toEqual(expect.arrayContaining(['Arc lance', 'Mag-inverter Shield']))
  expect(carried({ choices: { [key]: { 'Galvanic caster': 1 } } })).not.toContain('Arc lance')
})

/** What a unit has picked, as a force holds it that an earlier pack made. */
function migrated({ id }: HH3Unit, factionId: string, config: HH3FillConfig): HH3FillConfig | undefined {
  const force = ownForce('iron-warriors')
  const [primary, ...others] = force.detachments
  const fill = { slotKey: 'Command#0', role: 'Command', prime: false, factionId, unitId: id, config }
  const stored = { ...force, detachments: [{ ...primary!, fills: [fill] }, ...others] }
  return migrateNames(data, stored).detachments[0]!.fills[0]!.config
}

test.each([
  ['Praetor', 'Shrapnel bolter', 'Bayonet', 0],
  ['Librarian In Terminator Armour', 'Tartaros', 'Vigil Pattern Storm Shield', 5],
])('%s: what is stored beside a %s follows to the list that it has there: %s', (name, pick, beside, more) => {
  const officer = unit(name)
  const [{ name: model }] = officer.models as [HH3Unit['models'][0]]
  const picked = (option: string) => ({ [keyOffering(officer, model, option)]: { [option]: 1 } })
  const config = { choices: { ...picked(pick), ...picked(beside) } }
  const now = migrated(officer, 'legiones-astartes', config)
  expect(validateConfig(officer, config)).not.toEqual([])
  expect(validateConfig(officer, now)).toEqual([])
  expect(unitCost(officer, now)).toBe(unitCost(officer, config) + more)
})

test('an Iron Tercio has its units from the list that it draws from now, with their picks', () => {
  const [castellax, priest] = [
    'Support - Castellax Battle Maniple or Thallax Cohort Unit only',
    'Troops - Tech-Priest unit only',
  ]
  const force = fielding({ legion: 'solar-auxilia' }, ['iron-tercio'], {
    [`iron-tercio/${castellax}#0`]: 'Castellax Battle Maniple',
    [`iron-tercio/${priest}#0`]: 'Tech-Priest',
  })
  const configs: HH3FillConfig[] = [
    { choices: { 'Castellax#0': { 'Pair of power blades': 1 } } },
    { choices: { 'Tech-Priest#0': { Cybernetica: 1 }, 'Tech-Priest#7': { 'Power fist': 1 } } },
  ]
  const stored = force.detachments.map((detachment) => ({
    ...detachment,
    fills: detachment.fills.map((fill, at) => ({ ...fill, factionId: 'mechanicum', config: configs[at] })),
  }))
  const before = { ...force, detachments: stored }
  expect(battleUnits(data, before, 0).map(({ legion }) => legion)).toEqual(['solar-auxilia', 'solar-auxilia'])
  expect(migrateNames(data, before).detachments.at(-1)!.fills).toMatchObject([
    { factionId: 'solar-auxilia', config: configs[0] },
    { factionId: 'solar-auxilia', config: { choices: { 'Tech-Priest#3': { 'Power fist': 1 } } } },
  ])
})

test.each<
  [line: string, faction: string, detachment: string, kit: string, config: HH3FillConfig | undefined]
>([
  [
    'Tactical Support Squad — 77 pts',
    'Iron Warriors',
    'Tactical Support',
    'Flamer, Shrapnel pistol',
    { choices: { 'Sergeant#2': { 'Shrapnel pistol': 1 }, 'Legionary#2': { 'Shrapnel pistol': 4 } } },
  ],
  [
    'Headhunter Kill Team — 150 pts',
    'Alpha Legion',
    'Army Vanguard',
    'Every Model in this Unit may have melta bombs',
    { upgrades: { 'Melta bombs': true } },
  ],
  [
    'Secutarii Cohort — 165 pts',
    'Legio Titanicus',
    'Titan Ordinal Primary Detachment',
    'Arc lance',
    undefined,
  ],
])('%s, as an earlier version printed it', (line, faction, detachment, kit, config) => {
  const head = ['Game: The Horus Heresy', `Faction: ${faction} · Traitor`, 'Total: 1 / 3000 pts']
  const read = parseHH3List(data, ['Old', ...head, detachment, line, `· ${kit}`].join('\n'))!
  const fills = read.roster.detachments.flatMap((each) => each.fills)
  expect(fills).toHaveLength(1)
  if (config) expect(fills[0]!.config).toMatchObject(config)
  else expect(fills[0]!.config).toBeUndefined()
})

test('Brutes that have chosen their trait one by one have it once', () => {
  const choices = { 'Brutes#0': { 'Infernal Tempest': 3 } }
  const now = migrated(unit('Ruinstorm Daemon Brutes'), 'daemons-of-the-ruinstorm', { choices })
  expect(now?.choices).toEqual({ 'Brutes#0': { 'Infernal Tempest': 1 } })
})

test.each([
  ['solar-auxilia', 'Lasrifle Section', 'Auxilia Sergeant#0', 'Laspistol'],
  ['solar-auxilia', 'Companion Section', 'Companion#1', 'Hand flamer'],
  ['sons-of-horus', 'Dark Emissary', 'Dark Emmissary#0', 'Plasma pistol'],
  ['imperialis-militia', 'Fire Support Troop', 'Fire Team#0', 'Militia pistol'],
  [
    'night-lords',
    'Contekar Terminator Squad',
    '@upgrade:Any model may replace its volkite cavitor for:#0',
    'Heavy flamer',
  ],
])('%s: a stored %s keeps what it has picked', (listId, name, key, pick) => {
  const squad = unit(name)
  const now = migrated(squad, listId, { choices: { [key]: { [pick]: 1 } } })
  const carried = configuredLoadout(squad, now).flatMap(({ lines }) => lines.map((line) => line.name))
  expect(validateConfig(squad, now)).toEqual([])
  expect(carried).toContain(pick)
})

test('a Leviathan has one single claw or the pair of them, also one that was stored with two', () => {
  const leviathan = unit('Leviathan Dreadnought')
  const [claw, storm] = ['Leviathan siege claw and one meltagun', 'Leviathan storm cannon']
  const [left, right] = [0, 4].map((at) => groupKeyOf('Leviathan Dreadnought', at)) as [string, string]
  const stored = { choices: { [left]: { [claw]: 1 }, [right]: { [storm]: 1 } } }
  const now = migrated(leviathan, 'legiones-astartes', stored)
  expect(now?.choices).toEqual({ [left]: { [storm]: 1 } })
  expect([validateConfig(leviathan, now), unitCost(leviathan, now)]).toEqual([[], 235])
  const two = migrated(leviathan, 'legiones-astartes', { choices: { [left]: { [claw]: 1 } } })
  expect(two?.choices).toEqual({ [left]: { 'Paired Leviathan siege claws and two meltaguns': 1 } })
})

test.each(['Praetor', 'Palatine Blade Squad'])(
  'what only Traitors may have is closed to Loyalists, and told where it is stored: %s',
  (name) => {
    const lance = 'Sonic lance'
    const army = (allegiance: 'loyalist' | 'traitor') => ({ legion: 'emperors-children', allegiance })
    const [traitors, loyalists] = [army('traitor'), army('loyalist')]
    const offered = (context: typeof traitors) =>
      offeredGroups(unit(name), {}, context).find(({ choosable }) =>
        choosable.some((option) => option.name === lance),
      )
    expect(offered(loyalists)).toBeUndefined()
    const choices = { [offered(traitors)!.key]: { [lance]: 1 } }
    expect(gateIssues(unit(name), { choices }, traitors)).toEqual([])
    expect(gateIssues(unit(name), { choices }, loyalists)).toEqual([`${name}: ${lance}: traitor forces only`])
  },
)

test.each([
  ['Crimson Paladins', 'Crimson Paladin', 'Power fist', 'Power sword', 3],
  ['Procurators', 'Procurant', 'Plasma pistol', 'Bolt pistol', 4],
  ['Decimator', 'Decimator', 'Butcher cannon', 'Decimator claw w/ Heavy Flamer', undefined],
])('%s: who takes a %s with a %s gives up one %s', (name, model, pick, given, left) => {
  const squad = unit(name)
  const choices = { [keyOffering(squad, model, pick)]: { [pick]: 1 } }
  const modelCounts = squad.models.length > 1 ? { [model]: left === 3 ? 4 : 5 } : {}
  const block = configuredLoadout(squad, { choices, modelCounts }).find((each) => each.model === model)
  expect(block?.lines.find((line) => line.name === given)?.count).toBe(left)
  expect(block?.lines.map((line) => line.name)).toEqual(expect.arrayContaining([pick, given]))
})

test.each<[name: string, item: string, closed: HH3OfferContext, open: HH3OfferContext]>([
  ['Praetor', 'Halo Blade', { legion: 'blackshields' }, { oaths: ['The Taint of the Xenos'] }],
  ['Praetor', 'Artificia Kill-switch', { legion: 'ultramarines' }, { legion: 'dark-angels' }],
  ['Praetor', 'Sonic lance', { legion: 'blackshields' }, { panoply: 'emperors-children' }],
  ['Fire Support Troop', 'Frenzon', { subFactions: [] }, { subFactions: ['Alchem-jackers'] }],
  ['Herald', 'Asphyx pistol', { legion: 'iron-warriors' }, { legion: 'thousand-sons' }],
  ['Veteran Tactical Squad', 'Shrapnel pistol', { legion: 'thousand-sons' }, { legion: 'iron-warriors' }],
  ['Vigilator', 'Reclaimed lasgun', { legion: 'blackshields' }, { oaths: ['The Weapons of Desperation'] }],
  ['Knight Questoris', 'Vow of Slaying', { legion: 'ultramarines' }, { legion: 'questoris-familia' }],
])('%s: a %s is for those armies alone that have it', (name, item, closed, open) => {
  const isOffered = (context: HH3OfferContext) =>
    offeredGroups(unit(name), {}, context).some(({ choosable }) =>
      choosable.some((each) => each.name === item),
    )
  expect([isOffered(closed), isOffered({ ...closed, ...open })]).toEqual([false, true])
})

test.each([
  ['Librarian', 'Telepathy', 'Fear (1)'],
  ['Praetor', 'Burning Lore', 'Psyker'],
  ['Command Troop', 'Voidjumpers', 'Deep Strike'],
])('%s: %s brings %s', (name, option, rule) => {
  expect(unit(name).conditionalRules).toContainEqual(
    expect.objectContaining({ name: rule, when: { option } }),
  )
})

test('ten of the Dark Fury have room for a second leader', () => {
  const led = (others: number) => ({ modelCounts: { 'Dark Fury': others, 'Chooser of the Slain': 2 } })
  const issues = (others: number) => validateConfig(unit('Dark Fury Squad'), led(others)).length
  expect([issues(7), issues(8)]).toEqual([1, 0])
})

test('the weapon of a psychic discipline goes by its own name', () => {
  const labels = collectHH3Weapons(unit('Diabolist')).map(({ label }) => label)
  expect(labels).toContain('Diabolism · Hellfire')
})

test('every transport tells in the same few words where it is entered', () => {
  const told = units.flatMap(armourProfiles).flatMap(({ accessPoints }) => accessPoints || [])
  expect(told.filter((text) => !/^Access points?(?: without a base)?: [a-z, ]+$/.test(text))).toEqual([])
})
