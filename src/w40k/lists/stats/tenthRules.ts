/*
 * Decides which changes of characteristics hold for a 10th-edition list. A change listed for a
 * detachment is kept only if the 10th-edition text of its rule equals the 11th-edition text or a
 * wording recorded here, and changes that only the 10th edition has are then added without that
 * check. Texts come from the registry, so both editions of a faction must be installed for a
 * listed change to pass.
 */
import { memoize } from '@/basics/memoize'
import { lettersAndDigitsOf } from '@/basics/names'
import type { Faction, StatMod } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { detachmentMods } from './modTable'

/**
 * Spaces, punctuation and the like don't count when the titles of rules are compared.
 */
const sameRuleName = (a: string, b: string): boolean => lettersAndDigitsOf(a) === lettersAndDigitsOf(b)

/**
 * 10th-edition rules that make the changes listed in modTable.ts, although the 11th edition words them differently or
 * lacks them. Keys: faction|detachment|rule.
 */
const TENTH_WORDS: ReadonlyMap<string, string> = new Map([
  [
    'adeptus-custodes|Solar Spearhead|Moritoi Ancients',
    'Friendly ADEPTUS CUSTODES WALKER units have +2" Move and +1 to Advance and Charge rolls.',
  ],
  [
    'necrons|Starshatter Arsenal|Relentless Onslaught',
    'Attacks made by friendly NECRONS units have +1 to Hit rolls against units within range of an objective marker. Ranged weapons of friendly VEHICLE and MOUNTED models (excluding TITANIC models) have [ASSAULT].',
  ],
])

/** Changes of characteristics that only the 10th edition has. Keys: faction|detachment. */
const TENTH_MODS: ReadonlyMap<string, readonly StatMod[]> = new Map([
  [
    'astra-militarum|Bridgehead Strike',
    [
      {
        source: 'Keywords',
        unitScope: { keywords: ['Tempestus Scions', 'Battleline'] },
        statDelta: { OC: 1 },
      },
    ],
  ],
  [
    'space-wolves|Champions of Fenris',
    [
      {
        source: 'The Great Wolf Watches',
        unitScope: { keywords: ['Terminator'], wholeAttachedUnit: true },
        statDelta: { OC: 1 },
      },
    ],
  ],
  [
    'tau-empire|Experimental Prototype Cadre',
    [{ source: 'Superior Craftsmanship', weaponScope: { kind: 'ranged' }, weaponDelta: { range: 6 } }],
  ],
  [
    'tyranids|Warrior Bioform Onslaught',
    [
      {
        source: 'Keywords',
        unitScope: {
          anyKeywords: [
            'Tyranid Warriors with Melee Bio-weapons',
            'Tyranid Warriors with Ranged Bio-weapons',
          ],
        },
        statSet: { OC: 3 },
      },
    ],
  ],
])

/**
 * Without a detachment it searches the faction's army rules. The result is undefined if there is
 * no such rule and an empty text if the rule has no description; runs of white space become one
 * space, so line breaks don't affect the comparison.
 */
function ruleWords(faction: Faction, detachment: string | undefined, name: string): string | undefined {
  const rules = detachment
    ? faction.detachments?.find((row) => row.name === detachment)?.rules
    : faction.armyRules
  const named = (title: string) => rules?.find((row) => sameRuleName(row.name, title))
  // A rule named after its detachment may be printed under "Keywords".
  const rule = named(name) ?? (name === detachment ? named('Keywords') : undefined)
  return rule && (rule.description ?? '').replace(/\s+/g, ' ').trim()
}

/**
 * Answers are kept for each 10th-edition faction object, so installing another one starts afresh.
 */
const tenthAnswers = memoize((_: Faction) => new Map<string, boolean>())

/** Whether a change listed for the 11th edition also applies to a 10th-edition list. */
export function tenthPrintsAlike(factionId: string, detachment: string | undefined, rule: string): boolean {
  const [tenth, eleventh] = [getFactionData('10e', factionId), getFactionData('11e', factionId)]
  if (!tenth || !eleventh) return false
  const answers = tenthAnswers(tenth)
  // The same key, after the faction, looks up TENTH_WORDS. That lookup needs the exact spelling of
  // the rule, unlike the search by title in ruleWords.
  const key = `${detachment ?? ''}|${rule}`
  let alike = answers.get(key)
  // A remembered false is an answer too, so only undefined leads to a new comparison.
  if (alike === undefined) {
    const words = ruleWords(tenth, detachment, rule)
    const known = [ruleWords(eleventh, detachment, rule), TENTH_WORDS.get(`${factionId}|${key}`)]
    // A missing rule gives undefined in both editions, and includes would then find a match.
    // Requiring words first prevents that, and rejects empty texts as well.
    alike = Boolean(words) && known.includes(words)
    answers.set(key, alike)
  }
  return alike
}

/** The changes that a detachment makes in a 10th-edition list. */
export const tenthEditionDetachmentMods = (factionId: string, detachment: string): readonly StatMod[] => [
  ...detachmentMods(factionId, detachment).filter(({ source = '' }) =>
    tenthPrintsAlike(factionId, detachment, source),
  ),
  ...(TENTH_MODS.get(`${factionId}|${detachment}`) ?? []),
]
