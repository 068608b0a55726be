import { expect, test } from 'vitest'
import { championModels } from '@/hh3/battle/challenges'
import { availableReactionHelp, pricedReactionFor } from '@/hh3/battle/reactionCosts'
import { declareReaction, newLedger, unitReactionRefusal } from '@/hh3/battle/reactions'
import { newCondition } from '@/hh3/battle/statuses'
import { modelsOf } from '@/hh3/battle/unitModels'
import { battleUnits, legionStatesFor } from '@/hh3/battle/units'
import type { HH3Model } from '@/hh3/data/records'
import { modelsInForce } from '@/hh3/datasheets/profiles'
import { primeAdvantageChoices } from '@/hh3/lists/advantages'
import { unavailableOptionIssues, unitConfigIssues } from '@/hh3/lists/fillChecks'
import { offerCtxFor } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { migrateNames } from '@/hh3/lists/nameChanges'
import { offeredGroups } from '@/hh3/lists/offers'
import { groupsOf } from '@/hh3/lists/optionGroups'
import type { HH3Fill, HH3FillConfig, HH3Roster } from '@/hh3/lists/records'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { grantedSlots, type HH3Slot } from '@/hh3/lists/slots'
import type { UnitInSlot } from '@/hh3/lists/unitInSlot'
import { data, emptyForceOf, groupKeyOffering } from './testing/served.ts'

// A model's type and characteristics can change with its advantage, its army and its options. Everything that depends
// on them has to change, too.

/** Puts a unit into a slot of a new force. The force uses the unit's own army list, or `army.legion` if given. */
function seated(
  list: string,
  name: string,
  fields: Partial<HH3Fill> = {},
  army: Partial<HH3Roster> = {},
): UnitInSlot {
  const unit = data.factions.find(({ id }) => id === list)!.units.find((each) => each.name === name)!
  const fill = {
    slotKey: 'x#0',
    role: unit.roles[0]!,
    prime: true,
    factionId: list,
    unitId: unit.id,
    ...fields,
  }
  const force = { ...emptyForceOf(army.legion ?? list), ...army }
  const detachment = { ...force.detachments[0]!, fills: [fill] }
  return { data, force: { ...force, detachments: [detachment] }, detachment, fill, unit }
}

const offered = ({ force, detachment, fill, unit }: UnitInSlot, owner: string): string[] =>
  offeredGroups(unit, fill.config, offerCtxFor(data, force, detachment, fill))
    .filter((offer) => offer.owner === owner)
    .flatMap(({ choosable }) => choosable.map((option) => option.name))

test.each([
  ['dark-angels', 'Tactical Squad', 'Sergeant', 'Terranic greatsword'],
  ['salamanders', 'Veteran Tactical Squad', 'Veteran Sergeant', 'Drakenscale'],
  ['space-wolves', 'Cataphractii Terminator Squad', 'Cataphractii Terminator Sergeant', 'Frost axe'],
])(
  'a Master Sergeant of the %s can take items that only Champions can have',
  (legion, squad, sergeant, item) => {
    const config = { choices: {} as Record<string, Record<string, number>> }
    const plain = seated('legiones-astartes', squad, { config }, { legion })
    config.choices[groupKeyOffering(plain.unit, sergeant, item)] = { [item]: 1 }
    const promoted = seated('legiones-astartes', squad, { config, advantage: 'Master Sergeant' }, { legion })
    const issues = ({ force, detachment, fill, unit }: UnitInSlot) =>
      unavailableOptionIssues(unit, fill.config, offerCtxFor(data, force, detachment, fill))
    expect(
      [offered(plain, sergeant), offered(promoted, sergeant)].map((names) => names.includes(item)),
    ).toEqual([false, true])
    expect([issues(plain).length, issues(promoted).length]).toEqual([1, 0])
    expect(modelsInForce(promoted).map(({ statline }) => /Champion/.test(statline!.Type!))).toEqual([
      true,
      false,
    ])
  },
)

