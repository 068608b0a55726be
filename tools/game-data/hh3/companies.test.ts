import { expect, test } from 'vitest'
import { gambitsFor } from '@/hh3/battle/challenges'
import { mergeForces } from '@/hh3/battle/doubles'
import { armyReactionCards, unitReactionRefusal } from '@/hh3/battle/reactions'
import { newCondition } from '@/hh3/battle/statuses'
import { battleUnits, extraReactionPoints } from '@/hh3/battle/units'
import { primeAdvantageChoices } from '@/hh3/lists/advantages'
import { allowance } from '@/hh3/lists/credits'
import { addDetachment, availableDetachments, swapPrimaryDetachment } from '@/hh3/lists/detachments'
import { unitOfFill } from '@/hh3/lists/force'
import { offerCtxFor } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { setDetSubFaction } from '@/hh3/lists/muster'
import { offeredGroups } from '@/hh3/lists/offers'
import type { HH3Roster } from '@/hh3/lists/records'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { slotCandidates } from '@/hh3/lists/slotFilling'
import { hh3RosterToText } from '@/hh3/sharing/listText'
import { parseHH3List } from '@/hh3/sharing/readListText'
import { detachmentIn, slotFillOf, withUnits } from '@/hh3/testing/forces'
import { data, forceWith, groupKeyOffering, unit, withChangedSlotFill } from './testing/served.ts'

// How units, detachments and advantages of one army affect each other.

const traitors = (fields: Partial<HH3Roster>, added: string[], fielded: Record<string, string>): HH3Roster =>
  forceWith({ allegiance: 'traitor', ...fields }, added, fielded)

function seatIn(force: HH3Roster, detKey: string, slotKey: string) {
  const fill = slotFillOf(force, detKey, slotKey)
  return { data, force, detachment: detachmentIn(force, detKey), fill, unit: unitOfFill(data, fill)! }
}

const names = (items: readonly { name: string }[]) => items.map(({ name }) => name)
const candidates = (force: HH3Roster, slotKey: string) =>
  names(slotCandidates(data, force, 'primary', slotKey).map((each) => each.unit))

test('Kharn can’t have Gorechild in an army with Angron, and a saved force in which he has it is reported', () => {
  const kharn = { 'primary/High Command#0': 'Kharn the Bloody' }
  const key = groupKeyOffering(unit('Kharn the Bloody'), 'Kharn the Bloody', 'Gorechild Reforged')
  const armed = (more: Record<string, string>) =>
    withChangedSlotFill(
      traitors({ legion: 'world-eaters' }, [], { ...kharn, ...more }),
      'primary',
      'High Command#0',
      {
        config: { choices: { [key]: { 'Gorechild Reforged': 1 } } },
      },
    )
  const [alone, led] = [armed({}), armed({ 'warlord/Warlord#0': 'Angron' })]
  const isOffered = (force: HH3Roster) => {
    const { unit, fill, detachment } = seatIn(force, 'primary', 'High Command#0')
    const offers = offeredGroups(unit, fill.config, offerCtxFor(data, force, detachment, fill))
    return offers.some((offer) => names(offer.choosable).includes('Gorechild Reforged'))
  }
  expect([alone, led].map(isOffered)).toEqual([true, false])
  expect(rosterTotals(data, alone).issues).toEqual([])
  expect(rosterTotals(data, led).issues).toEqual(['Kharn the Bloody: Gorechild Reforged is barred by Angron'])
})

test('Typhon only has his psychic discipline in an army without Mortarion, on his datasheet and in battle', () => {
  const typhon = { 'primary/High Command#0': 'Calas Typhon' }
  const knows = (more: Record<string, string>) => {
    const force = traitors({ legion: 'death-guard' }, [], { ...typhon, ...more })
    const seat = seatIn(force, 'primary', 'High Command#0')
    const [block] = configuredLoadout(seat.unit, undefined, offerCtxFor(data, force, seat.detachment))
    const row = battleUnits(data, force, 0).find(({ label }) => label === 'Calas Typhon')!
    return [
      names(block!.lines).includes('Biomancy'),
      names(effectiveRules(seat)).includes('Biomancer'),
      row.gifts.has('Biomancy'),
    ]
  }
  expect(knows({})).toEqual([true, true, true])
  expect(knows({ 'warlord/Warlord#0': 'Mortarion' })).toEqual([false, false, false])
})

