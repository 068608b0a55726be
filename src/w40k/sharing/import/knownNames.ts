import { wordsWithoutPunctuation } from '@/basics/names'
import { CODEX_SUFFIX } from '@/w40k/data/codex'
import { nameKey } from './parsedArmy'

/** Finds the game's name for what a player has written. A text that could mean two names finds neither. */
export interface KnownNames<T> {
  exact(name: string): T | undefined
  /** Finds a name despite other spelling or spaces, and despite added or missing words such as "squad". */
  same(name: string): T | undefined
  /** Finds the only name that begins with these words: "Tyranid Prime" finds "Tyranid Prime with Lash Whip". */
  start(name: string): T | undefined
  /**
   * Finds the only name that has these words, in any order, and at most one other: "Wardens" finds "Custodian Wardens".
   */
  part(name: string): T | undefined
  /** Finds a name next to words that no name has: "Bob - Captain", "Captain (5 models)". */
  amid(name: string): T | undefined
  /** Finds a name despite typing errors, even if one of its words is missing. */
  misspelt(name: string): T | undefined
}

const FILLERS = new Set(['of', 'the', 'with', 'w', 'in', 'and', 'a', 'an'])
/** Words that lists add or leave out. */
const GROUPS = ['squad', 'unit', 'mob', 'brood', 'team', 'model', 'primaris', 'task', 'force']

/** Makes different spellings equal: "armour" and "armor", "Boyz" and "boy". */
const canonWord = (word: string): string =>
  word
    .replace(/z/g, 's')
    .replace(/^daemon/, 'demon')
    .replace(/our/g, 'or')
    .replace(/grey/g, 'gray')
    .replace(/(?:(?<=x|ch)e)?s*$/, '')

const wordsOf = (text: string): string[] =>
  wordsWithoutPunctuation(text.normalize('NFKD').replace(/[\u0300-\u036f'’‘`´]/g, ''))
    .split(' ')
    .filter((word) => !FILLERS.has(word))

const canonWords = (text: string): string[] => wordsOf(text).flatMap((word) => canonWord(word) || [])

/**
 * Edit distance between two words; swapping two letters is one error. Stops early if the lengths differ by more than
 * `most`.
 */
function slipsBetween(a: string, b: string, most: number): number {
  if (Math.abs(a.length - b.length) > most) return most + 1
  let before: number[] = []
  let row = Array.from({ length: b.length + 1 }, (_, at) => at)
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++) {
      const same = a[i - 1] === b[j - 1]
      const swapped = i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]
      next[j] = Math.min(next[j - 1]! + 1, row[j]! + 1, row[j - 1]! + (same ? 0 : 1))
      if (swapped) next[j] = Math.min(next[j]!, before[j - 2]! + 1)
    }
    before = row
    row = next
  }
  return row[b.length]!
}

/** Whether a word is so short that a typing error could turn it into another. */
const isShort = ({ length }: string): boolean => length < 5

/** Number of typing errors accepted in a word. `alone`: whether the word is the whole name. */
const slipsAllowed = (word: string, alone: boolean): number => {
  if (isShort(word)) return alone || word.length < 4 ? 0 : 1
  return word.length < (alone ? 10 : 7) ? 1 : 2
}

interface Known<T> {
  item: T
  words: readonly string[]
}

/**
 * Indexes names. If several are written the same, the first is used. Lists may add or leave out the words of `owner`,
 * such as the faction's name.
 */