test.each([
  // Any model of another Legion can have this item. In the Sons of Horus, only Champions can.
  ['legiones-astartes', 'Tactical Squad', 'Sergeant', 'sons-of-horus', 'Banestrike combi-bolter'],
  ['alpha-legion', 'Headhunter Kill Team', 'Headhunter Prime', 'alpha-legion', 'Venom Sphere'],
  ['legiones-astartes', 'Rapier Battery', 'Rapier Crew', 'salamanders', 'Drakenscale'],
])(
  '%s, %s: the %s of the %s can take options for Champions once he has become one',
  (list, squad, owner, legion, item) => {
    const names = (advantage?: string) => offered(seated(list, squad, { advantage }, { legion }), owner)
    expect([names(), names('Master Sergeant')].map((each) => each.includes(item))).toEqual([false, true])
  },
)

test('a model that is faster in other armour loses the rule that makes it slow', () => {
  const list = 'legiones-astartes'
  const { unit } = seated(list, 'Chaplain In Terminator Armour')
  const [{ name: model }] = unit.models as [{ name: string }]
  const rules = (armour: string) => {
    const choices = { [groupKeyOffering(unit, model, armour)]: { [armour]: 1 } }
    const seat = seated(list, unit.name, { config: { choices } }, { legion: 'iron-hands' })
    return effectiveRules(seat).map(({ name }) => name)
  }
  expect(rules('Cataphractii')).toContain('Slow and Purposeful')
  for (const armour of ['Tartaros', 'Gorgon Pattern Terminator Armour'])
    expect(rules(armour)).not.toContain('Slow and Purposeful')
})

test.each([
  ['imperial-fists', 'Evander Garrius', 'Feel No Pain (5+)', "The Tyrant's Regalia"],
  ['legio-custodes', 'Ares Gunship', 'Shrouded (5+)', 'Eclipse Shield'],
])(
  '%s, %s: %s isn’t listed as a rule of its own, since %s says when it applies',
  (list, name, rule, teller) => {
    const rules = effectiveRules(seated(list, name)).map((each) => each.name)
    expect([rules.includes(rule), rules.includes(teller)]).toEqual([false, true])
  },
)

test.each([
  ['word-bearers', true],
  ['alpha-legion', false],
  ['shattered-legions', false],
])('among the %s a Mhara Gal has Unwavering Conviction: %s', (legion, isThere) => {
  const rules = effectiveRules(seated('word-bearers', 'Mhara Gal Dreadnought', {}, { legion }))
  expect(rules.some(({ name }) => name === 'Unwavering Conviction')).toBe(isThere)
})

test.each([
  ['Infantry Troop', 'Abhuman Muster', { S: '4', BS: '2' }, 'Impact (LD)'],
  ['Infantry Troop', 'Armoury of Old Night', { SAV: '4+' }, 'Slow and Purposeful'],
  ['Cavalry Troop', 'Feral Warriors', { S: '3' }, 'Impact (WS)'],
  ['Fire Support Troop', 'Gene-crafted', { Type: 'Infantry' }, 'Bulky (3)'],
  ['Fire Support Troop', 'Arms of the Omnissiah', {}, 'Implacable Advance'],
  ['Militia Leman Russ Tank', 'Survivors of the Dark Age', undefined, 'Auto-Repair (5+)'],
])('a %s under %s gets the characteristics and rules of that provenance', (name, subFaction, stats, rule) => {
  const seat = seated('imperialis-militia', name, {}, { subFaction })
  if (stats) expect(modelsInForce(seat).at(-1)!.statline).toMatchObject(stats)
  expect(effectiveRules(seat).map((each) => each.name)).toContain(rule)
})

