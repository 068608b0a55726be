/*
 * Checks the comparison with printed cards on one small datasheet, one card and one detachment.
 * The fixtures agree in everything but spelling, so each case changes a single side and expects
 * exactly the differences that follow from it. The last test uses a temporary directory to follow
 * a text from unchecked to checked and back after its card is reworded.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Datasheet, Detachment } from '@/w40k/data/records'
import { datasheet, weapon } from '@/w40k/data/testing'
import { markAsChecked, textsNeedingWork } from './checkedTexts'
import { cardDifferences } from './differences'
import type { PrintedDetachment, PrintedSheet } from './source/cards'
import type { WantedText } from './textSources'

/**
 * Used by both the datasheet and the card, so figures only differ where a case overrides them.
 */
const line = { label: 'Boy', M: '6"', T: '5', Sv: '5+', W: '1', Ld: '7+', OC: '2' }

const boyz = (more: Partial<Datasheet> = {}): Datasheet =>
  datasheet('Boyz', {
    keywords: ['Infantry'],
    statlines: [{ ...line, base: '32mm' }],
    weapons: [weapon('➤ The Big Shoota - loud')],
    abilities: [{ name: 'Mob [Aura]', description: '' }],
    pricing: [{ models: 10, points: 80 }],
    ...more,
  })

/**
 * Differs from the datasheet on purpose in capitals, "The", the brackets around "Aura" and the
 * label "Boyz". None of these may be reported.
 */
const card: PrintedSheet = {
  name: 'Boyz',
  keywords: ['Infantry'],
  factionKeywords: [],
  statlines: [{ ...line, label: 'Boyz' }],
  weapons: [weapon('➤ Big shoota - Loud')],
  abilities: [{ name: 'Mob (Aura)', text: 'Waaagh!' }],
  size: { min: 10, max: 20 },
  wargear: [],
  base: '32mm',
}

const horde: Detachment = {
  name: 'War Horde',
  stratagems: [
    {
      name: 'Go',
      cost: 1,
      category: '',
      when: 'Your Shooting phase.',
      target: 'One unit.',
      effect: 'It goes.',
    },
  ],
}

/**
 * Runs the comparison and shortens each result to its kind and text. The second argument changes
 * only the printed stratagem; ours always costs 1 and is used in the Shooting phase.
 */
const told = (unit: Datasheet, stratagem: Partial<PrintedDetachment['stratagems'][number]> = {}) => {
  const go = { ...horde.stratagems![0]!, turn: 'your' as const, ...stratagem }
  const printed = { name: 'War horde', rules: [], enhancements: [], stratagems: [go] }
  const book = { name: 'Orks', armyRules: [], sheets: [card], detachments: [printed] }
  return cardDifferences({ units: [unit], detachments: [horde] }, [book]).map(
    ({ kind, text }) => `${kind} ${text}`,
  )
}

test.each<[string, Partial<Datasheet>, string[]]>([
  ['nothing but spelling', {}, []],
  ['a figure', { statlines: [{ ...line, W: '2', base: '' }] }, ['statline Boy: W 2, printed 1']],
  [
    'a weapon',
    { weapons: [{ ...weapon('➤ Big shoota - loud'), s: '5', keywords: ['Heavy'] }] },
    ['weapon ➤ Big shoota - Loud: s 5, printed 4; [heavy], printed []'],
  ],
  [
    'a name',
    { abilities: [{ name: 'Mobs', description: '' }], keywords: [] },
    ['ability "Mobs" is printed "Mob (Aura)"', 'keyword "Infantry" is missing'],
  ],
  [
    'whether an ability is always active',
    { abilities: [{ name: 'Mob [Aura]', description: '', section: 'Moods' }] },
    ['ability "Mob [Aura]" is always active as printed'],
  ],
  ['a size', { pricing: [{ models: 5, points: 40 }] }, ['size 5 models, printed 10 to 20']],
])(
  'if a datasheet and its card differ in %s, every difference is reported, apart from spelling',
  (_, more, found) => {
    // toEqual also fixes the order of the differences, and fails if a case causes any beyond those
    // listed.
    expect(told(boyz(more))).toEqual(found)
  },
)

test('a stratagem’s cost and timing are compared with its card', () => {
  // The override leaves `turn` at "your", so the printed timing becomes "your fight" and only the
  // phase differs.
  expect(told(boyz(), { cost: 2, when: 'Fight phase.' })).toEqual([
    'stratagem Go: 1CP, printed 2CP',
    'stratagem Go: your shooting, printed your fight',
  ])
})

test('a text has to be checked again once its card is reworded', () => {
  const dir = mkdtempSync(join(tmpdir(), 'texts-'))
  mkdirSync(join(dir, 'orks'))
  writeFileSync(join(dir, 'orks/abilities.txt'), '## Mob\nOurs.')
  const wanted = (wording: string): WantedText => ({
    file: 'orks/abilities.txt',
    names: ['Mob'],
    owners: [],
    wording,
    places: [{ faction: 'orks', kind: 'ability', owner: 'Boyz', name: 'Mob' }],
  })
  // A text that was never marked as checked counts as reworded, so it is listed once here.
  expect(textsNeedingWork(dir, [wanted('Old words.')]).reworded).toHaveLength(1)
  // Records that our text was checked against "Old words.", which the next two lines build on.
  markAsChecked(dir, [wanted('Old words.')], [wanted('Old words.')])
  // A change of punctuation alone doesn't call for a new check, but another word does.
  expect(textsNeedingWork(dir, [wanted('Old, words')]).reworded).toEqual([])
  expect(textsNeedingWork(dir, [wanted('New words.')]).reworded).toHaveLength(1)
})