const CURZE = { 'warlord/Warlord#0': 'Konrad Curze' }
const VELETARIS = 'veletaris-tercio/Elites - Veletaris Storm or Veletaris Vanguard units only#0'

test.each([
  ['night-lords', 'Terror Squad', 'Infiltrate (12)', 'beside Curze', 'primary/Troops#0', CURZE],
  ['solar-auxilia', 'Veletaris Storm Section', 'Veletaris Tercio', 'in that Tercio', VELETARIS, {}],
  ['solar-auxilia', 'Veletaris Raider Section', 'Veletaris Tercio', 'in that Tercio', VELETARIS, {}],
])('%s: a %s has the rule %s only %s', (legion, name, rule, _, place, company) => {
  const rulesAt = (at: string, more: Record<string, string>) => {
    const [detKey = '', slotKey = ''] = at.split('/')
    const force = traitors({ legion }, ['army-vanguard', 'veletaris-tercio'], { [at]: name, ...more })
    return names(effectiveRules(seatIn(force, detKey, slotKey)))
  }
  expect(rulesAt(place === VELETARIS ? 'army-vanguard/Elites#0' : place, {})).not.toContain(rule)
  expect(rulesAt(place, company)).toContain(rule)
})

test('Paragon of Malevolence adds a slot for daemon engines, and can’t be combined with Logistical Benefit', () => {
  const daemons = traitors({ legion: 'daemons-of-the-ruinstorm' }, [], {
    'primary/Command+#0': 'Ruinstorm Daemon Hierarch',
    'primary/Troops+#0': 'Ruinstorm Lesser Daemons',
  })
  const [advantage, advantageRole] = ['Paragon of Malevolence', 'Elites']
  const key = groupKeyOffering(unit('Ruinstorm Lesser Daemons'), 'Lesser Daemons', 'Malevolent Artifice')
  const config = { choices: { [key]: { 'Malevolent Artifice': 1 } } }
  const paragon = withChangedSlotFill(daemons, 'primary', 'Troops+#0', { advantage, advantageRole, config })
  expect(candidates(paragon, `${advantage}:Elites#0`)).toEqual(['Decimator'])
  const both = withChangedSlotFill(paragon, 'primary', 'Command+#0', {
    advantage: 'Logistical Benefit',
    advantageRole: 'Troops',
  })
  const told = rosterTotals(data, both).issues.filter((issue) => issue.includes('never beside'))
  expect(told).toHaveLength(2)
})

test('Exemplars can come from any Legion in the force, but once their officer’s wargear shows his Legion, only from that one', () => {
  const force = traitors({ legion: 'shattered-legions', oaths: ['Raven Guard', 'Salamanders'] }, [], {
    'primary/Command+#0': 'Centurion',
  })
  const [advantage, advantageRole] = ['Exemplars of the Legions', 'Elites']
  const known = ['Firedrake Terminator Squad', 'Mor Deythan Squad', 'Red Hand Destroyer Assault Squad']
  const offered = (choices = {}) => {
    const exemplars = withChangedSlotFill(force, 'primary', 'Command+#0', {
      advantage,
      advantageRole,
      config: { choices },
    })
    const all = candidates(exemplars, `${advantage}:Elites#0`)
    return known.filter((name) => all.includes(name))
  }
  expect(offered()).toEqual(known.slice(0, 2))
  const key = groupKeyOffering(unit('Centurion'), 'Centurion', 'Drakenscale')
  expect(offered({ [key]: { Drakenscale: 1 } })).toEqual(known.slice(0, 1))
})

test('a Tank Commander unlocks two detachments of tanks, or one of another kind', () => {
  const force = traitors({ legion: 'solar-auxilia' }, [], {
    'primary/High Command#0': 'Dracosan Command Tank',
  })
  const offered = (each: HH3Roster) => names(availableDetachments(data, each))
  const one = addDetachment(data, force, 'armour-tercio')
  expect(offered(one)).toEqual(expect.arrayContaining(['Armour Tercio', 'Armoured Support']))
  expect(offered(one)).not.toContain('Heavy Support')
  const two = addDetachment(data, one, 'armour-tercio')
  expect(offered(two)).not.toEqual(expect.arrayContaining(['Armoured Support']))
  expect(
    [two, addDetachment(data, force, 'heavy-support')].map((each) => allowance(data, each).rawAux),
  ).toEqual([0, 0])
  expect(rosterTotals(data, two).issues).toEqual([])
  expect(offered(addDetachment(data, force, 'heavy-support'))).not.toContain('Armoured Support')

  const mechanised: HH3Roster = { ...force, subFaction: 'Mechanised Pattern Cohort' }
  const four = [1, 2, 3, 4].reduce((each) => addDetachment(data, each, 'armour-tercio'), mechanised)
  expect([offered(four), rosterTotals(data, four).issues]).toEqual([offered(two), []])
})

