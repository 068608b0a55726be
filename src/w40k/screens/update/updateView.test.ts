import { expect, onTestFinished, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { type PriceRow, priceChangesOf } from '@/w40k/data/latestPrices'
import type { RuleChange } from '@/w40k/data/latestRules'
import type { UpdateSection } from '@/w40k/data/latestUpdate'
import { latestUpdateView, priceLines, sectionOf, unitUpdateLines } from './updateView'

const row = (models: number, points: number, first = 1, last: number | null = null): PriceRow => ({
  models,
  copies: [first, last],
  points,
})

test.each<[string, PriceRow[], PriceRow[], string[]]>([
  ['one size', [row(5, 70), row(10, 140)], [row(5, 65), row(10, 140)], ['5 models: 70 → 65 pts']],
  ['no change', [row(1, 70)], [row(1, 70)], []],
  [
    'one size with two different compositions',
    [row(6, 115), row(6, 170)],
    [row(6, 120), row(6, 180)],
    ['6 models: 115 → 120 pts', '6 models: 170 → 180 pts'],
  ],
  [
    'sizes in another order',
    [row(10, 160), row(5, 75)],
    [row(5, 70), row(10, 140)],
    ['5 models: 75 → 70 pts', '10 models: 160 → 140 pts'],
  ],
  [
    'later copies cost more now',
    [row(3, 100)],
    [row(3, 90, 1, 2), row(3, 100, 3)],
    ['Was 3 models: 100 pts', 'Now 3 models (1st to 2nd): 90 pts · 3 models (3rd on): 100 pts'],
  ],
  [
    'the same number of prices, for other copies',
    [row(1, 50, 1, 2), row(1, 60, 3)],
    [row(1, 50, 1, 1), row(1, 60, 2)],
    [
      'Was 1 model (1st to 2nd): 50 pts · 1 model (3rd on): 60 pts',
      'Now 1 model (1st): 50 pts · 1 model (2nd on): 60 pts',
    ],
  ],
  ['a new unit', [], [row(1, 50)], ['Now 1 model: 50 pts']],
])('a price change is put into words: %s', (_, was, now, lines) => {
  expect(priceLines(was, now)).toEqual(lines)
})

const change = (more: Partial<RuleChange>): RuleChange => ({
  kind: 'faq',
  name: 'Aura',
  text: 'Yes.',
  ...more,
})
const section = (more: Partial<UpdateSection> = {}): UpdateSection => ({
  factionId: 'necrons',
  docs: [{ doc: 'mfm', version: '1.5' }],
  ...more,
})

test('a section leaves out empty groups, and removed units don’t count as new', () => {
  const changes = [change({ unitId: 'nobody' }), change({ unitId: 'immortals' })]
  const rulings = sectionOf(section(), changes)
  expect(rulings.groups.map(({ key, rows }) => [key, rows.map(({ sub }) => sub)])).toEqual([
    ['faqs', ['FAQ', 'FAQ · Immortals']],
  ])
  expect([rulings.name, rulings.docs, rulings.summary]).toEqual([
    'Necrons',
    'Munitorum Field Manual 1.5',
    '2 FAQs',
  ])
  const gone = sectionOf(section(), [], { goneUnits: [{ name: 'Pylon' }], enhancements: [] })
  expect([gone.groups.map(({ key }) => key), gone.summary]).toEqual([['units'], ''])
})

test('if a unit’s own faction has no rule changes for it, its datasheet shows another faction’s, but not that faction’s price changes', () => {
  const rules: Record<string, RuleChange[]> = {
    necrons: [
      change({ unitId: 'immortals' }),
      {
        kind: 'datasheet',
        name: 'Immortals',
        unitId: 'immortals',
        lines: [
          { figures: [['T', '5', '6']] },
          { of: 'Gauss blaster', figures: [['S', '5', '6']] },
          { change: 'changedWeapons', names: ['Blade'] },
          { change: 'newAbilities', names: ['Stealth', 'Aura'] },
        ],
      },
    ],
    orks: [change({ unitId: 'immortals', kind: 'datasheet', text: 'No.' })],
  }
  const sections = [section({ alsoFor: ['orks', 'aeldari'] }), section({ factionId: 'orks' })]
  const linesOf = (id: string) =>
    unitUpdateLines(id, 'immortals', sections, (faction) => rules[faction] ?? [])
  const told = [
    'Aura (FAQ): Yes.',
    'T 5 → 6',
    'New abilities: Stealth, Aura',
    'Changed weapons: Gauss Blaster, Blade',
  ]
  expect(linesOf('aeldari')).toEqual(told)
  expect(linesOf('orks')).toEqual(['Aura: No.'])
  const price = priceChangesOf('necrons')?.units?.find(({ unitId }) => unitId === 'immortals')
  expect(linesOf('necrons')).toEqual([...told, ...(price ? priceLines(price.was, price.now) : [])])
})

test('changed rules are named as on the cards in the player’s language', () => {
  installCatalog('de', new Map())
  installContent({ t: { [contentKey('Psychic')]: 'Psionisch' } })
  onTestFinished(() => {
    installCatalog('en', new Map())
    installContent(null)
  })
  const changes: RuleChange[] = [
    { kind: 'enhancement', name: 'Pyresoul (Psychic)' },
    {
      kind: 'datasheet',
      name: 'Librarian',
      lines: [{ change: 'newAbilities', names: ['Soul Sight (Psychic)'] }],
    },
  ]
  expect(sectionOf(section(), changes).groups[0]?.rows).toMatchObject([
    { name: 'Pyresoul (Psionisch)' },
    { lines: ['New abilities: Soul Sight (Psionisch)'] },
  ])
})

test('the active list’s faction comes first, followed by the others in alphabetical order', () => {
  const order = (own?: string) => latestUpdateView(own).sections.map(({ factionId }) => factionId)
  const usual = order()
  const own = usual.at(-1)!
  expect(order(own)).toEqual([own, ...usual.slice(0, -1)])
  expect(order('no army')).toEqual(usual)
})
