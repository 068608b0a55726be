import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ruleTimes } from '@/w40k/battle/rules/rows/ruleTimes'
import { stratagemWindows } from '@/w40k/data/stratagems'
import {
  attachAllowanceOf,
  joinClauseOf,
  leaderCapOf,
  proxyClauseOf,
} from '@/w40k/lists/rules/attachment/attachClauses'
import { armyExclusions, datasheetBans, requiresWarlord } from '@/w40k/lists/rules/cards/cardBans'
import { keywordChangesIn } from '@/w40k/lists/rules/grants/carriedKeywords'
import {
  leaderAbilityGrants,
  leaderKeywordGrants,
  leaderSaveGrants,
  leaderStatGrants,
  leaderWeaponGrants,
} from '@/w40k/lists/rules/grants/leaderGrants'
import { ownSplitRule, transportSplitTargets } from '@/w40k/lists/rules/split'
import { sheet } from '@/w40k/lists/rules/testing'
import { detachmentWeaponGrants } from '@/w40k/lists/stats/detachmentGrants'
import { enhancementKeywordMods } from '@/w40k/lists/stats/enhancementKeywords'
import { fnpFromRows, invulnFromRows } from '@/w40k/lists/stats/saves'
import { textFormatFaults } from './checkTexts'
import { readText } from './effects/read'
import { indexTexts, parseTexts, type TextEntry } from './texts'

const unit = (text: string) => sheet('Captain', ['Character'], { attachTo: ['Squad'] }, text)

const entries = (kind: TextEntry['kind'], text: string) =>
  parseTexts(`# Host\n## Card\n${text}`, { file: 'orks', folder: 'orks', kind })

const fieldsOf = (kind: 'detachment' | 'enhancement', text: string) =>
  indexTexts(entries(kind, text)).textFor({ faction: 'orks', kind, owner: 'Host', name: 'Card' })?.fields ??
  {}

/** What the app reads from a text of each kind. */
const READERS: Record<string, (text: string) => unknown[]> = {
  leader: (text) => [
    ...leaderWeaponGrants(unit(text)),
    ...leaderAbilityGrants(unit(text)),
    ...leaderStatGrants(unit(text)),
    ...leaderSaveGrants(unit(text)),
    ...leaderKeywordGrants(unit(text)),
  ],
  saves: (description) => {
    const rows = [{ name: 'Ability', description }]
    return [invulnFromRows(rows), fnpFromRows(rows)]
  },
  wargear: (text) => Object.values(keywordChangesIn(text)).flat(),
  army: (text) => {
    const { warlord, enhancements } = datasheetBans([], unit(text), '11e')
    return [warlord, enhancements, requiresWarlord(unit(text)).required, armyExclusions(unit(text)).reason]
  },
  attach: (text) => {
    const bodyguard = sheet('Squad', [], {}, text)
    return [
      leaderCapOf(bodyguard).max > 1,
      attachAllowanceOf(bodyguard),
      joinClauseOf(bodyguard),
      proxyClauseOf(bodyguard),
    ]
  },
  split: (text) => [ownSplitRule(unit(text)), ...transportSplitTargets(unit(text))],
  enhancement: (text) => [
    ...Object.values(fieldsOf('enhancement', text)),
    ...enhancementKeywordMods({ name: 'Card', text }),
  ],
  detachment: (text) => [
    ...Object.values(fieldsOf('detachment', text)),
    ...detachmentWeaponGrants({ name: 'Card', description: text }),
  ],
  phases: ruleTimes,
  simulator: (text) => {
    const { effects, support } = readText(text, 'ability')
    return [...effects, ...support]
  },
}

const page = readFileSync(join(import.meta.dirname, 'texts/README.md'), 'utf8')
const examples = [...page.matchAll(/```text (\w+)\n([\s\S]*?)```/g)].map(([, kind = '', text = '']) => ({
  kind,
  lines: text.trim().split('\n'),
}))

test.each(examples.filter(({ kind }) => kind !== 'stratagem'))(
  'the app can read every example in the documentation: $kind',
  ({ kind, lines }) => {
    expect(lines.filter((line) => !READERS[kind]?.(line).some(Boolean))).toEqual([])
    expect(lines.flatMap((text) => textFormatFaults({ kind: 'detachment', text } as TextEntry))).toEqual([])
  },
)

test('the app can read the target and phases of the example stratagem in texts/README.md', () => {
  const text = examples.find(({ kind }) => kind === 'stratagem')?.lines.join('\n') ?? ''
  const [card] = indexTexts(entries('stratagem', text)).stratagemsFor({ faction: 'orks', detachment: 'Host' })
  expect(card?.appliesTo).toEqual({ keywords: ['Infantry'], excludeKeywords: ['Destroyer Cult'] })
  expect(card && stratagemWindows(card)).toEqual([
    { phase: 'shooting', turn: 'your' },
    { phase: 'fight', turn: 'either' },
  ])
})