export function knownNames<T>(
  rows: readonly (readonly [name: string, item: T])[],
  owner = '',
): KnownNames<T> {
  const minor = new Set([...GROUPS, owner].flatMap(canonWords))
  // Whether a word is a number, such as "5x", or a model's number, as in "XV95 Ghostkeel".
  const isNumber = (word: string) => /^(?:x?\d+x?|[a-z]{2}\d+)$/.test(word)
  const isMinor = (word: string) => minor.has(word) || isNumber(word)
  const lettersOf = (words: readonly string[]) => words.join('')
  const majorOf = (words: readonly string[]) => lettersOf(words.filter((word) => !isMinor(word)))

  const byKey = new Map<string, T>()
  const byLetters = new Map<string, T | undefined>()
  const byMajor = new Map<string, T | undefined>()
  const known: Known<T>[] = []
  /** The words of all names, each with its spellings: "armor" is "armour", too. */
  const vocabulary = new Map<string, readonly string[]>()
  for (const [name, item] of rows) {
    const key = nameKey(name)
    if (!key || byKey.has(key)) continue
    byKey.set(key, item)
    if (name.endsWith(CODEX_SUFFIX)) continue
    const words = canonWords(name)
    known.push({ item, words })
    for (const word of wordsOf(name)) {
      const canon = canonWord(word)
      vocabulary.set(canon, canon === word ? [word] : [canon, word])
    }
    // If names of two items have the same letters, store undefined, so that neither is found.
    const add = (map: Map<string, T | undefined>, letters: string) =>
      map.set(letters, !letters || (map.has(letters) && map.get(letters) !== item) ? undefined : item)
    add(byLetters, lettersOf(words))
    add(byMajor, majorOf(words))
  }

  /**
   * Compares wanted words with the words of a name: counts typing errors (`slips`), and tells whether the name has no
   * further words (`whole`). Undefined if they don't match.
   */
  function difference(wanted: readonly string[], words: readonly string[], withSlips: boolean) {
    const left = [...words]
    const alone = wanted.filter((word) => !isMinor(word)).length < 2
    let slips = 0
    let isUnsure = false
    let found = false
    for (const word of wanted) {
      let at = left.indexOf(word)
      // A word that occurs in a name isn't a typing error: a Chaplain is no Captain.
      if (at < 0 && withSlips && !vocabulary.has(word)) {
        const most = slipsAllowed(word, alone)
        // Compare the word with every spelling of each word in the name: "aromur" is closer to "armour" than to
        // "armor".
        const counts = left.map((other) =>
          Math.min(...vocabulary.get(other)!.map((form) => slipsBetween(word, form, most))),
        )
        const least = Math.min(...counts)
        if (least <= most) {
          at = counts.indexOf(least)
          slips += least
          isUnsure ||= isShort(word)
        }
      }
      if (at >= 0) {
        found ||= !isMinor(left[at]!)
        left.splice(at, 1)
      } else if (!isMinor(word)) return undefined
    }
    const missing = left.filter((word) => !isMinor(word)).length
    return found && missing < 2 && !(isUnsure && slips > 1) ? { slips, whole: !missing } : undefined
  }

  function only(name: string, withSlips: boolean): T | undefined {
    const wanted = canonWords(name)
    const found = known.flatMap(({ item, words }) => {
      const unlike = difference(wanted, words, withSlips)
      return unlike ? [{ item, ...unlike }] : []
    })
    const least = Math.min(...found.map(({ slips }) => slips))
    const nearest = found.filter(({ slips }) => slips === least)
    const whole = nearest.filter((row) => row.whole)
    const items = new Set((whole.length ? whole : nearest).map(({ item }) => item))
    return items.size === 1 ? [...items][0] : undefined
  }

  const exact = (name: string): T | undefined => byKey.get(nameKey(name))

  function same(name: string): T | undefined {
    const words = canonWords(name)
    // Look up the name as written, then without its number, and only then without words such as "Primaris": "Rhino 2"
    // is a Rhino, not a Rhino Primaris.
    const spelt = [words, words.filter((word) => !isNumber(word))].map(lettersOf)
    return exact(name) ?? byLetters.get(spelt[0]!) ?? byLetters.get(spelt[1]!) ?? byMajor.get(majorOf(words))
  }

  function start(name: string): T | undefined {
    const wanted = canonWords(name)
    if (wanted.every(isMinor)) return undefined
    const items = new Set(
      known.flatMap(({ item, words }) => (wanted.every((word, at) => words[at] === word) ? [item] : [])),
    )
    return items.size === 1 ? [...items][0] : undefined
  }

  return {
    exact,
    same,
    start,
    part: (name) => only(name, false),
    amid(name) {
      const pieces = name.split(/["“”„«»()[\]:,]|\s[-–—]\s/)
      const [piece, ...others] = pieces.filter((text) =>
        canonWords(text).some((word) => vocabulary.has(word)),
      )
      return piece && !others.length ? same(piece) : undefined
    },
    misspelt: (name) => only(name, true),
  }
}
