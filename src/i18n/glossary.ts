/*
 * Explains the keywords printed on datasheets. A printed keyword is reduced to a key that ignores
 * case, punctuation, value and target, and this key finds an English template in GLOSSARY. The
 * template is translated first and then filled with the values read from the same printed text; a
 * limit such as "(non-VEHICLE)" is added last as an extra sentence. When the glossary has no
 * entry, the unit's own abilities are searched with the same keys. The entries themselves are
 * shared and stay unchanged, since lookups return copies.
 */
import { keywordEnglish, tg } from './content'
import { tr, trc } from './tr'

export interface GlossaryEntry {
  /**
   * Placeholders stand for printed values: {X} for a number or dice, {KW} for a keyword and {Y} for a roll, as in
   * "Anti-{KW} {Y}".
   */
  title: string
  kind: 'weapon' | 'keyword'
  /**
   * May hold the same placeholders as the title, and line breaks between paragraphs.
   */
  text: string
  /**
   * The value for {X} when the keyword is printed without one: "Blast" counts as "Blast 1".
   */
  defaultX?: string
  /** Set on an entry made from one of the unit's own abilities. */
  from?: 'datasheet'
}

interface Ability {
  name: string
  /**
   * An ability without a description explains nothing, so lookupAbility skips it.
   */
  description?: string
}

interface Qualifier {
  negated: boolean
  /**
   * In capitals and without the "non-", possibly several joined by a slash: "MONSTER/VEHICLE".
   */
  keywords: string
}

/**
 * Case matters here: a lowercase "non-" is read as a negation, while "NON-VEHICLE" is kept whole
 * as the name of a keyword. Both patterns are anchored at the end, so a limit counts only as the
 * last part of the text.
 */