test('a regiment’s own reaction replaces another one, which its allies can still make', () => {
  const auxilia = traitors({ legion: 'solar-auxilia' }, [], { 'primary/Troops#0': 'Lasrifle Section' })
  const cards = (force: HH3Roster) => armyReactionCards(data, force).map(({ reaction }) => reaction)
  const dealt = (designation?: string) => names(cards({ ...auxilia, designation }))
  expect(dealt()).toEqual(expect.arrayContaining(['Reposition', 'Fire Support!']))
  expect(dealt('Inwit Phalangites')).toContain('Steadfast Bulwark')
  expect(dealt('Inwit Phalangites')).not.toContain('Reposition')
  expect(dealt('Fenrisian Kaerls')).not.toContain('Fire Support!')

  const ally = { key: 'allied', defId: 'allied', legion: 'imperial-fists', fills: [] }
  const joined = { ...auxilia, designation: 'Inwit Phalangites', detachments: [...auxilia.detachments, ally] }
  const force = withUnits(joined, { 'allied/Troops#0': 'Tactical Squad' }, data)
  const reposition = cards(force).find(({ name }) => name === 'Reposition')!
  const refusals = battleUnits(data, force, 0).map((row) =>
    unitReactionRefusal(reposition, { ...row, name: row.label, condition: newCondition() }),
  )
  expect(refusals).toEqual([expect.any(String), undefined])
})

const hiring = (legion: string, name: string, household?: string) =>
  setDetSubFaction(
    traitors({ legion }, ['lord-of-war'], {
      'primary/Troops+#0': 'Tactical Squad',
      'lord-of-war/Lord of War#0': name,
    }),
    'lord-of-war',
    household,
  )

test('knights who serve another army only have ranks under Questoris Mendicant', () => {
  const told = (household: string) => {
    const force = hiring('ultramarines', 'Knight Questoris', household)
    const ranked = withChangedSlotFill(force, 'lord-of-war', 'Lord of War#0', { advantage: 'Seneschal' })
    return rosterTotals(data, ranked).issues.filter((issue) => issue.includes('Seneschal'))
  }
  expect(told('Questoris Mendicant')).toEqual([])
  expect(told('Questoris Imperialis')).toEqual(['Knight Questoris: Seneschal needs a prime slot'])
})

test('hired knights bring the detachments of their paradigm and ranks, which don’t count towards the points for allies', () => {
  const opened = (force: HH3Roster) => names(availableDetachments(data, force, { forAlly: 'lord-of-war' }))
  const force = hiring('ultramarines', 'Knight Questoris', 'Questoris Mendicant')
  expect(opened(force)).toEqual(['Armiger Talon'])
  expect(names(availableDetachments(data, force))).not.toContain('Armiger Talon')
  expect(opened(hiring('ultramarines', 'Warlord Titan'))).toEqual([])
  const ranked = withChangedSlotFill(force, 'lord-of-war', 'Lord of War#0', { advantage: 'Preceptor' })
  expect(opened(ranked)).toEqual(['Armiger Talon', 'Automata Talon'])

  const linkedTo = 'lord-of-war'
  const talon = addDetachment(data, force, 'armiger-talon', { linkedTo })
  const whole = withUnits(talon, { 'armiger-talon-1/War-engine#0': 'Armiger Warglaive' }, data)
  expect(opened(whole)).toEqual([])
  expect(rosterTotals(data, whole)).toMatchObject({ alliedPool: 0, issues: rosterTotals(data, force).issues })
  expect(effectiveRules(seatIn(whole, 'armiger-talon-1', 'War-engine#0')).length).toBeGreaterThan(0)
  const read = parseHH3List(data, hh3RosterToText(data, whole))!
  expect(read.issues).toEqual([])
  expect(read.roster.detachments.at(-1)).toMatchObject({ defId: 'armiger-talon', linkedTo: 'lord-of-war-1' })
})

