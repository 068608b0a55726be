/*
 * Tests the voice for list texts: its counts, labels and battle sizes in several languages, with
 * plural rules checked more closely for Polish and French.
 */
import { afterEach, expect, test } from 'vitest'
import { labelled, listSizeName, listVoice } from './listWords'
import { installCatalog, type Lang } from './tr'

// The catalog is shared, so each test must hand it back in English.
afterEach(() => installCatalog('en', new Map()))

// The counts use 1, 1, 1 and 3. Polish "3 DP" covers a word without a form of its own for "few".
test.each<[Lang, string[], string, string]>([
  ['en', ['1 points', '1 units', '1 issue', '3 Detachment Points'], 'Enhancement:', 'Strike Force'],
  ['de', ['1 Punkt', '1 Einheit', '1 Problem', '3 Kontingentpunkte'], 'Verbesserung:', 'Angriffsverband'],
  [
    'fr',
    ['1 point', '1 unité', '1 problème', '3 points de détachement'],
    'Optimisation\u00a0:',
    'Force de frappe',
  ],
  ['it', ['1 punto', '1 unità', '1 problema', '3 punti distaccamento'], 'Potenziamento:', "Forza d'attacco"],
  ['pl', ['1 punkt', '1 jednostka', '1 problem', '3 DP'], 'Ulepszenie:', 'Siły uderzeniowe'],
])(
  'a list text in %s uses the plurals, labels and battle sizes of that language',
  (language, counts, label, size) => {
    // The single catalog text stands for a battle size that the word tables don't have.
    installCatalog(language, new Map([['King of the Colosseum', 'tg']]))
    const voice = listVoice(true)
    expect([
      voice.count('points', 1),
      voice.count('units', 1),
      voice.count('issues', 1),
      voice.count('Detachment Points', 3),
    ]).toEqual(counts)
    expect(labelled(voice, 'Enhancement')).toBe(label)
    expect(listSizeName(voice, 'Strike Force')).toBe(size)
    expect(listSizeName(voice, 'King of the Colosseum')).toBe(
      language === 'en' ? 'King of the Colosseum' : 'tg',
    )
    // Without the argument the voice is English, whatever language is installed.
    expect(listVoice().count('points', 2000)).toBe('2000 points')
  },
)

test('Polish and French counts have the right plural forms', () => {
  installCatalog('pl', new Map())
  // Polish 22 takes the form of 2, but 12 and 112 take that of 5.
  expect([1, 2, 5, 12, 22, 112].map((n) => listVoice(true).count('points', n))).toEqual([
    '1 punkt',
    '2 punkty',
    '5 punktów',
    '12 punktów',
    '22 punkty',
    '112 punktów',
  ])
  installCatalog('fr', new Map())
  expect(listVoice(true).count('points', 0)).toBe('0 point')
})
