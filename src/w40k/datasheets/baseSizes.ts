/*
 * Puts printed base sizes into translatable wording. baseSizeText splits off a note in parentheses
 * for noteText, then tries a bare size, a flying or oval base and a fixed phrase, in that order.
 * What it doesn't recognise comes back as printed.
 */
import { tg } from '@/i18n/content'
import { tr, trc, trk } from '@/i18n/tr'

/**
 * Has no capturing groups, so the patterns built from it can rely on their own group numbers.
 */
const SIZE = String.raw`\d+(?:\.\d+)?(?:\s*x\s*\d+(?:\.\d+)?)?\s*mm`

/**
 * Each text is both translation key and pattern. It enters the RegExp unescaped, so a new note
 * needs care with characters such as `.` or `(`.
 */
const BASE_NOTES = [
  trk('Armageddon model {size}'),
  trk('Dishonoured model {size}'),
  trk('Kill Team Infiltrators with bolt sniper rifles {size}'),
  trk('Navis Armsman {size} if armed with meltagun or plasmagun'),
  trk('Nob on {size}'),
  trk('{size} if equipped with transuranic arquebus'),
  trk('{size} if equipped with Heavy Mining Weapon'),
  trk('{size} with mole grenade launcher'),
  trk('{size} with Navis las-volley'),
  trk('{size} with tankstopper rifle'),
  trk('the nearest fit is the {size} oval a Chaos Daemon Seeker uses'),
].map((text) => ({ text, form: new RegExp(`^${text.replace('{size}', `(${SIZE})`)}$`, 'i') }))

const SHAPED = new RegExp(`^(${SIZE}) (flying|oval) base$`, 'i')
const WORDS_AND_SIZE = new RegExp(String.raw`^(.*\S)\s+(${SIZE})$`, 'i')

/**
 * Keys are lower case to match the lookup. The functions translate at each call, not once at load.
 */
const WORDED: ReadonlyMap<string, () => string> = new Map([
  ['use model', () => tr('As supplied with the model')],
  ['large flying base', () => tr('Large flying base')],
  ['small flying base', () => tr('Small flying base')],
  ['no official base size', () => tr('No official base size')],
  ['unique', () => trc('base', 'Unique')],
  ['hull', () => trc('base', 'Hull')],
  ['none', () => trc('base', 'None')],
])

/** The note in parentheses behind a base size. */
function noteText(note: string): string {
  for (const { text, form } of BASE_NOTES) {
    const size = form.exec(note)?.[1]
    if (size) return tr(text, { size })
  }
  const [, words, size] = WORDS_AND_SIZE.exec(note) ?? []
  return words ? `${tg(words)} ${size}` : note
}

/** A base size from the game data, in the app's own words. */
export function baseSizeText(printed: string): string {
  const text = printed.trim().replace(/\s+/g, ' ')
  // Takes the last note and passes the rest through again, so several notes are handled from the
  // end.
  const [, size, note] = /^(.+?) ?\(([^()]+)\)$/.exec(text) ?? []
  if (size && note) return `${baseSizeText(size)} (${noteText(note)})`
  if (new RegExp(`^${SIZE}$`, 'i').test(text)) return text
  const [, measure, shape] = SHAPED.exec(text) ?? []
  if (shape) {
    return shape.toLowerCase() === 'oval'
      ? tr('{size} oval base', { size: measure })
      : tr('{size} flying base', { size: measure })
  }
  return WORDED.get(text.toLowerCase())?.() ?? printed
}
