import { contentNormal } from '../../src/i18n/content'
import { BULLET, sentencesOf } from '../../src/i18n/sentences'
import type { Faction } from '../../src/w40k/data/records'

/** The fields of the game data that hold rules in sentences. */
const PROSE = new Set(
  'description text effect target when restrictions trigger ruleText wargearText note'.split(' '),
)

/** Every sentence of the rules in the data, without repeats. */
export function ruleSentences(data: unknown): Set<string> {
  const sentences = new Set<string>()
  const visit = (value: unknown, field: string) => {
    if (typeof value === 'string') {
      if (PROSE.has(field)) for (const sentence of proseOf(value)) sentences.add(sentence)
    } else if (Array.isArray(value)) for (const item of value) visit(item, field)
    else if (value && typeof value === 'object')
      for (const [name, inner] of Object.entries(value)) visit(inner, name)
  }
  visit(data, '')
  return sentences
}

const proseOf = (text: string): string[] =>
  text
    .split('\n')
    .flatMap((line) => sentencesOf(contentNormal(line.replace(BULLET, ''))))
    .map((sentence) => sentence.text)
    .filter((sentence) => /[a-z]{2}/.test(sentence) && (/[.!?:]$/.test(sentence) || PHRASE.test(sentence)))

/** Matches list items that are phrases, not names, such as `6" of a friendly unit`. */
const PHRASE = /^[a-z\d]| models? /

/** Names that sentences also use as ordinary words. */
const PLAIN_WORDS = new Set(
  'Advance,Agile,Bodyguard,Cover,Enhancements,Fall Back,Leader,Orders,Stratagems,Support'.split(','),
)

/** Returns a function that tells whether a text is the name of something in these factions. */
export function ruleNameMatcher(factions: readonly Faction[]): (text: string) => boolean {
  const named = factions.flatMap((faction) => [
    faction,
    ...(faction.armyRules ?? []),
    ...faction.units.flatMap((unit) => [
      unit,
      ...unit.abilities,
      ...unit.weapons,
      ...(unit.composition?.models ?? []),
    ]),
    ...(faction.detachments ?? []).flatMap((detachment) => [
      detachment,
      ...(detachment.rules ?? []),
      ...(detachment.enhancements ?? []),
      ...(detachment.stratagems ?? []),
    ]),
  ])
  const names = new Set(named.map(({ name }) => name))
  return (text) => names.has(text) && !PLAIN_WORDS.has(text)
}
