/*
 * Turns pasted text, a scanned QR code, a short link or a picked file into one `ImportResult`,
 * which tells the caller what to do next. Share codes become a finished roster at once, while
 * plain text and files are parsed, matched with the game data and returned as a preview. A short
 * link is only recognised here at first: the caller passes its id to `followLink`, which fetches
 * the code and reads it like any other. Text goes through the cheap checks before the slow
 * matching, and expected failures come back as a `problem` with a message to show.
 */
import { tr } from '@/i18n/tr'
import { runInSlices } from '@/platform/idle'
import { type PickedFile, readPickedBytes } from '@/platform/pickedFile'
import { systemOfEdition, systemOffered } from '@/prefs/gameSystems'
import type { EditionId } from '@/w40k/data/records'
import type { Roster } from '@/w40k/lists/records'
import {
  compactToRoster,
  decodeRosterShare,
  otherEditionCodeMessage,
  shareEditionOf,
} from '@/w40k/lists/shareCode'
import { unitsLeftOut } from '@/w40k/sharing/import/codedArmy'
import { listNamesOf } from '@/w40k/sharing/import/language/listNames'
import { parseArmyInLanguage } from '@/w40k/sharing/import/language/parseInLanguage'
import { detectListLanguage } from '@/w40k/sharing/import/language/readingRules'
import { type MatchedArmy, matchArmyInSteps } from '@/w40k/sharing/import/matchArmy'
import { noUnitsMessage } from '@/w40k/sharing/import/opponentList'
import type { ParsedText } from '@/w40k/sharing/import/parseArmy'
import { type ListFormat, mayHaveUnits } from '@/w40k/sharing/import/parsedArmy'
import { MAX_ROSTER_FILE_BYTES, readRosterFile } from '@/w40k/sharing/import/rosterFile'
import { linkProblem, readListPointer, resolveShortLink } from '@/w40k/sharing/listLinks'

/** The result of reading a paste, a scan or a file. */
export type ImportResult =
  | { kind: 'nothing' }
  | { kind: 'problem'; message: string }
  /** A list shared from the app, which is imported without a preview. */
  | { kind: 'list'; roster: Roster; leftOut: string[] }
  /** `message`: a problem that came up later, while the preview stays on screen. */
  | { kind: 'preview'; army: MatchedArmy; format: ListFormat; message?: string }
  /** A short link, to be followed with `followLink`. */
  | { kind: 'link'; id: string }

const problem = (message: string): ImportResult => ({ kind: 'problem', message })

/** Patterns that recognise lists of other games, each with the message to show. */
const OTHER_GAMES: readonly [RegExp, () => string][] = [
  [
    /^(?:QVH1|Game: The Horus Heresy\b)/m,
    () =>
      tr('That is a Horus Heresy force code. Switch to The Horus Heresy and import it from its Forces page.'),
  ],
  [
    /^QVKT1/m,
    () => tr('That is a Kill Team roster. Switch to Kill Team and import it from its Rosters page.'),
  ],
  [/^QVNE1/m, () => tr('That is a Necromunda gang. Switch to Necromunda and import it from its Gangs page.')],
]

/**
 * The patterns have the `m` flag, so a mark counts at the start of any line, not just at the start
 * of the text.
 */
function otherGameProblem(text: string): ImportResult | undefined {
  const found = OTHER_GAMES.find(([mark]) => mark.test(text))
  return found && problem(found[1]())
}

/** Up to this length, a text without any units isn't reported as a problem, since it is probably still being typed. */
const SHORT_TEXT = 20

type Source = 'paste' | 'scan'

const emptyCode = (source: Source) =>
  problem(
    source === 'scan'
      ? tr('That QR code didn’t contain any units this app recognises.')
      : tr('That Quorvel code didn’t contain any units this app recognises.'),
  )

/** Reads the list in a share code; undefined if the text isn't one. */
function readCode(text: string, edition: EditionId, source: Source): ImportResult | undefined {
  const code = decodeRosterShare(text)
  if (!code) return undefined
  const made = shareEditionOf(code)
  // The edition is compared before the code is turned into a roster, so a code from another
  // edition gets a message that names the mismatch instead of a list matched with the wrong data.
  if (made !== edition) {
    return problem(otherEditionCodeMessage(made, systemOffered(systemOfEdition(made))))
  }
  const roster = compactToRoster(code)
  // Units that didn't make it into the roster are passed on in `leftOut`. If none made it, the
  // result is a problem, so an empty list is not imported.
  return roster.units.length
    ? { kind: 'list', roster, leftOut: unitsLeftOut(code, roster) }
    : emptyCode(source)
}

