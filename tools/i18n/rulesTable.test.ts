/*
 * Checks how a rules sentence finds its row in the translators' table and how the braces of the
 * translation are filled. A row is stored under the form of its English text, in which the braces
 * are numbered, so sentences with other ranges or keywords share it. A second function translates
 * what goes into each brace: either one from `translatorForPlaceholders` or a simple stub. Grammar
 * is then adapted to the words filled in.
 */
import { expect, test } from 'vitest'
import { contentKey, nameInPack } from '../../src/i18n/content'
import { sentenceFormOf, sentenceWithPlaceholders } from './rulesForms'
import { rowFaults, translationOf, translatorForPlaceholders } from './rulesTable'

const isName = (text: string) => ['Howling Banshees', 'Deep Strike'].includes(text)

test('one translation serves all sentences that differ in ranges, keywords and names only', () => {
  const en = 'One {NECRONS} unit within {6"} of it has {Deep Strike} on a {4+}.'
  const de = 'Mit {4+} hat eine {NECRONS}-Einheit innerhalb von {6"} {Deep Strike}.'
  // The first two have the form "One {0} unit within {1} of it has {2} on a {3}." In the third,
  // `isName` doesn't know "Stealth", so the word stays part of the form; the fourth lacks the
  // keyword. Neither finds the row.
  const sentences = [
    'One ADEPTUS ASTARTES INFANTRY unit within D6" of it has Howling Banshees on a 2+.',
    'One KÂHL unit within 6" of it has Deep Strike on a 4+.',
    'One NECRONS unit within 6" of it has Stealth on a 4+.',
    'One unit within 6" of it has Deep Strike on a 4+.',
  ]
  // No name has a translation here, so keywords stay English. Dice are still converted, D6 to W6,
  // and only the listed unit name gets angle brackets.
  const localOf = translatorForPlaceholders(
    'de',
    () => null,
    ['Howling Banshees'],
    ['Adeptus Astartes', 'Infantry'],
  )
  const rules = new Map([[sentenceFormOf(en).form, { en, de }]])
  const translate = (text: string) =>
    translationOf(sentenceWithPlaceholders(text, isName), rules, 'de', localOf)
  expect(sentences.map(translate)).toEqual([
    'Mit 2+ hat eine ADEPTUS ASTARTES INFANTRY-Einheit innerhalb von W6" <Howling Banshees>.',
    'Mit 4+ hat eine KÂHL-Einheit innerhalb von 6" Deep Strike.',
    undefined,
    undefined,
  ])
})

test('a keyword without a translation isn’t translated in part, and one that only rules mention gets its own translation', () => {
  const names = { Beast: 'Bestie', Infantry: 'Infanterie', 'Heavy Beast': 'Schwere Bestie' }
  // The same two tables as in a pack: `f` leads from the lower-case name to the English key, and
  // `t` from there to the translation.
  const f = Object.fromEntries(
    Object.keys(names).map((name) => [contentKey(name.toLowerCase()), contentKey(name)]),
  )
  const t = Object.fromEntries(Object.entries(names).map(([name, local]) => [contentKey(name), local]))
  const localOf = translatorForPlaceholders(
    'de',
    (name) => nameInPack({ t, f }, name),
    [],
    ['Beast', 'Beast Snagga', 'Infantry'],
  )
  // "BEAST SNAGGA" is a keyword of its own, so its first word must not become "BESTIE". "HEAVY
  // BEAST" isn't in the list of keywords, but its translation is still found.
  expect(['BEASTS', 'BEAST SNAGGA INFANTRY', 'HEAVY BEAST'].map(localOf)).toEqual([
    'BESTIE',
    'BEAST SNAGGA INFANTERIE',
    'SCHWERE BESTIE',
  ])
})

test('a keyword that is a unit’s name stays English in angle brackets, and any other keyword is translated', () => {
  const names = new Map([
    ['Blood Claw', 'Blutwolf'],
    ['Requisitioned', 'Requiriert'],
  ])
  const units = ['Blood Claws', 'Blood Claw']
  const localOf = translatorForPlaceholders('de', (name) => names.get(name) ?? null, units, [
    ...units,
    'Requisitioned',
  ])
  // "Blood Claw" does have a translation, but being a unit's name outweighs it, in the plural too.
  expect(['BLOOD CLAWS', 'REQUISITIONED'].map(localOf)).toEqual(['<BLOOD CLAWS>', 'REQUIRIERT'])
})

// German "-Modelle" merges with a keyword that already ends in "MODELL", and keeps its hyphen
// after others. Spanish "y" becomes "e" before an i sound, and "o" becomes "u" before an o sound.
test.each([
  ['de', 'Der {TITAN} und die {MONSTER}-Modelle', 'CHARAKTERMODELL', 'Der TITAN und die CHARAKTERMODELLE'],
  ['de', 'Der {TITAN} und die {MONSTER}-Modelle', 'DÄMON', 'Der TITAN und die DÄMON-Modelle'],
  ['es', '{TITAN} y {MONSTER}', 'INFANTERÍA', 'TITAN e INFANTERÍA'],
  ['es', '{TITAN} o {MONSTER}', 'ORKOS', 'TITAN u ORKOS'],
] as const)(
  'a sentence is adapted to the keyword that is filled in: %s %s %s',
  (language, local, keyword, said) => {
    const en = 'The {TITAN} and the {MONSTER} models'
    const rules = new Map([[sentenceFormOf(en).form, { en, [language]: local }]])
    const localOf = (slot: string) => (slot === 'INFANTRY' ? keyword : slot)
    const spoken = sentenceWithPlaceholders('The TITAN and the INFANTRY models', () => false)
    expect(translationOf(spoken, rules, language, localOf)).toBe(said)
  },
)

test('in German, the word “Einheit” comes before the long unit names of a Combat Patrol box', () => {
  const en = 'When a {Boyz} or {Nobz} unit fights'
  const de = 'Wenn eine {Boyz}- oder {Nobz}-Einheit kämpft'
  const rules = new Map([[sentenceFormOf(en).form, { en, de }]])
  // The calls differ only in `boxed`. With it, "Einheit" moves in front of the first name and both
  // hyphens disappear.
  const say = (boxed?: true) =>
    translationOf({ text: '', marked: [en], boxed }, rules, 'de', (slot) => `${slot} der Bande`)
  expect(say(true)).toBe('Wenn eine Einheit Boyz der Bande oder Nobz der Bande kämpft')
  expect(say()).toBe('Wenn eine Boyz der Bande- oder Nobz der Bande-Einheit kämpft')
})

test('a translation has to keep the contents of the braces', () => {
  const en = 'Within {6"} of it, {ORKS} hit on {4+}.'
  const row = {
    en,
    de: '{ORKS} treffen innerhalb von {6"} auf {4+}.',
    fr: 'Les {ORKS} touchent sur {4 +}.',
    es: '',
  }
  // German may reorder the braces, and an empty translation is no fault. French lacks {6"} and
  // writes {4 +} with a space, which together give a single message.
  expect(rowFaults(row)).toEqual([expect.stringContaining('fr: ')])
})