test.each<[string, Partial<HH3Roster>, HH3FillConfig, Record<string, string>, string]>([
  ['Command Troop', { subFaction: 'Voidbourne' }, { upgrades: { Voidjumpers: true } }, {}, 'Infiltrate (18)'],
  [
    'Infantry Troop',
    { subFaction: 'Legacy of the Great Crusade', secondSubFaction: 'Voidbourne' },
    { upgrades: { 'Expendable (1)': true } },
    { BS: '3' },
    'Infiltrate (18)',
  ],
  [
    'Force Commander',
    { subFaction: 'Kinfolk Helots', secondSubFaction: 'Cyber-augmetics' },
    { choices: { 'Force Commander#10': { Mounted: 1 } } },
    { M: '12', T: '3', I: '3' },
    'Eternal Warrior (1)',
  ],
  [
    'Discipline Master Cadre',
    { subFaction: 'Cyber-augmetics' },
    { modelCounts: { 'Discipline Master': 0, 'Mounted Discipline Master': 2 } },
    {},
    'Eternal Warrior (1)',
  ],
])('a %s in an army with %o loses the provenance’s rule if it has %o', (name, army, config, stats, rule) => {
  const names = (seat: UnitInSlot) => effectiveRules(seat).map((each) => each.name)
  const seat = seated('imperialis-militia', name, { config }, army)
  expect(modelsInForce(seat)[0]!.statline).toMatchObject(stats)
  expect(names(seated('imperialis-militia', name, {}, army))).toContain(rule)
  expect(names(seat)).not.toContain(rule)
})

test('gene-crafted Exo-riggers are neither Heavy nor Light', () => {
  const config: HH3FillConfig = { upgrades: { 'Exo-riggers': true } }
  const army = { subFaction: 'Kinfolk Helots', secondSubFaction: 'Gene-crafted' }
  const [, grenadier] = modelsInForce(seated('imperialis-militia', 'Grenadier Troop', { config }, army))
  expect(grenadier!.statline!.Type).toBe('Infantry')
})

test('a rule that a provenance gives to a gun’s crew doesn’t apply to the gun', () => {
  const seat = seated('imperialis-militia', 'Heavy Ordnance Battery', {}, { subFaction: 'Cyber-augmetics' })
  expect(effectiveRules(seat).find(({ name }) => name === 'Eternal Warrior (1)')!.models).toEqual([
    'Militia Gunner',
  ])
})

test('a provenance that makes Irregulars stronger doesn’t change their beasts', () => {
  const troop = (army: Partial<HH3Roster>) =>
    modelsInForce(seated('imperialis-militia', 'Beastmaster Troop', {}, army))
  const strength = (models: ReturnType<typeof troop>) => models.map(({ statline }) => Number(statline!.S))
  const [handler, ...beasts] = strength(troop({}))
  expect(strength(troop({ subFaction: 'Abhuman Muster' }))).toEqual([handler! + 1, ...beasts])
})

test('industrial weapons are for Exo-riggers, and each detachment can only have one troop of them', () => {
  const army = { subFaction: 'Kinfolk Helots' }
  const exo = { config: { upgrades: { 'Exo-riggers': true as const } } }
  const troop = (fields: Partial<HH3Fill>) => seated('imperialis-militia', 'Grenadier Troop', fields, army)
  const weapon = 'Pair of industrial weapons'
  expect(offered(troop({}), 'Grenadier')).not.toContain(weapon)
  expect(offered(troop(exo), 'Grenadier')).toContain(weapon)
  expect(modelsInForce(troop(exo))[1]!.statline).toMatchObject({
    Type: 'Infantry (Heavy)',
    T: '4',
    SAV: '3+',
  })
  const tending = effectiveRules(troop(exo)).find(({ name }) => name === 'Battlesmith (1)')
  expect(tending!.models).toEqual(['Grenadier Sergeant'])
  const [first, second] = [troop(exo), troop({ ...exo, slotKey: 'x#1' })]
  const detachment = { ...first.detachment, fills: [first.fill, second.fill] }
  const repeated = [first, second].map((seat) =>
    unitConfigIssues({ ...seat, detachment }).filter((issue) => issue.includes('Exo-riggers')),
  )
  expect(repeated.map(({ length }) => length)).toEqual([0, 1])
})

