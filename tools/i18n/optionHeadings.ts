import { contentNormal } from '../../src/i18n/content'
import type { TextWithPlaceholders } from './rulesForms'

// Finds the headings in Horus Heresy datasheets that need a translation, such as "May exchange bolter for:". Wargear
// keeps its English name. It is put in braces, so that one translation fits all weapons: "May exchange {bolter} for".

/** Matches a heading that is a phrase, not just a name such as "Oaths". */
const SAYS =
  /\b(?:may|must|can|have|takes?|swaps?|replace|exchange[ds]?|selects?|options?|one of|one in|equip|\d of \d)\b/i
/** Fields with headings (`HEADED`), and with names of wargear and models (`NAMED`). */
const HEADED = new Set(['weaponGroups', 'upgrades', 'group', 'options'])
const NAMED = new Set([...HEADED, 'weapon', 'fixedWeapons', 'models', 'subUnits'])
/** Names of wargear that headings also use as ordinary words. */
const PLAIN_WORDS = ['weapon', 'missile', 'mounted', 'melee', 'pistol', 'hunter', 'ranged']

/** Splits a heading: "May take (Traitor):" into "May take" and " (Traitor)". */
const HEADING = /^(.*?)((?: \([^()]*\))*)\s*:?$/

export interface Headings {
  texts: ReadonlySet<string>
  /** Puts the names of wargear and models in a heading in braces: "May exchange {bolter} for". */
  spoken: (said: string) => TextWithPlaceholders
}

export function optionHeadings(data: unknown): Headings {
  const texts = new Set<string>()
  const names = new Set<string>()
  const visit = (value: unknown, field = '') => {
    if (Array.isArray(value)) for (const item of value) visit(item, field)
    else if (value && typeof value === 'object') {
      for (const [key, inner] of Object.entries(value)) {
        if (typeof inner !== 'string') visit(inner, key)
        // The heading over options with a shared limit, followed by an id: "One Model may take#ce13-02dc".
        else if (key === 'capKey' && SAYS.test(inner)) texts.add(inner.split('#', 1)[0]!)
        else if (key === 'name' && NAMED.has(field)) {
          if (!SAYS.test(inner)) names.add(contentNormal(inner).toLowerCase())
          else if (HEADED.has(field)) texts.add(inner)
        }
      }
    }
  }
  visit(data)
  for (const word of PLAIN_WORDS) names.delete(word)
  const longestFirst = [...names].filter((name) => name.length > 2).sort((a, b) => b.length - a.length)
  const escaped = longestFirst.map((name) => name.replace(/[^\w\s]/g, String.raw`\$&`)).join('|')
  const named = new RegExp(String.raw`(?<![\w-])(?:${escaped})s?(?![\w-])`, 'gi')
  return { texts, spoken: (said) => ({ text: said, marked: [said.replace(named, '{$&}')] }) }
}

const piecesOf = (heading: string): [said: string, behind: string] => {
  const [, said = '', behind = ''] = HEADING.exec(contentNormal(heading)) ?? []
  return [said, behind]
}

/** The phrases to translate, such as "May exchange {bolter} for". Words in parentheses are separate phrases. */
export const headingsWithPlaceholders = ({ texts, spoken }: Headings): TextWithPlaceholders[] =>
  [...texts]
    .flatMap((heading) => {
      const [said, behind] = piecesOf(heading)
      return [said, ...[...behind.matchAll(/\(([^()]*)\)/g)].map(([, inner = '']) => inner)]
    })
    .filter((said) => SAYS.test(said))
    .map(spoken)

/**
 * The translated headings, each under both keys that the app looks up: "hh3::May take", and "May take:" as a sentence.
 */
export function translatedHeadings(
  { texts, spoken }: Headings,
  translate: (said: TextWithPlaceholders) => string | undefined,
  colon = ':',
): Map<string, string> {
  const result = new Map<string, string>()
  const localOf = (piece: string) => (SAYS.test(piece) ? translate(spoken(piece)) : piece)
  for (const heading of texts) {
    const [said, behind] = piecesOf(heading)
    const local = localOf(said)
    if (!local) continue
    const localBehind = behind.replace(/\(([^()]*)\)/g, (_, inner) => `(${localOf(inner) ?? inner})`)
    result.set(`hh3::${said}${behind}`, local + localBehind)
    result.set(`${said}${behind}:`, local + localBehind + colon)
  }
  return result
}