test('units that serve another army react and duel by the rules of their own list', () => {
  const force = hiring('ultramarines', 'Knight Questoris', 'Questoris Imperialis')
  const rows = battleUnits(data, force, 0)
  const reacting = (reaction: string) => {
    const card = armyReactionCards(data, force).find((each) => each.reaction.name === reaction)!
    const may = (row: (typeof rows)[number]) =>
      !unitReactionRefusal(card.reaction, { ...row, name: row.label, condition: newCondition() })
    return rows.filter(may).map(({ label }) => label)
  }
  expect(reacting('Retribution Strike')).toEqual(['Tactical Squad'])
  expect(reacting('Rallying Cry')).toEqual(['Knight Questoris'])
  const gambits = rows.map((row) => gambitsFor(data, row.unit, row.gifts, row.legion, row.rite))
  expect(gambits.map((each) => each.filter(({ via }) => via === 'legion').length)).toEqual([1, 0])
})

test('if two forces fight together, each keeps its own oaths', () => {
  const squad = { 'primary/Troops#0': 'Tactical Squad' }
  const clones = traitors(
    {
      legion: 'blackshields',
      oaths: ['The Broken Helix'],
      oathChoices: { 'The Broken Helix': 'Clone' },
    },
    [],
    squad,
  )
  const others = traitors({ legion: 'ultramarines' }, [], squad)
  const areClones = (...pair: [HH3Roster, HH3Roster]) =>
    battleUnits(data, mergeForces(...pair), 0).map(({ gifts }) => gifts.has('Clone'))
  expect([areClones(clones, others), areClones(others, clones)]).toEqual([
    [true, false],
    [false, true],
  ])
})

test('if two forces fight together, each has the rules of its own primary detachment', () => {
  const rhino = { 'primary/Transport#0': 'Rhino' }
  const crusade = traitors({ legion: 'ultramarines' }, [], rhino)
  const spearhead = withUnits(
    swapPrimaryDetachment(data, traitors({ legion: 'iron-hands' }, [], {}), 'armoured-spearhead'),
    { 'primary/Armour#0': 'Predator' },
    data,
  )
  const inSquadrons = (...pair: [HH3Roster, HH3Roster]) =>
    battleUnits(data, mergeForces(...pair), 0).map(({ rules }) => rules.includes('Squadron Tactics'))
  expect([inSquadrons(spearhead, crusade), inSquadrons(crusade, spearhead)]).toEqual([
    [true, false],
    [false, true],
  ])
})

test('Sigismund keeps Fire Discipline if his Imperial Fists fight beside the Alpha Legion, though he would lose it in an Alpha Legion force', () => {
  const loyal = (legion: string, fielded: Record<string, string>) =>
    traitors({ legion, allegiance: 'loyalist' }, [], fielded)
  const fists = loyal('imperial-fists', { 'primary/High Command#0': 'Sigismund' })
  const side = mergeForces(loyal('alpha-legion', {}), fists)
  expect(battleUnits(data, side, 0)[0]!.rules).toContain('Fire Discipline')
})

test('if two forces fight together, each has its own rite and regiment', () => {
  const corrupted = { legion: 'emperors-children', ritePackage: 'hereticus' as const }
  const squad = { 'primary/Troops#0': 'Tactical Squad' }
  const regiment = { legion: 'solar-auxilia', designation: 'Ultramar High Guard' }
  const section = { 'primary/Command#0': 'Line Command Section' }
  const [hereticus, astartes] = [corrupted, { legion: 'emperors-children' }].map((fields) =>
    traitors(fields, [], squad),
  ) as [HH3Roster, HH3Roster]
  const rites = (...pair: [HH3Roster, HH3Roster]) =>
    battleUnits(data, mergeForces(...pair), 0).map(({ rite }) => rite)
  expect([rites(hereticus, astartes), rites(astartes, hereticus)]).toEqual([
    ['hereticus', 'astartes'],
    ['astartes', 'hereticus'],
  ])
  const daemons = traitors({ legion: 'daemons-of-the-ruinstorm' }, [], {})
  const reactions = (partner: HH3Roster) =>
    armyReactionCards(data, mergeForces(daemons, partner)).map(({ reaction }) => reaction.name)
  expect(reactions(hereticus)).toContain('Twisted Desire')
  expect(reactions(hereticus)).not.toContain('Perfect Counter')
  expect(reactions(traitors(regiment, [], section))).toContain('Combined Arms')
})