test('Armoured Sentinels are chosen once, for all models of a patrol', () => {
  const { unit } = seated('imperialis-militia', 'Sentinel Patrol')
  const armour = 'Replace with Armoured Sentinels'
  const config = {
    modelCounts: { 'Scout Sentinel': 3 },
    choices: { [groupKeyOffering(unit, 'Scout Sentinel', armour)]: { [armour]: 1 } },
  }
  const [sentinel] = modelsInForce(seated('imperialis-militia', 'Sentinel Patrol', { config }))
  expect(sentinel!.statline).toMatchObject({ M: '8', T: '6', Type: 'Walker (Skirmish)' })
})

test('Grenadiers with Voidjumpers have the Grenadiers’ armour and the Voidjumpers’ speed', () => {
  const upgrades = { 'Upgrade Bodyguard to Grenadier Bodyguard': true, Voidjumpers: true } as const
  const army = { subFaction: 'Voidbourne' }
  const troop = seated('imperialis-militia', 'Command Troop', { config: { upgrades } }, army)
  expect(modelsInForce(troop)[1]!.statline).toMatchObject({ M: '10', SAV: '4+', Type: 'Infantry (Antigrav)' })
})

test.each([
  ['raven-guard', 'Dark Fury Squad', { modelCounts: { 'Chooser of the Slain': 2 } }, 1],
  ['solar-auxilia', 'Rapier Section', { subCounts: { 'Rapier Crew': 3 } }, 2],
  ['solar-auxilia', 'Rapier Section', {}, 0],
])(
  '%s: in a %s with %o, only one Sergeant is promoted, and %i stay as they are',
  (list, name, config, others) => {
    const seat = seated(list, name, { config, advantage: 'Master Sergeant' })
    const [row] = battleUnits(data, seat.force, 0)
    const isLeader = ({ statline }: HH3Model) => statline!.Type!.includes('Sergeant')
    const leaders = modelsOf(row!.unit).filter(isLeader)
    expect(leaders.map(({ min }) => min)).toEqual(others ? [others, 1] : [1])
    expect(
      modelsInForce(seat)
        .filter(isLeader)
        .map(({ statline }) => statline),
    ).toEqual(leaders.map(({ statline }) => statline))
    expect(championModels(row!.unit)).toEqual([leaders.at(-1)!.name])
  },
)

test('Exo-riggers in saved forces keep their industrial weapons', () => {
  const { force, unit } = seated(
    'imperialis-militia',
    'Grenadier Troop',
    { config: { choices: { 'Grenadier#8': { 'Heavy industrial weapon': 1 } } } },
    { subFaction: 'Kinfolk Helots' },
  )
  const [key = ''] = Object.keys(migrateNames(data, force).detachments[0]!.fills[0]!.config!.choices!)
  expect(groupsOf(unit).find((place) => place.key === key)!.group).toMatchObject({
    subFactionGate: 'Kinfolk Helots',
    requiresOption: 'Exo-riggers',
  })
})

test.each([
  ['Discipline Master Cadre', 'Discipline Master', {}, true],
  ['Force Commander', 'Force Commander', {}, true],
  ['Force Commander', 'Force Commander', { Mounted: 1 }, false],
])('Frenzon is for Irregulars on foot: %s, %s %o', (name, model, picks, isOpen) => {
  const { unit } = seated('imperialis-militia', name)
  const key = Object.keys(picks).map((pick) => groupKeyOffering(unit, model, pick))
  const config: HH3FillConfig = {
    modelCounts: { [model]: 1 },
    choices: Object.fromEntries(key.map((each) => [each, picks as Record<string, number>])),
  }
  const seat = seated('imperialis-militia', name, { config }, { subFaction: 'Alchem-jackers' })
  expect(offered(seat, model).includes('Frenzon')).toBe(isOpen)
})

