import { expect, test } from 'vitest'
import type { CodexViewMode } from '@/w40k/data/codex'
import type { Faction } from '@/w40k/data/records'
import { sheet } from '@/w40k/lists/rules/testing'
import { armyRulesInCodexView, type FactionPageFilters, unitGroups } from './factionBook'

const BOOK = 'Codex: Orks'
const orks: Faction = {
  id: 'orks',
  name: 'Orks',
  edition: '11e',
  hasDatasheets: true,
  units: [
    sheet('Boyz', [], { role: 'Battleline', points: 75, codexSupersededBy: 'boyz-codex' }),
    sheet('Boyz (Codex)', [], { role: 'Battleline', points: 80, codexPreview: BOOK }),
    sheet('Big Gun', [], { role: 'Vehicle', pointsTbd: true, legends: true }),
    sheet('Deff Dread', ['Walker'], { role: 'Vehicle', pointsTbd: true, points: 10 }),
    sheet('Trukk', ['Transport'], { role: 'Vehicle', points: 70 }),
    sheet('Weirdboy', ['Psyker'], { role: 'Character', points: 65 }, 'Scratch a Trukk.'),
  ],
  armyRules: [
    { name: 'Waaagh!', description: '' },
    { name: 'Waaagh! (Codex)', description: '', codexPreview: BOOK },
  ],
}

const ALL: FactionPageFilters = { query: '', sort: 'category', codexView: 'all' }
const shownIn = (view: Partial<FactionPageFilters>, faction = orks) =>
  unitGroups(faction, { ...ALL, ...view }).groups.map(
    ({ label, units }) => `${label ?? ''}: ${units.map(({ name }) => name).join(', ')}`,
  )

test.each<[string, Partial<FactionPageFilters>, string[]]>([
  [
    'by role, with the upcoming codex and Legends in groups of their own',
    {},
    [
      'Character: Weirdboy',
      'Battleline: Boyz',
      'Vehicle: Deff Dread, Trukk',
      'Codex: Orks: Boyz (Codex)',
      'Legends: Big Gun',
    ],
  ],
  [
    'by points, with undecided prices last',
    { sort: 'points' },
    [': Weirdboy, Trukk, Boyz, Deff Dread', 'Codex: Orks: Boyz (Codex)', 'Legends: Big Gun'],
  ],
  [
    'as they will be in the upcoming codex',
    { codexView: 'codex', sort: 'alpha' },
    [': Deff Dread, Trukk, Weirdboy', 'Codex: Orks: Boyz (Codex)', 'Legends: Big Gun'],
  ],
  [
    'as they are today',
    { codexView: 'current', sort: 'alpha' },
    [': Boyz, Deff Dread, Trukk, Weirdboy', 'Legends: Big Gun'],
  ],
  ['found by a keyword', { query: 'walker' }, ['Vehicle: Deff Dread']],
  [
    'found by name, before those whose rules mention it',
    { query: 'trukk' },
    ['Vehicle: Trukk', 'Also found in rules: Weirdboy'],
  ],
])('a faction’s page groups and filters its units: %s', (_, view, groups) => {
  expect(shownIn(view)).toEqual(groups)
})

test('a faction without datasheets isn’t grouped by role or sorted by price', () => {
  const [first] = shownIn({ sort: 'points' }, { ...orks, hasDatasheets: false })
  expect(first).toBe(': Boyz, Deff Dread, Trukk, Weirdboy')
})

test.each<[CodexViewMode, string[]]>([
  ['all', ['Waaagh!', 'Waaagh! (Codex)']],
  ['codex', ['Waaagh! (Codex)']],
  ['current', ['Waaagh!']],
])('a faction’s page shows the army rules of the version that the player has chosen: %s', (view, names) => {
  expect(armyRulesInCodexView(orks, view).map(({ name }) => name)).toEqual(names)
})
