import { tr, trn } from '@/i18n/tr'
import { runInSlices } from '@/platform/idle'
import { EDITION_IF_UNNAMED, PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { EditionId } from '@/w40k/data/records'
import { otherEditionCodeMessage } from '@/w40k/lists/shareCode'
import { linkProblem, readListPointer, resolveShortLink } from '../listLinks'
import { rosterToShared } from '../sharedArmy'
import { armyFromCode, type CodedArmy } from './codedArmy'
import { buildImportedRoster } from './importedRoster'
import { parseArmyInLanguage } from './language/parseInLanguage'
import { detectListLanguage, type LocalNames } from './language/readingRules'
import { matchArmyInSteps, surplusWargear, unrecognisedNames } from './matchArmy'
import { mayHaveUnits } from './parsedArmy'

export type OpponentListResult =
  | CodedArmy
  | { kind: 'empty' | 'heresy' | 'no-units' | 'no-faction' }
  /** The datasheets of the battle's edition could not be fetched, or a link leads to no list. */
  | { kind: 'no-data'; message: string }

interface OpponentListOptions {
  displayName?: string
  /** Edition of the battle. */
  edition?: EditionId
  loadNames?: (language: string) => Promise<LocalNames | undefined>
}

/** Reads the opponent's army from a text, a code or a link. */
export async function readOpponentList(
  pasted: string,
  options: OpponentListOptions = {},
): Promise<OpponentListResult> {
  const text = pasted.trim()
  const pointer = readListPointer(text)
  const link = pointer?.kind === 'short' ? await resolveShortLink(pointer.id) : pointer
  const read = await readArmy(text, link && 'code' in link ? link.code : text, options)
  return read.kind !== 'army' && link && 'error' in link
    ? { kind: 'no-data', message: linkProblem(link.error) }
    : read
}

/**
 * Reads the army from `code` if that is a share code, and otherwise from `text`. If a link's code can't be read, the
 * text beside it may still contain the list.
 */
async function readArmy(
  text: string,
  code: string,
  { displayName, edition = EDITION_IF_UNNAMED, loadNames }: OpponentListOptions,
): Promise<OpponentListResult> {
  if (!text) return { kind: 'empty' }
  const coded = armyFromCode(code, displayName, edition)
  if (coded) return coded
  if (text.startsWith('QVH1')) return { kind: 'heresy' }

  const language = detectListLanguage(text)
  const names = language === 'en' ? undefined : await loadNames?.(language).catch(() => undefined)
  const { format, army } = parseArmyInLanguage(text, language, names, edition)
  if (!mayHaveUnits(army)) return { kind: 'no-units' }
  const matched = await runInSlices(matchArmyInSteps(army, edition))
  // A text may hold nothing but headings and remarks.
  if (!matched.units.length) return { kind: 'no-units' }
  const roster = buildImportedRoster(matched)
  if (!roster) return { kind: 'no-faction' }
  if (!roster.units.length) return { kind: 'no-units' }
  const saysAttachments = roster.units.some(({ attachedToUid }) => attachedToUid)
  return {
    kind: 'army',
    army: {
      ...rosterToShared(roster, displayName?.trim()),
      ...(!saysAttachments && { attachmentsUnknown: true }),
    },
    format,
    unmatched: [...matched.unmatched, ...unrecognisedNames(matched)],
    surplus: surplusWargear(matched),
  }
}

export const noUnitsMessage = (): string =>
  tr(
    'Couldn’t find any units. Paste a list exported from Quorvel (text or share code), the official army app, New Recruit, ListForge, or War Organ.',
  )

/** Tells the player why no army could be read. Null if one was, or if the text was empty. */
export function opponentListProblem(result: OpponentListResult): string | null {
  switch (result.kind) {
    case 'no-units':
      return noUnitsMessage()
    case 'no-faction':
      return tr(
        'The units read, but not the army they belong to. Paste the whole list, with the line that names its faction.',
      )
    case 'no-data':
      return result.message
    case 'heresy':
      return tr('That is a Horus Heresy force code. Switch to The Horus Heresy to track that battle.')
    case 'other-edition':
      return result.made === PRESENT_EDITION
        ? otherEditionCodeMessage(result.made, true)
        : tr('That list was made for 10th Edition. Battles here are tracked in 11th Edition.')
    default:
      return null
  }
}

export const leftOutLine = (count: number | undefined): string | null =>
  count
    ? trn(
        count,
        '{n} unit in their list is not in this version of Quorvel and was left out.',
        '{n} units in their list are not in this version of Quorvel and were left out.',
      )
    : null
