/*
 * These tests check which rows pop up as reminders, and where a unit gets Scouts or Infiltrators
 * from. The reminder test feeds one set of rows through three settings callbacks, while the
 * ability tests share one small faction whose detachments grant abilities in different ways.
 */
import { expect, test } from 'vitest'
import type { Faction } from '@/w40k/data/records'
import { datasheet } from '@/w40k/data/testing'
import type { PhaseTrigger } from '../../force'
import { infiltratorsAbilityFor, scoutAbilityFor } from './preBattleAbilities'
import { dueReminderList } from './reminders'

const row = (id: string, source: PhaseTrigger['source'], prompt?: 'reminder'): PhaseTrigger => ({
  id,
  name: id,
  text: '',
  phase: 'command',
  turn: 'either',
  source,
  ...(prompt && { prompt }),
})

test('army rules pop up by default, unit rules only if the player wants them to', () => {
  const army = row('Oath', 'army', 'reminder')
  const picked = row('Doctrines', 'detachment', 'reminder')
  const unit = row('Prayer', 'unit', 'reminder')
  const stratagem = row('Smokescreen', 'stratagem')
  // Oath is in both lists and Smokescreen is both quick and reacting, so each would appear twice
  // if ids were not compared.
  const names = (wants?: (row: PhaseTrigger) => boolean | undefined) =>
    dueReminderList([army, picked, unit], [stratagem, army], {
      pickerRules: new Set(['doctrines']),
      quick: [stratagem],
      wants,
    }).map(({ id }) => id)
  // Prayer has a prompt but its source doesn't pop up by default, and Smokescreen has no prompt.
  expect(names()).toEqual(['Oath'])
  // Doctrines stays out even now, because rows with a picker are skipped before the player's
  // setting is read.
  expect(names(() => true)).toEqual(['Oath', 'Prayer', 'Smokescreen'])
  // Undefined falls back to the default, which shows none of the remaining rows.
  expect(names(({ source }) => (source === 'army' ? false : undefined))).toEqual([])
})

const scouts = { name: 'Scouts 6"', description: '' }
const faction = {
  detachments: [
    {
      name: 'Vanguard',
      rules: [{ name: 'Ahead', description: '', appliesTo: { keywords: ['Bike'] }, grants: [scouts] }],
    },
    { name: 'Other', enhancements: [{ name: 'Cloak', grants: [{ name: 'Infiltrators', description: '' }] }] },
  ],
} as Partial<Faction> as Faction

test.each([
  ['the datasheet', datasheet('Scout', { abilities: [scouts] }), [], 'Scouts 6"'],
  [
    'an ability whose name only begins with “Scout”',
    datasheet('Rider', { abilities: [{ ...scouts, name: 'Scouting Party' }] }),
    [],
    undefined,
  ],
  ['a detachment whose rule applies to the unit', datasheet('Bike'), ['Vanguard'], 'Scouts 6"'],
  ['a detachment whose rule doesn’t apply to the unit', datasheet('Tank'), ['Vanguard'], undefined],
])('a unit has Scouts if its datasheet or its detachment gives it: %s', (_, sheet, chosen, name) => {
  expect(scoutAbilityFor(sheet, faction, chosen)).toBe(name)
})

test('an Enhancement gives Infiltrators even if its detachment was not chosen', () => {
  // Cloak belongs to Other, which is found only because the search goes on past the chosen
  // detachments.
  expect(infiltratorsAbilityFor(datasheet('Tank'), faction, ['Vanguard'], 'Cloak')).toBe('Infiltrators')
})