test.each([
  ['Evade', 'daemons-of-the-ruinstorm', 'Ruinstorm Lesser Daemons', 'Lesser Daemons', 'Rapturous Sensation'],
  ['Shieldwall!', 'imperialis-militia', 'Grenadier Troop', 'Grenadier', 'Assault Shield'],
  ['Shieldwall!', 'solar-auxilia', 'Veletaris Raider Section', 'Veletarii', 'Storm Maul and Boarding Shield'],
  ['Shieldwall!', 'legio-custodes', 'Tribune', 'Tribune', 'Eternity Blade and Praesidium Shield'],
  ['Nullify', 'imperialis-militia', 'Rogue Psyker', 'Rogue Psyker', 'Telepathy'],
])(
  'the reaction %s is only open to a unit of the list %s that has picked what it requires',
  (name, list, unitName, model, pick) => {
    const { unit } = seated(list, unitName)
    const reaction = data.battle!.reactions!.find((each) => each.name === name)!
    const refusal = (config?: HH3FillConfig) => {
      const { force } = seated(list, unitName, { config })
      const [row] = battleUnits(data, force, 0)
      return unitReactionRefusal(reaction, { name: unitName, gifts: row!.gifts, condition: newCondition() })
    }
    expect(refusal()).toBeDefined()
    expect(refusal({ choices: { [groupKeyOffering(unit, model, pick)]: { [pick]: 1 } } })).toBeUndefined()
  },
)

test.each([
  ['salamanders', 'Firedrake Terminator Squad', 'Shield'],
  ['legiones-astartes', 'Warmonger', 'Deep Strike'],
  ['legiones-astartes', 'Mounted Esoterist', 'Anathemata Discipline'],
  ['legio-custodes', 'Shield Captain', 'Praesidium shield'],
  ['anathema-psykana', 'Anathema Cadre', 'Anathema'],
])('rules given by wargear, disciplines and an army’s trait are listed: %s, %s', (list, name, rule) => {
  expect(effectiveRules(seated(list, name)).map((each) => each.name)).toContain(rule)
})

test.each([
  ['raven-guard', 'legiones-astartes', 'Delegatus', 'Corvid Pattern Jump Pack', 'Deep Strike'],
  ['white-scars', 'white-scars', 'Mounted Stormseer', 'Stormcalling', 'Move Through Cover'],
  ['space-wolves', 'space-wolves', 'Caster of Runes', 'Runecasting', 'Caster of Runes'],
  // Replaces the Shrouded (6+) that Magnus has without this discipline.
  ['thousand-sons', 'thousand-sons', 'Magnus the Red', 'Telekinesis', 'Shrouded (4+)'],
])('in a force of the %s, the unit %s/%s with %s has the rule %s', (legion, list, name, pick, rule) => {
  const { unit } = seated(list, name)
  const key = groupKeyOffering(unit, unit.models[0]!.name, pick)
  const seat = seated(list, name, { config: { choices: { [key]: { [pick]: 1 } } } }, { legion })
  expect(effectiveRules(seat).map((each) => each.name)).toContain(rule)
})

test('the text of a Mechanicum trait is only shown for units that get the trait’s benefit', () => {
  const told = (name: string) =>
    seated('mechanicum', name)
      .unit.models[0]!.weaponGroups!.flatMap(({ options }) => options)
      .find((option) => option.name === 'Myrmidax')!.wargearText
  expect(told('Magos')).toContain('The Strength of Ages')
  expect(told('Triaros Armoured Conveyor')).toBeUndefined()
})

