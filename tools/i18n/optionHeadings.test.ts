import { expect, test } from 'vitest'
import { optionHeadings, translatedHeadings } from './optionHeadings'
import type { Spoken } from './rulesForms'

test('headings over options are translated around the names that they keep', () => {
  const options = [{ name: 'Power sword' }, { name: 'Bolter' }]
  const weaponGroups = [
    { name: 'May exchange power sword for:', options },
    { name: 'May exchange bolter for (Traitor)', options },
    { name: 'Oaths', options },
  ]
  const headings = optionHeadings([{ name: 'Legionary', models: [{ name: 'Sergeant', weaponGroups }] }])
  const translate = ({ marked: [text = ''] }: Spoken) =>
    /^May exchange \{(.+)\} for$/.test(text)
      ? text.replace(/^.*\{(.+)\}.*$/, 'Darf $1 tauschen gegen')
      : undefined
  expect([...translatedHeadings(headings, translate)]).toEqual([
    ['hh3::May exchange power sword for', 'Darf power sword tauschen gegen'],
    ['May exchange power sword for:', 'Darf power sword tauschen gegen:'],
    ['hh3::May exchange bolter for (Traitor)', 'Darf bolter tauschen gegen (Traitor)'],
    ['May exchange bolter for (Traitor):', 'Darf bolter tauschen gegen (Traitor):'],
  ])
})