test.each<[string, HH3Roster, number]>([
  [
    'Samus in a Lord of War Detachment of Daemons',
    traitors({ legion: 'daemons-of-the-ruinstorm' }, ['lord-of-war'], {
      'primary/Troops#0': 'Ruinstorm Lesser Daemons',
      'lord-of-war/Lord of War#0': 'Samus',
    }),
    1,
  ],
  [
    'Constantin Valdor as Warlord of the Custodes',
    traitors({ legion: 'legio-custodes', allegiance: 'loyalist' }, [], {
      'primary/Command#0': 'Shield Captain',
      'warlord/Warlord#0': 'Constantin Valdor',
    }),
    1,
  ],
  [
    'Samus in an army of Word Bearers',
    traitors({ legion: 'word-bearers' }, ['lord-of-war'], {
      'primary/Troops#0': 'Tactical Squad',
      'lord-of-war/Lord of War#0': 'Samus',
    }),
    0,
  ],
])('a rule for extra reaction points only counts in the armies that it names: %s', (_, force, extra) => {
  expect(extraReactionPoints(battleUnits(data, force, 0))).toBe(extra)
})

test.each([
  ['the-heart-of-power', 'Troops+#0', 'Tech-Priest', ['Combat Veterans']],
  ['iron-phalanx', 'Armour+#0', 'Krios Battle Tank', ['Prime Conveyor']],
  ['iron-phalanx', 'Heavy Transport+#0', 'Triaros Armoured Conveyor', ['Macrotek', 'Prime Conveyor']],
  ['thallax-command-cohort', 'Support - Thallax Cohort Only+#0', 'Thallax Cohort', ['Thallax Praetorian']],
])(
  'detachment %s: the issues of a unit in %s, a %s, name each option that it still needs',
  (defId, slotKey, name, lacking) => {
    const force = traitors({ legion: 'mechanicum' }, [defId], { [`${defId}/${slotKey}`]: name })
    const asked = rosterTotals(data, force).issues.filter((issue) => issue.includes('asks for'))
    expect(asked.map((issue) => issue.split('asks for ')[1])).toEqual(lacking)
  },
)

test('allied Mechanicum can’t have the same trait as the Mechanicum in the primary detachment', () => {
  const force = traitors({ legion: 'mechanicum' }, [], { 'primary/Command#0': 'Arcuitor Magisterium' })
  const ally = { key: 'allied', defId: 'allied', legion: 'mechanicum', fills: [] }
  const joined = withUnits(
    { ...force, detachments: [...force.detachments, ally] },
    { 'allied/Command#0': 'Magos' },
    data,
  )
  const key = groupKeyOffering(unit('Magos'), 'Magos', 'Malagra')
  const told = (trait: string) =>
    rosterTotals(
      data,
      withChangedSlotFill(joined, 'allied', 'Command#0', { config: { choices: { [key]: { [trait]: 1 } } } }),
    ).issues.filter((issue) => issue.includes('allied Mechanicum'))
  expect([told('Malagra').length, told('Macrotek').length]).toEqual([1, 0])
})

test('the advantage Cult Operative lets a traitor army take an Infernus Abomination', () => {
  const cultist = { advantage: 'Cult Operative' }
  const force = traitors({ legion: 'word-bearers' }, [], { 'primary/Troops+#0': 'Tactical Squad' })
  const cult = withChangedSlotFill(force, 'primary', 'Troops+#0', cultist)
  expect(candidates(cult, 'Cult Operative:Support#0')).toEqual(['Infernus Abomination'])
})

test('advantages of a detachment are only offered in that detachment', () => {
  const force = traitors({ legion: 'iron-hands' }, ['armoured-command-squadron'], {
    'primary/Troops+#0': 'Tactical Squad',
    'armoured-command-squadron/Armour+#0': 'Predator',
  })
  const offered = (detKey: string, slotKey: string) =>
    primeAdvantageChoices(seatIn(force, detKey, slotKey)).some(
      ({ advantage, blocked }) => advantage.name === 'Hardened Systems' && !blocked,
    )
  expect(offered('armoured-command-squadron', 'Armour+#0')).toBe(true)
  expect(offered('primary', 'Troops+#0')).toBe(false)
})