test('Paragon of Metal and Malefic change the statline of the models that have them', () => {
  const [thanatar] = modelsInForce(
    seated('mechanicum', 'Thanatar Siege Maniple', { advantage: 'Paragon of Metal' }),
  )
  expect(thanatar!.statline).toMatchObject({ LD: '11', WP: '8', WS: '4', Type: 'Automata (Heavy, Sergeant)' })
  const { unit } = seated('mechanicum', 'Magos')
  const config = { choices: { [groupKeyOffering(unit, 'Magos', 'Malefic')]: { Malefic: 1 } } }
  const [magos] = modelsInForce(seated('mechanicum', 'Magos', { config }))
  expect(magos!.statline!.Type).toContain('Malefic')
})

test.each([
  [0, 'Sergeant models only'],
  [1, undefined],
])(
  'a Thallax Cohort needs a Praetorian to have a Master Sergeant (with %i, the refusal is: %s)',
  (praetorians, refusal) => {
    const config = { modelCounts: { 'Thallax Praetorian': praetorians } }
    const choices = primeAdvantageChoices(seated('mechanicum', 'Thallax Cohort', { config }))
    expect(choices.find(({ advantage }) => advantage.name === 'Master Sergeant')!.blocked).toBe(refusal)
  },
)

test('Anacharis Scoria always has all of his printed wargear and can’t choose any of it, even in a saved force in which one item was picked', () => {
  const config = { choices: { 'Anacharis Scoria#0': { 'Overcharge Reactors': 1 } } }
  const { force, unit } = seated('mechanicum', 'Anacharis Scoria', { config })
  const seat = seated('mechanicum', 'Anacharis Scoria', migrateNames(data, force).detachments[0]!.fills[0])
  expect(offered(seat, 'Anacharis Scoria')).toEqual([])
  const carried = configuredLoadout(unit, seat.fill.config)[0]!.lines.map(({ name }) => name)
  expect(carried).toEqual(
    expect.arrayContaining(['Overcharge Reactors', 'Cogitator Purge', 'Scrap-code Infection']),
  )
})

test.each([
  ['Heavy Ordnance Battery', []], // its gun carriage is Bulky
  ['Infantry Troop', ['Infiltrate (18)']],
  ['Reconnaissance Troop', ['Infiltrate (18)']], // replaces its own Infiltrate (9)
])('a Voidbourne %s can only infiltrate if all of its models can: %j', (name, expected) => {
  const rules = effectiveRules(seated('imperialis-militia', name, {}, { subFaction: 'Voidbourne' }))
  expect(rules.flatMap((rule) => (rule.name.startsWith('Infiltrate') ? rule.name : []))).toEqual(expected)
})

test('Discipline Masters are units of their own, so those on foot can infiltrate even if others of their cadre ride', () => {
  const modelCounts = { 'Discipline Master': 2, 'Mounted Discipline Master': 1 }
  const place = { config: { modelCounts } }
  const seat = seated('imperialis-militia', 'Discipline Master Cadre', place, { subFaction: 'Voidbourne' })
  const infiltrating = effectiveRules(seat).find(({ name }) => name === 'Infiltrate (18)')
  expect(infiltrating?.models).toEqual(['Discipline Master'])
})

test.each<[string, string, string | undefined, string, Record<string, string>]>([
  ['Tactical Squad', 'The Broken Helix', 'Clone', 'Legionary', { S: '4', A: '1', LD: '6', CL: '6', IN: '6' }],
  ['Tactical Squad', 'The Broken Helix', 'Aberrant', 'Legionary', { S: '5', A: '2', LD: '6', WP: '6' }],
  ['Tactical Squad', 'The Broken Helix', 'Aberrant', 'Sergeant', { S: '4', A: '1', LD: '8', WP: '7' }],
  // The Broken Helix only changes models from which it takes the Line or Vanguard rule.
  ['Tactical Support Squad', 'The Broken Helix', 'Aberrant', 'Legionary', { S: '4', A: '1', LD: '7' }],
  ['Assault Squad', 'The Flesh is Weak', undefined, 'Sergeant', { Type: 'Automata (Sergeant, Antigrav)' }],
  ['Rhino', 'The Flesh is Weak', undefined, 'Rhino', { 'Transport Capacity': '15' }],
])(
  'in a warband’s %s, the oath %s (%s) determines the characteristics of the %s',
  (name, oath, choice, model, cells) => {
    const army = { legion: 'blackshields', oaths: [oath], ...(choice && { oathChoices: { [oath]: choice } }) }
    const seat = seated('legiones-astartes', name, {}, army)
    const { statline, vehicle } = modelsInForce(seat).find((each) => each.name === model)!
    expect(statline ?? vehicle).toMatchObject(cells)
  },
)