export async function followLink(id: string, edition: EditionId, source: Source): Promise<ImportResult> {
  const answer = await resolveShortLink(id)
  // The answer holds either a code or an error. A code that can't be decoded leaves `reading`
  // undefined and is reported below as a dead link, the same as a link without a target.
  const reading = 'code' in answer ? readCode(answer.code, edition, source) : undefined
  if (reading) return reading
  return problem(linkProblem('error' in answer ? answer.error : 'dead'))
}

/** Matches a parsed list with the game data. */
async function preview({ army, format }: ParsedText, edition: EditionId): Promise<ImportResult | undefined> {
  // Skips the matching when the parsed text can't contain units. The caller decides what undefined
  // means: a message for a file, perhaps silence for text.
  if (!mayHaveUnits(army)) return undefined
  const matched = await runInSlices(matchArmyInSteps(army, edition))
  return matched.units.length ? { kind: 'preview', army: matched, format } : undefined
}

/**
 * The order matters: a short link or share code is recognised first, then lists of other games,
 * and only what remains is parsed as a written list.
 */
export async function readPasted(pasted: string, edition: EditionId): Promise<ImportResult> {
  const text = pasted.trim()
  if (!text) return { kind: 'nothing' }
  const pointer = readListPointer(text)
  if (pointer?.kind === 'short') return { kind: 'link', id: pointer.id }
  // A link that carries its code is read from that code. Without a pointer, the whole text is
  // tried as a code.
  const list = readCode(pointer?.code ?? text, edition, 'paste')
  if (list) return list
  const elsewhere = otherGameProblem(text)
  if (elsewhere) return elsewhere

  const language = detectListLanguage(pasted)
  // If the names for the language fail to load, the list is still parsed, just without them.
  const names = await listNamesOf(language).catch(() => undefined)
  const found = await preview(parseArmyInLanguage(pasted, language, names, edition), edition)
  // The trimmed length counts: 20 characters without a unit still give `nothing`, 21 give the
  // message.
  return found ?? (text.length > SHORT_TEXT ? problem(noUnitsMessage()) : { kind: 'nothing' })
}

/** Reads a QR code; undefined if the code isn't meant for this page. */
export function readScanned(text: string, edition: EditionId): ImportResult | undefined {
  const pointer = readListPointer(text)
  if (pointer?.kind === 'short') return { kind: 'link', id: pointer.id }
  // Text that is not a list pointer can only be a list of another game here; otherwise the result
  // is undefined and the scanner may go on. Written lists are not parsed from a scan.
  return pointer ? readCode(pointer.code, edition, 'scan') : otherGameProblem(text)
}

export const ROSTER_FILE_TYPES = [
  'chemical/x-rosdal',
  'application/octet-stream',
  'application/zip',
  'application/x-zip-compressed',
  'application/xml',
  'text/xml',
  'text/plain',
  'application/json',
]
export const ROSTER_FILE_ENDINGS = ['.ros', '.rosz', '.regiztry']

export async function readPickedFile(file: PickedFile, edition: EditionId): Promise<ImportResult> {
  try {
    // A file of unknown size counts as 0 and is read. One known to be too large is rejected before
    // its bytes are loaded.
    const tooLarge = (file.size ?? 0) > MAX_ROSTER_FILE_BYTES
    const parsed = tooLarge ? undefined : readRosterFile(await readPickedBytes(file))
    if (!parsed) {
      return problem(
        tr('That file doesn’t look like a BattleScribe (.ros, .rosz) or Rosterizer (.regiztry) list.'),
      )
    }
    const empty =
      parsed.format === 'rosterizer'
        ? tr('No units found in that Rosterizer file.')
        : tr('No units found in that BattleScribe file.')
    // The `await` has to stay inside the `try`, so that an error during matching also ends in the
    // message for a broken file.
    return (await preview(parsed, edition)) ?? problem(empty)
  } catch {
    return brokenFileProblem()
  }
}

/**
 * Also used by the import page when picking the file itself fails.
 */
export const brokenFileProblem = (): ImportResult =>
  problem(
    tr('Couldn’t read that file. Make sure it’s a BattleScribe .ros/.rosz or a Rosterizer .regiztry export.'),
  )
