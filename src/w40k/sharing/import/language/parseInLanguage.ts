import type { Lang } from '@/i18n/tr'
import { cleanPastedText } from '@/lists/pastedText'
import type { EditionId } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { type CombatPatrol, patrolsFor, patrolUnits } from '@/w40k/lists/formats/patrols'
import { patrolFromLine } from '@/w40k/lists/formats/patrolText'
import { wordsKey } from '../namesWithin'
import { type ParsedText, parseArmy } from '../parseArmy'
import { lexiconOf } from './lexicon'
import { delocalizeArmy, listReverseIndexFor } from './nameIndex'
import { type LocalNames, normalizeListText } from './readingRules'

/** Reads a pasted list that may be written in another language. Without `names`, the game's names aren't translated. */
export function parseArmyInLanguage(
  pasted: string,
  language: Lang,
  names: LocalNames | undefined,
  edition: EditionId,
): ParsedText {
  const plain = cleanPastedText(pasted)
  const text = language === 'en' ? plain : normalizeListText(plain, language, names)
  const factions = getEditionFactions(edition)
  const index = names && listReverseIndexFor(`${edition}|${language}`, factions, names)
  const lexicon = lexiconOf(edition, index)
  return inEnglish(parseArmy(text, lexicon), language, names, edition)
}

/** Translates the game's names to English, as in the game data. */
function inEnglish(
  { format, army }: ParsedText,
  language: Lang,
  names: LocalNames | undefined,
  edition: EditionId,
): ParsedText {
  if (language === 'en' || !names) return { format, army }
  const factions = getEditionFactions(edition)
  const index = listReverseIndexFor(`${edition}|${language}`, factions, names)
  const english = delocalizeArmy(army, factions, index, language)
  const box = army.patrolName && patrolNamed(army.patrolName, edition, names)
  if (!box || !army.rawText) return { format, army: english }
  return {
    format,
    army: { ...english, patrolName: box.name, rawText: boxInEnglish(army.rawText, box, names) },
  }
}

const patrolNamed = (name: string, edition: EditionId, names: LocalNames): CombatPatrol | undefined =>
  patrolsFor(edition).find((box) => wordsKey(names(box.name) ?? '') === wordsKey(name)) ??
  patrolFromLine(`Combat Patrol: ${name}`)

/** Translates names in the text itself, since the units of a boxed force are read from there. */
function boxInEnglish(text: string, box: CombatPatrol, names: LocalNames): string {
  const english = [...patrolUnits(box), ...(box.detachment.enhancements ?? [])].map((item) => item.name)
  const pairs = english.flatMap((name) => {
    const local = names(name)
    return local ? [{ name, local }] : []
  })
  // Replace longer names first, since they may contain shorter ones.
  pairs.sort((a, b) => b.local.length - a.local.length)
  return pairs.reduce((now, { name, local }) => now.split(local).join(name), text)
}