test.each([
  ['imperialis-militia', 'Feral Warriors', 'Infantry Troop', 'Ogryn Brute Troop'],
  ['solar-auxilia', 'Solar Pattern Cohort', 'Veletaris Storm Section', 'Lasrifle Section'],
  ['solar-auxilia', 'Mechanised Pattern Cohort', 'Dracosan Armoured Transport', 'Lasrifle Section'],
])('%s: %s is a rule of %s, not of %s', (list, subFaction, bound, free) => {
  const isBound = (name: string) =>
    effectiveRules(seated(list, name, {}, { subFaction })).some((rule) => rule.name === subFaction)
  expect([bound, free].map(isBound)).toEqual([true, false])
})

test('a Centurion who fights alone has one more Wound, and 1 more of a characteristic of his choice', () => {
  const { unit } = seated('legiones-astartes', 'Centurion')
  const config = { choices: { [groupKeyOffering(unit, 'Centurion', '+1 Cool')]: { '+1 Cool': 1 } } }
  const army = (oaths: string[]) => ({ legion: 'blackshields', oaths })
  const centurion = (oaths: string[]) => seated('legiones-astartes', 'Centurion', { config }, army(oaths))
  const alone = centurion(['Alone and Forgotten', 'The Blade of the Just'])
  expect(modelsInForce(alone)[0]!.statline).toMatchObject({ W: '4', WP: '8', CL: '9', IN: '8' })
  expect(modelsInForce(centurion([]))[0]!.statline).toMatchObject({ W: '3', CL: '8' })
  const rules = effectiveRules(alone).map(({ name }) => name)
  expect(rules).toEqual(expect.arrayContaining(['Heedless', 'To Fight and Die Alone']))
  expect(rules).not.toContain('Doomed Heroics (3)')
})

test.each([
  ['iron-hands', 'The Iron-clad', undefined, 'Saturnine Dreadnought', { Type: 'Walker (Heavy, Champion)' }],
  ['ultramarines', 'Logisticae', 'Transport', 'Rhino', { 'Transport Capacity': '14' }],
  ['ultramarines', 'Logisticae', 'Heavy Transport', 'Land Raider Carrier', { 'Transport Capacity': '14' }],
])(
  '%s: the slot that %s adds (%s) changes a %s that fills it',
  (legion, advantage, advantageRole, name, cells) => {
    const holder = seated('legiones-astartes', 'Centurion', { advantage, advantageRole }, { legion })
    const [{ slotKey }] = grantedSlots(data, holder.detachment) as [HH3Slot]
    const { statline, vehicle } = modelsInForce(
      seated('legiones-astartes', name, { slotKey }, { legion }),
    )[0]!
    expect(statline ?? vehicle).toMatchObject(cells)
  },
)

test('in a Shattered Legions force, only Exemplars are limited to the tactics of their own Legion', () => {
  const brethren = (slotKey: string) =>
    effectiveRules(seated('imperial-fists', 'Templar Brethren', { slotKey }, { legion: 'shattered-legions' }))
  const slots = ['Elites#0', 'Exemplars of the Legions:Elites#0']
  expect(slots.map((slot) => brethren(slot).some(({ name }) => name === 'Legion Specialists'))).toEqual([
    false,
    true,
  ])
})

