import { expect, test } from 'vitest'
import { focusWillpower } from '@/hh3/battle/psychic'
import { armyReactionCards, unitReactionRefusal } from '@/hh3/battle/reactions'
import { dueHH3Reminders } from '@/hh3/battle/reminders'
import { newCondition } from '@/hh3/battle/statuses'
import { HH3_TRIGGERS } from '@/hh3/battle/triggers'
import { isVehicleUnit } from '@/hh3/battle/unitModels'
import { battleUnits } from '@/hh3/battle/units'
import { armourProfiles, totalHullPoints } from '@/hh3/battle/vehicles'
import { modelsAsEquipped, modelsInForce } from '@/hh3/datasheets/profiles'
import { unitOfFill } from '@/hh3/lists/force'
import { fillSlot } from '@/hh3/lists/slotFilling'
import {
  collectHH3DefenderModels,
  collectHH3Weapons,
  hh3AttackerFrom,
  hh3DefenderFrom,
} from '@/hh3/threat/weapons'
import { data, emptyForceOf, forceWith, groupKeyOffering, unit } from './testing/served.ts'

// Units in battle and in the simulator.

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
  const choices = { [groupKeyOffering(reaver, 'Reaver Titan', 'Majoris')]: { Majoris: 1 } }
  const models = modelsAsEquipped(reaver, { choices })
  expect(armourProfiles({ ...reaver, models }).map(({ bs }) => bs)).toEqual(['-', '5', '5', '-'])
})

test('the Thousand Sons have 1 more Willpower than is printed, on their datasheets and in battle', () => {
  const psykers = forceWith({ legion: 'thousand-sons', allegiance: 'traitor' }, [], {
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

test('every unit that fights as Thousand Sons can nullify a psychic power, except vehicles', () => {
  const canNullify = (legion: string, place: string, name: string) => {
    const force = forceWith({ legion }, [], { [`primary/${place}#0`]: name })
    return armyReactionCards(data, force).some(({ reaction }) => reaction.name === 'Nullify')
  }
  expect(canNullify('thousand-sons', 'Troops', 'Tactical Squad')).toBe(true)
  expect(canNullify('thousand-sons', 'Transport', 'Rhino')).toBe(false)
  expect(canNullify('ultramarines', 'Troops', 'Tactical Squad')).toBe(false)
})

test.each([
  ['Lorgar, a Psyker', 'word-bearers', 'warlord/Warlord#0', 'Lorgar Aurelian'],
  ['Jenetia Krole, who is deaf to the warp', 'anathema-psykana', 'primary/High Command#0', 'Jenetia Krole'],
])('a psychic power can be nullified by %s', (_, legion, slot, name) => {
  const { allegiance } = unit(name)
  const force = forceWith({ legion, allegiance }, [], { [slot]: name })
  const card = armyReactionCards(data, force).find(({ reaction }) => reaction.name === 'Nullify')
  const [row] = battleUnits(data, force, 0)
  expect(unitReactionRefusal(card!.reaction, { ...row!, name, condition: newCondition() })).toBeUndefined()
})

test('players are reminded of the rules that a Legion’s rite gives to its units when these rules apply', () => {
  const scars = forceWith({ legion: 'white-scars' }, [], { 'primary/Troops#0': 'Tactical Squad' })
  const due = dueHH3Reminders(battleUnits(data, scars, 0), { phase: 'start', subPhase: 'effects' }, 0)
  expect(due.map(({ trigger, units }) => [trigger.rule, ...units])).toEqual([
    ['Swift of Action', 'Tactical Squad'],
  ])
  const told = new Set(HH3_TRIGGERS.map(({ rule }) => rule))
  const byRite = data.battle!.tacticas!.flatMap(({ rules }) => rules.map(({ name }) => name))
  const survivors = data.forceSystem!.oaths!.find(({ faction }) => faction === 'shattered-legions')!
  const ofSurvivors = survivors.options.map(({ name }) => name)
  // Tactical Flexibility and Cult Arcana need no reminder, since the app applies them itself. Mutable Tactics stands
  // for the rules of the force's Legions, which have their own reminders.
  expect([...byRite, ...ofSurvivors].filter((name) => !told.has(name))).toEqual([
    'Tactical Flexibility',
    'Cult Arcana',
    'Mutable Tactics',
  ])
})

test.each([
  ['movement', 'move'],
  ['assault', 'charge'],
])('a Primarch’s bonus for the first battle turn is only shown in that turn: %s, %s', (phase, subPhase) => {
  const scars = forceWith({ legion: 'white-scars' }, [], { 'warlord/Warlord#0': 'Jaghatai Khan' })
  const due = (battleTurn: number) =>
    dueHH3Reminders(battleUnits(data, scars, 0), { phase, subPhase }, 0, {}, battleTurn).map(
      ({ trigger }) => trigger.rule,
    )
  expect([1, 2].map(due)).toEqual([['Sire of the White Scars'], []])
})

test('the Inductii of the Iron Hands can react as if they had a medic, but other Inductii can’t', () => {
  const canHeal = (legion: string) => {
    const squad = `${legion}-inductii-squad`
    const force = fillSlot(data, emptyForceOf(legion), 'primary', 'Troops#0', legion, squad)
    const card = armyReactionCards(data, force).find(({ reaction }) => reaction.name === 'Medic!')
    const [row] = battleUnits(data, force, 0)
    return card && !unitReactionRefusal(card.reaction, { ...row!, condition: newCondition() })
  }
  expect(canHeal('iron-hands')).toBe(true)
  expect(canHeal('dark-angels')).toBeUndefined()
})