const IN_PARENTHESES = /\s*\(\s*(non-\s*)?([A-Za-z][A-Za-z0-9/' -]*)\)\s*$/
const AFTER_COLON = /\s*:\s*(non-\s*)?([A-Za-z][A-Za-z0-9/' -]*)$/

/** The targets that a printed keyword is limited to: "Lethal Hits (non-VEHICLE)", "Lance: MONSTER". */
export function keywordQualifier(text: string): Qualifier | null {
  // "Lethal Hits (non-VEHICLE)" gives negated true and "VEHICLE"; "Devastating Wounds: MONSTER"
  // gives negated false and "MONSTER".
  const found = IN_PARENTHESES.exec(text) ?? AFTER_COLON.exec(text)
  return found && { negated: found[1] !== undefined, keywords: (found[2] ?? '').trim().toUpperCase() }
}

/**
 * Brackets become spaces rather than nothing, so that words on both sides of one don't run
 * together.
 */
const withoutBrackets = (text: string) => text.replace(/[[\]]/g, ' ')
const unqualified = (text: string) => text.replace(IN_PARENTHESES, '').replace(AFTER_COLON, '')

/** The key of a keyword: the same for every way in which it is printed, and without its value. */
export function glossaryKey(text: string | null | undefined): string {
  // The target goes first, while its parentheses or colon can still be recognised and before the
  // value is looked for at the end. "[Sustained Hits D3 + 1]" becomes "sustained hits d3 + 1" and
  // then "sustained hits". Dice may start with d, w or k, as in the German "W3".
  const key = unqualified(withoutBrackets(text ?? ''))
    .toLowerCase()
    .replace(/[^a-z0-9+]+/g, ' ')
    .trim()
    .replace(/\s+[dwk]?\d+(?:\s?\+\s?\d+)?\+?$/, '')
    .trim()
  // Every Anti keyword shares one entry, whatever its target. The space in the test keeps words
  // such as "antigrav" out.
  return key.startsWith('anti ') ? 'anti' : key
}

const weapon = (title: string, text: string): GlossaryEntry => ({ title, kind: 'weapon', text })
const keyword = (title: string, text: string): GlossaryEntry => ({ title, kind: 'keyword', text })

/**
 * The key comes from the title up to its first placeholder, put through glossaryKey like printed
 * text: "Melta {X}" gives "melta", which "MELTA 2" gives too. Two titles with the same key would
 * leave just the later entry.
 */
const GLOSSARY: ReadonlyMap<string, GlossaryEntry> = new Map(
  [
    weapon(
      'Anti-{KW} {Y}',
      'Against a unit with the {KW} keyword, an unmodified wound roll of {Y} scores a critical wound.',
    ),
    weapon('Assault', 'This weapon can be fired in a turn in which the bearer’s unit advanced.'),
    {
      ...weapon(
        'Blast',
        'The weapon makes {X} more attack(s) for every 5 models in the target unit.\n\nIt cannot be fired at a unit that is engaged with a unit of your army.',
      ),
      defaultX: '1',
    },
    weapon(
      'Cleave {X}',
      'When all of this weapon’s attacks are aimed at one unit, it makes {X} more attack(s) for every 5 models in that unit.',
    ),
    weapon('Close-quarters', 'This weapon can be fired while the bearer’s unit is engaged.'),
    weapon(
      'Devastating Wounds',
      'A critical wound of this weapon turns into mortal wounds equal to its Damage. No saving throw is made against them, and once a model is destroyed, those left over are lost.',
    ),
    weapon(
      'Extra Attacks',
      'In the Fight phase the bearer attacks with this weapon on top of the one that it chose to fight with.',
    ),
    weapon(
      'Hazardous',
      'After the bearer’s unit has attacked, it makes one hazard roll for each weapon of this kind that it used: on a 1-2 it suffers 1 mortal wound, or 3 if all its models are Monsters or Vehicles.',
    ),
    weapon(
      'Heavy',
      'In your Shooting phase, add 1 to the hit rolls of this weapon when the bearer’s unit is unengaged, was not set up this turn and has no model that moved more than 3".',
    ),
    weapon('Ignores Cover', 'The target does not have the benefit of cover against this weapon’s attacks.'),
    weapon(
      'Indirect Fire',
      'This weapon can be fired at units that the bearer cannot see.\n\nSuch a shot is hard to land: most hit rolls fail whatever the shooter’s skill, they cannot be re-rolled, and the target has the benefit of cover. A friendly unit that sees the target makes it easier.',
    ),
    weapon('Lance', 'Add 1 to the wound rolls of this weapon in a turn in which the bearer charged.'),
    weapon('Lethal Hits', 'A critical hit of this weapon wounds the target without a wound roll.'),
    weapon(
      'Melta {X}',
      'Add {X} to this weapon’s Damage when the target is within half of the weapon’s range.',
    ),
    weapon('One Shot', 'The bearer can fire this weapon once in the whole battle.'),
    weapon('Pistol', 'This weapon can be fired while the bearer’s unit is engaged.'),
    weapon(
      'Precision',
      'When this weapon wounds a unit that a Character has joined, and the bearer can see that Character, you may allocate the attack to the Character.',
    ),
    weapon(
      'Psychic',
      'When attacking with this weapon you may ignore any changes to its Ballistic Skill or Weapon Skill and to its hit rolls. Some rules protect against Psychic attacks in particular.',
    ),
    weapon(
      'Rapid Fire {X}',
      'The weapon makes {X} more attack(s) when the target is within half of the weapon’s range.',
    ),
    weapon('Sustained Hits {X}', 'Each critical hit of this weapon scores {X} more hit(s) on the target.'),
    weapon('Torrent', 'The attacks of this weapon hit without a hit roll.'),
    weapon('Twin-linked', 'You can re-roll the wound rolls of this weapon.'),
    weapon(
      'Hunter',
      'This weapon can only attack units that have one of the keywords named by the Hunter rule on the datasheet.',
    ),
    keyword(
      'Fly',
      'When it moves, this unit can take to the air. It then passes over models and terrain as if they were not there, but does not get as far as it would on the ground.',
    ),
    keyword(
      'Aircraft',
      'An Aircraft starts the battle in Reserves and comes onto the battlefield with an ingress move. Only units that can Fly can charge it or fight it.',
    ),
    keyword(
      'Towering',
      'This unit shoots down from above: its ranged attacks have Plunging Fire against visible units within 12" that have a model on ground level.',
    ),
    keyword('Frame', 'Distances to and from this model are measured to the model itself, not to its base.'),
    keyword('Mobile', 'This unit can move through dense terrain, such as the walls of a ruin.'),
    keyword(
      'Markerlight',
      'This unit can mark an enemy for others. Units that it guides ignore the benefit of cover when they shoot at the marked target.',
    ),
  ].map((entry) => [glossaryKey(entry.title.replace(/[-\s]*\{.*$/, '')), entry]),
)

/**
 * Replaces the text of the Anti entry when the target is negated. It isn't an entry itself, so
 * glossaryTexts has to add it separately.
 */
const ANTI_OTHERS =
  'Against a unit without the {KW} keyword, an unmodified wound roll of {Y} scores a critical wound.'

export const GLOSSARY_COUNT = GLOSSARY.size

/**
 * Reads the values that glossaryKey throws away. The result is empty if nothing is printed, and Y
 * is set only together with KW.
 */
function paramsOf(printed: string): { X?: string; KW?: string; negated?: boolean; Y?: string } {
  const text = unqualified(withoutBrackets(printed)).trim()
  // "Anti-Non-Monster/vehicle 2+" gives KW "MONSTER/VEHICLE", negated true and Y "2+". The plus
  // may be missing in print, but is put into Y in either case.
  const anti = /^anti[-\s]+(non-)?(.+?)[\s-]*(\d)\s*\+?$/i.exec(text)
  if (anti) return { KW: anti[2]?.trim().toUpperCase(), negated: anti[1] !== undefined, Y: `${anti[3]}+` }
  // The value must follow a space, so digits within a word don't count. Inner spaces are removed:
  // "D3 + 1" becomes "D3+1".
  const value = /\s(d?\d+(?:\s*\+\s*\d+)?)\s*\+?$/i.exec(text)?.[1]
  return value ? { X: value.replace(/\s/g, '').toUpperCase() } : {}
}

/**
 * Capitals follow a space or hyphen but not a slash, which is why localKeywords splits its text
 * before calling this.
 */
const titleCase = (text: string) =>
  text
    .toLowerCase()
    .replace(/(^|[\s-])(\S)/g, (_, before: string, letter: string) => before + letter.toUpperCase())

/** Translates keywords such as "INFANTRY/BEAST" into the language of the game data, in capitals. */
function localKeywords(keywords: string): string {
  // The group in the pattern keeps the separators in the array, so joining restores them: with
  // German data, "INFANTRY/SWARM" becomes "INFANTERIE/SWARM" if only the first has a translation.
  const pieces = keywords.split(/([/,])/).map((piece) => {
    const english = titleCase(piece.trim())
    const local = tg(english)
    // Replacing just the trimmed part keeps the spaces around it. The replacement is a function,
    // so a "$" in a translation has no special meaning.
    return local === english ? piece : piece.replace(piece.trim(), () => local.toUpperCase())
  })
  return pieces.join('')
}

function withQualifier(entry: GlossaryEntry, printed: string): GlossaryEntry {
  const qualifier = keywordQualifier(printed)
  if (!qualifier) return entry
  // Cuts off a placeholder that got no value, so the sentence says "Sustained Hits" and not
  // "Sustained Hits {X}".
  const name = entry.title.replace(/\s*\{[\s\S]*$/, '')
  const keywords = localKeywords(qualifier.keywords)
  const sentence = qualifier.negated
    ? tr("This profile's {name} applies only against targets that do not have the {keywords} keyword.", {
        name,
        keywords,
      })
    : tr("This profile's {name} applies only against targets with the {keywords} keyword.", {
        name,
        keywords,
      })
  const targets = qualifier.negated ? tr('non-{keywords}', { keywords }) : keywords
  return { ...entry, title: `${entry.title} (${targets})`, text: `${entry.text}\n${sentence}` }
}

/** The entry for a keyword, as printed on a datasheet in English or in the language of the game data. */
export function lookupKeyword(text: string | null | undefined): GlossaryEntry | null {
  if (!text) return null
  // Both the key and the values are taken from the English form, because GLOSSARY is keyed in
  // English. Translation happens afterwards.
  const english = keywordEnglish(withoutBrackets(text).trim())
  const entry = GLOSSARY.get(glossaryKey(english))
  if (!entry) return null
  const { X = entry.defaultX, KW, negated, Y } = paramsOf(english)
  const keywords = KW && localKeywords(KW)
  // Replaces all placeholders in one pass, so inserted text isn't searched again. One without a
  // value stays visible, as {X} does for a bare "Sustained Hits".
  const filled = (template: string, targets = keywords) => {
    const values = new Map([
      ['{X}', X && tg(X)],
      ['{KW}', targets],
      ['{Y}', Y],
    ])
    // Y needs no test of its own, because it comes only with KW.
    return X || KW ? template.replace(/\{(?:X|KW|Y)\}/g, (name) => values.get(name) ?? name) : template
  }
  // The templates are translated before they are filled, since translations are stored for the
  // text with its placeholders. For a negated target, the title needs "non-" before the keywords,
  // but ANTI_OTHERS already says "without" and takes them bare.
  const filledEntry = {
    ...entry,
    title: filled(tg(entry.title), negated ? trc('anti', 'non-{keywords}', { keywords }) : keywords),
    text: filled(tg(negated ? ANTI_OTHERS : entry.text)),
  }
  return withQualifier(filledEntry, english)
}

export const hasKeywordRules = (text: string | null | undefined): boolean => lookupKeyword(text) !== null

/** The glossary's entry, or else the explanation in the unit's own abilities. */
export const lookupKeywordOrAbility = (
  printed: string | null | undefined,
  abilities?: readonly Ability[] | null,
): GlossaryEntry | null => lookupKeyword(printed) ?? lookupAbility(printed, abilities)

/** Looks up a keyword among the abilities on the unit's datasheet. */
export function lookupAbility(
  printed: string | null | undefined,
  abilities: readonly Ability[] | null | undefined,
): GlossaryEntry | null {
  if (!printed || !abilities?.length) return null
  const key = glossaryKey(printed)
  const explained = abilities.filter((ability) => ability.description)
  // An equal key in any ability wins over a looser match by words, even if the looser one comes
  // earlier in the list.
  const own =
    explained.find((ability) => glossaryKey(ability.name) === key) ??
    explained.find((ability) => sameWords(key, ability.name))
  if (!own) return inlineDefinition(printed, key, explained)
  return withQualifier(
    { title: own.name, kind: 'keyword', text: own.description ?? '', from: 'datasheet' },
    printed,
  )
}

/** A term that an ability explains in passing: "([SHOCK]: hits cause panic)". */
function inlineDefinition(printed: string, key: string, abilities: readonly Ability[]): GlossaryEntry | null {
  for (const { description = '' } of abilities) {
    // The definition ends at the first closing parenthesis. An ability may explain several terms,
    // so all matches are tried.
    for (const [, name = '', definition = ''] of description.matchAll(/\(\[([^\]]+)\]:\s*([^)]+)\)/g)) {
      if (glossaryKey(name) !== key) continue
      const text = definition.trim().replace(/^[a-z]/, (letter) => letter.toUpperCase())
      return withQualifier({ title: titleCase(name), kind: 'keyword', text }, printed)
    }
  }
  return null
}

function sameWords(a: string, b: string): boolean {
  const [one, two] = [wordsOf(a), wordsOf(b)]
  // Equal sizes plus containment make the two sets equal. The size test stops names made up only
  // of dropped words, such as "the" and "of", from matching each other.
  return one.size > 0 && one.size === two.size && [...one].every((word) => two.has(word))
}

/**
 * Order, articles and a final "s" don't count: "Oaths of the Moment" and "Oath of Moment" both
 * give "oath" and "moment".
 */
const wordsOf = (text: string) =>
  new Set(
    glossaryKey(text)
      .split(' ')
      .filter((word) => word && !['of', 'the', 'a', 'an'].includes(word))
      .map((word) => word.replace(/s$/, '')),
  )

/**
 * Sorts a fresh array by English title. Titles and texts are returned untranslated and with their
 * placeholders.
 */
export function allGlossaryEntries(): GlossaryEntry[] {
  return [...GLOSSARY.values()].sort((a, b) => a.title.localeCompare(b.title))
}

/** An entry's translated text, with letters in place of the values that only a card prints: "Melta X", "Anti-X Y+". */
export const placeholdersAsLetters = (text: string, x = 'X'): string =>
  text.replaceAll('{X}', x).replaceAll('{KW}', 'X').replaceAll('{Y}', 'Y+')

/** The names that rules texts highlight, in the language of the game data. */
export function glossaryNames(): string[] {
  // "Melta {X}" is shortened to "Melta". "Anti-{KW} {Y}" still contains a brace after the cut and
  // is filtered out, as is a single letter, which would be highlighted all over a text.
  return [...GLOSSARY.values()]
    .map((entry) =>
      tg(entry.title)
        .replace(/\s\{[A-Z]+\}[\s\S]*$/, '')
        .trim(),
    )
    .filter((name) => name.length > 1 && !name.includes('{') && !name.endsWith('-'))
}

/** Every English title and text, for the search and the content packs. */
export function glossaryTexts(): string[] {
  // These are the untranslated templates, as lookupKeyword passes them to tg.
  return [...[...GLOSSARY.values()].flatMap((entry) => [entry.title, entry.text]), ANTI_OTHERS]
}