test.each<[string, Partial<HH3Fill>, Partial<HH3Roster>, string[]]>([
  ['an Apothecary', {}, {}, []],
  ['a Butcher Surgeon', { advantage: 'Butcher Surgeon' }, {}, ['Lost to the Nails']],
  ['an Apothecary', {}, { allegiance: 'traitor', ritePackage: 'hereticus' }, ['Lost to the Nails']],
])(
  'for World Eaters with %s (unit: %o, army: %o), the available Legion states are %j',
  (_, fields, army, states) => {
    const { force } = seated('legiones-astartes', 'Apothecary', fields, { legion: 'world-eaters', ...army })
    const rows = battleUnits(data, force, 0)
    expect(legionStatesFor(data.battle, rows[0]!, rows).map(({ name }) => name)).toEqual(states)
  },
)

test.each<[string, string, Partial<HH3Roster>, string, string[], number[]]>([
  ['legiones-astartes', 'Tactical Squad', { legion: 'iron-hands' }, 'Return Fire', ['shooting'], [1]],
  // One reaction in each turn costs a point less, whatever the phase.
  [
    'legiones-astartes',
    'Tactical Squad',
    { legion: 'ultramarines' },
    'Return Fire',
    ['movement', 'shooting'],
    [0, 1],
  ],
  // One reaction in each phase costs a point less.
  [
    'solar-auxilia',
    'Lasrifle Section',
    { subFaction: 'Ultima Pattern Cohort' },
    'Return Fire',
    ['movement', 'shooting', 'shooting'],
    [0, 0, 1],
  ],
  // Fulgrim's Heroic Interventions always cost a point less, but his other reactions don't.
  [
    'emperors-children',
    'Fulgrim Transfigured',
    {},
    'Heroic Intervention',
    ['assault', 'assault', 'assault'],
    [0, 0, 0],
  ],
  ['emperors-children', 'Fulgrim Transfigured', {}, 'Return Fire', ['shooting'], [1]],
  // The unit can react for no points once the side's three points are spent, but becomes Pinned.
  [
    'imperial-fists',
    'Phalanx Warder-Squad',
    {},
    'Shieldwall!',
    ['shooting', 'shooting', 'shooting', 'shooting'],
    [1, 1, 1, 0],
  ],
])(
  '%s: a %s of %o declares %s in the phases %j, for %j points',
  (list, name, army, reactionName, phases, costs) => {
    const [row] = battleUnits(data, seated(list, name, {}, army).force, 0)
    const reaction = data.battle!.reactions!.find((each) => each.name === reactionName)!
    let ledger = newLedger(3)
    const paid = phases.map((phase, n) => {
      const priced = pricedReactionFor(reaction, row!, ledger, phase)
      ledger = declareReaction(ledger, priced, `unit ${n}`)
      return priced.cost
    })
    expect(paid).toEqual(costs)
  },
)

test.each([
  ['legiones-astartes', 'Augur Command and Control Squad', undefined, 'Battlefield Coordinators'],
  ['mechanicum', 'Magos on Abeyant', undefined, 'Command Throne'],
  ['mechanicum', 'Archmagos', 'Programming Interrupt', 'Programming Interrupt'],
])(
  '%s: a %s (option: %s) can make one reaction in each turn cost a point less, thanks to %s',
  (list, name, pick, rule) => {
    const { unit } = seated(list, name)
    const key = pick && groupKeyOffering(unit, unit.models[0]!.name, pick)
    const config = key ? { choices: { [key]: { [pick]: 1 } } } : {}
    const rows = battleUnits(data, seated(list, name, { config }).force, 0)
    const returnFire = data.battle!.reactions!.find((each) => each.name === 'Return Fire')!
    const ledger = newLedger(0)
    const [help] = availableReactionHelp(rows, ledger)
    expect(help?.rule).toBe(rule)
    const priced = pricedReactionFor(returnFire, rows[0]!, ledger, 'shooting', help)
    expect(availableReactionHelp(rows, declareReaction(ledger, priced, 'another'))).toEqual([])
    expect(priced.cost).toBe(0)
  },
)
