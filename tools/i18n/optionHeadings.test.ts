/*
 * Runs one small datasheet through the collection of headings and then their translation, and
 * compares the whole map, including its order. "Oaths" yields no entry.
 */
import { expect, test } from 'vitest'
import { optionHeadings, translatedHeadings } from './optionHeadings'
import type { TextWithPlaceholders } from './rulesForms'

test('option headings are translated, except for the names of wargear in them', () => {
  const options = [{ name: 'Power sword' }, { name: 'Bolter' }]
  const weaponGroups = [
    { name: 'May exchange power sword for:', options },
    { name: 'May exchange bolter for (Traitor) (1 of 2)', options },
    { name: 'Oaths', options },
  ]
  const headings = optionHeadings([{ name: 'Legionary', models: [{ name: 'Sergeant', weaponGroups }] }])
  const translate = ({ marked: [text = ''] }: TextWithPlaceholders) =>
    text.replace(/^May exchange \{(.+)\} for$/, 'Darf $1 tauschen gegen').replace(' of ', ' von ')
  expect([...translatedHeadings(headings, translate)]).toEqual([
    ['hh3::May exchange power sword for', 'Darf power sword tauschen gegen'],
    ['May exchange power sword for:', 'Darf power sword tauschen gegen:'],
    ['hh3::May exchange bolter for (Traitor) (1 of 2)', 'Darf bolter tauschen gegen (Traitor) (1 von 2)'],
    ['May exchange bolter for (Traitor) (1 of 2):', 'Darf bolter tauschen gegen (Traitor) (1 von 2):'],
  ])
})
