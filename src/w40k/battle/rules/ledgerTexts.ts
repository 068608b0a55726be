/*
 * Turns ledger entries into text in the reader's language. An entry that carries a usable phrase
 * is rendered from it. Otherwise its stored English reason is taken apart by known prefixes, then
 * tried as a whole, as two parts around a colon, and as a list of names, and is shown unchanged if
 * nothing fits.
 */
import { shownName, tg, tgRule } from '@/i18n/content'
import { phraseOf, say } from '@/i18n/phrase'
import { joinWithColon, tr, trc, trk } from '@/i18n/tr'
import type { CpLogEntry, CpLogEntryKind } from '../records'

/**
 * Functions, so that each label is translated when it is shown and not when the module loads.
 */
const KIND_LABELS: Record<CpLogEntryKind, () => string> = {
  turn: () => tr('Command CP'),
  ability: () => tr('CP ability'),
  discard: () => trc('ledger', 'Discard'),
  stratagem: () => tr('Stratagem'),
  undo: () => trc('ledger', 'Undo'),
  primary: () => tr('Primary'),
  secondary: () => tr('Secondary'),
  change: () => trc('ledger', 'Change'),
  manual: () => tr('Adjusted'),
}
const labels = new Map(Object.entries(KIND_LABELS))

/** Entries from other app versions may have an unknown kind, shown as "Change". */
export const cpKindLabel = (kind: string): string => (labels.get(kind) ?? KIND_LABELS.change)()

/** Fixed reasons for a change in command points, listed so that they get translated. */
export const CP_REASON_WORDS = [trk('Command phase'), trk('Adjusted +'), trk('Adjusted −')] as const

const USED = trk('Used: {name}')

/**
 * The prefix is the untranslated text without its placeholder, so it must match the wording in
 * which reasons are stored.
 */
const NAMED = [
  trk('Discard for CP: {name}'),
  trk('Discarded: {name}'),
  trk('Undiscarded: {name}'),
  trk('New Orders: {name}'),
  trk('Swapped back: {name}'),
  trk('Removed: {name}'),
  trk('Stratagem: {name}'),
  USED,
].map((text) => ({ text, prefix: text.replace('{name}', '') }))

/**
 * Calls itself for what follows an undo or redo: "Undo: Used: Overlord" first loses 6 characters,
 * then "Used: Overlord" is matched by its prefix.
 */
function cpReasonText(reason: string): string {
  if (reason.startsWith('Undo: ')) return tr('Undo: {what}', { what: cpReasonText(reason.slice(6)) })
  if (reason.startsWith('Redo: ')) return tr('Redo: {what}', { what: cpReasonText(reason.slice(6)) })
  const named = NAMED.find(({ prefix }) => reason.startsWith(prefix))
  if (named) {
    const name = reason.slice(named.prefix.length)
    return tr(named.text, { name: named.text === USED ? tgRule(name) : tg(name) })
  }
  // An unchanged result means that there is no differing translation, so the next attempt follows.
  const whole = tg(reason)
  if (whole !== reason) return whole
  const colon = reason.indexOf(': ', 1)
  if (colon > 0) {
    const parts = [reason.slice(0, colon), reason.slice(colon + 2)]
    const [name, text] = parts.map(tg) as [string, string]
    if (name !== parts[0] || text !== parts[1]) return joinWithColon(name, text)
  }
  // One unknown name is enough to keep the whole reason as it is, since the comma may belong to an
  // ordinary sentence.
  const names = reason.split(', ').map(shownName)
  return names.length > 1 && names.every((name) => name !== null) ? names.join(', ') : reason
}

/** The entry in the reader's language. */
export function cpEntryText({ said, reason }: CpLogEntry): string {
  const phrase = phraseOf(said)
  return phrase ? say(phrase) : cpReasonText(reason)
}
