/*
 * Checks which reminders a battle brings up, and how a fighter's state changes them. Each test
 * builds a small battle, moves it on with the real crew and round functions, then compares the
 * names or fields of the resulting rows. Some tests call `remindersAt` directly and see quiet rows
 * too, while those that go through `reach` also cover its filtering and its memory of moments
 * already shown.
 */
import { expect, test } from 'vitest'
import type { NecroBattle, NecroFighter } from '../lists/records'
import { testBattle, testFighter, testGang } from '../testing'
import { changeWounds, fightersById, setStatus, toggleCondition } from './crew'
import { reach } from './moments'
import { keepsAllActions, type NecroBattleMoment, profileNotes, remindersAt } from './reminders'
import { activateFighter, endActivation, nextRound } from './rounds'

/**
 * Ids follow the argument order: the first fighter is `f0`, the next `f1`. The tests rely on this
 * to pick fighters.
 */
const crewOf = (...fighters: Partial<NecroFighter>[]) => {
  const gang = testGang('g', { fighters: fighters.map((more, at) => testFighter(`f${at}`, more)) })
  return { battle: testBattle(gang), fighters: fightersById(gang.fighters) }
}

const names = (rows: readonly { name: string }[]) => rows.map(({ name }) => name)

test('a skill shared by several fighters gives one reminder, which leaves out fighters that are Out of Action', () => {
  const cat = { skills: ['catfall', 'no-such-skill'] }
  const { battle, fighters } = crewOf(cat, cat, cat)
  const now = setStatus(battle, 'f1', 'ooa')
  expect(remindersAt('defend', now, fighters)).toMatchObject([{ name: 'Catfall', who: ['f0', 'f2'] }])
  expect(remindersAt('shoot', now, fighters)).toEqual([])
})

test('the reminders for an activation list the fighter’s status, conditions and skills, but no skills if it is Injured', () => {
  const { battle, fighters } = crewOf({ skills: ['sprint', 'custom:Venom'] })
  const now = toggleCondition(setStatus(battle, 'f0', 'suppressed'), 'f0', 'webbed')
  // Rows about the fighter itself come first, in the order custom skills, status, conditions;
  // built-in skills follow.
  expect(names(remindersAt('activation', now, fighters, 'f0'))).toEqual([
    'Venom',
    'Suppressed',
    'Webbed',
    'Sprint',
  ])
  expect(names(remindersAt('activation', now, fighters))).toEqual(['Sprint'])
  // Wounds reaching 0 put `injured` at the front of the conditions, whereas the toggle below
  // appends it, hence the different order of the two lists.
  const hurt = changeWounds(now, 'f0', -1, 1)
  expect(names(remindersAt('activation', hurt, fighters, 'f0'))).toEqual(['Suppressed', 'Injured', 'Webbed'])
  const byHand = toggleCondition(now, 'f0', 'injured')
  expect(names(remindersAt('activation', byHand, fighters, 'f0'))).toEqual([
    'Suppressed',
    'Webbed',
    'Injured',
  ])
  expect(profileNotes(hurt.crew[0]!).map((note) => note.split(':')[0])).toEqual([
    'Injured',
    'Suppressed',
    'Webbed',
  ])
})

test.each([
  ['seriously-injured', ['Recovery Test']],
  ['suppressed', ['Suppressed']],
  ['active', []],
] as const)('the end of an activation that began %s brings up the right reminders', (status, expected) => {
  const { battle, fighters } = crewOf({})
  // The status must be set before activating, because `activateFighter` copies it into
  // `activeStart`, which the rules for the end of an activation compare against.
  const active = activateFighter(setStatus(battle, 'f0', status), 'f0')
  const { reminders = [] } = reach(active, endActivation, 'activation-end', fighters, 'f0')
  expect(names(reminders)).toEqual(expected)
})

test('only a fighter that begins its activation Suppressed is told to take one action', () => {
  const { battle } = crewOf({})
  const shot = (now: NecroBattle) => setStatus(now, 'f0', 'suppressed')
  const begin = (now: NecroBattle) => activateFighter(now, 'f0')
  // In the second case `activeStart` holds `active`, so the later suppression costs no actions and
  // gives no note.
  const notes = [begin(shot(battle)), shot(begin(battle))].map((now) =>
    profileNotes(now.crew[0]!, keepsAllActions(now, now.crew[0]!)),
  )
  expect(notes).toEqual([['Suppressed: one action this activation.'], []])
})

test('a moment brings up its reminders once per round and fighter, and never with manual tracking', () => {
  const { battle, fighters } = crewOf({}, {})
  const fall = (now: NecroBattle, id: string) =>
    reach(now, (each) => setStatus(each, id, 'ooa'), 'casualty', fighters, id)
  const first = fall(battle, 'f0')
  // Standing `f0` up again keeps `seen`, so its second fall in the same round stays silent; `f1`
  // has a key of its own.
  const again = fall(setStatus(first.battle, 'f0', 'active'), 'f0')
  const second = fall(again.battle, 'f1')
  expect([first, again, second].map(({ reminders = [] }) => names(reminders))).toEqual([
    ['Nerve'],
    [],
    ['Nerve'],
  ])
  // Starts from the untouched `battle`, so the missing reminders are due to manual tracking and
  // not to an earlier fall.
  expect(fall({ ...battle, tracking: 'manual' }, 'f0').reminders).toBeUndefined()
})

test('a new round only brings up reminders of tactics that have not been played yet', () => {
  const { battle, fighters } = crewOf({})
  const begin = (tactics: NecroBattle['tactics'], moment: NecroBattleMoment = 'priority') =>
    reach({ ...battle, tactics }, nextRound, moment, fighters).reminders
  // The Priority rule is quiet, so without tactics nothing is left to show.
  expect(begin(undefined)).toBeUndefined()
  expect(
    begin([
      { name: 'Trap', note: 'Mine' },
      { name: 'Bait', played: 1 },
    ]),
  ).toMatchObject([{ name: 'Trap', line: 'Mine', custom: true }])
})
