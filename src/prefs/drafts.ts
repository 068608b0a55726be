import { isSameJson, unlessEmpty } from '@/basics/fields'
import { asRecord, finiteNumber, type UnknownRecord } from '@/basics/readers'
import { pref } from './pref'
import { readObject } from './readers'

/** How long a draft is kept: later, nobody remembers having begun it. */
const LASTS_MS = 14 * 24 * 60 * 60_000

const isRemembered = (draft: unknown, lastsMs = LASTS_MS): boolean =>
  Math.abs(Date.now() - finiteNumber(asRecord(draft)?.at)) < lastsMs

/** Unsaved entries, by the name of their form. Kept even if the page or the app is closed. */
const drafts = pref({
  key: 'drafts',
  first: {},
  read: (text) =>
    Object.fromEntries(Object.entries(readObject(text)).filter(([, draft]) => isRemembered(draft))),
  synced: false,
})

/**
 * The unsaved entries of a form. `over` is the record that is being edited: if it has changed since, the draft is
 * ignored, since it would undo what somebody else has saved.
 */
export function readDraft(place: string, over?: object, lastsMs?: number): UnknownRecord | undefined {
  const draft = asRecord(drafts.get()[place])
  return isSameJson(draft?.over, over) && isRemembered(draft, lastsMs) ? asRecord(draft?.typed) : undefined
}

/**
 * Like `readDraft`, but for a form that holds only the changes to `over`. Saving them doesn't undo any others, so the draft
 * only loses the fields that have changed in the record since.
 */
export function readDraftChanges(place: string, over: object): UnknownRecord | undefined {
  const draft = asRecord(drafts.get()[place])
  if (!isRemembered(draft)) return undefined
  const [before, now] = [asRecord(draft?.over), asRecord(over)]
  const typed = Object.entries(asRecord(draft?.typed) ?? {})
  const kept = typed.filter(([field]) => isSameJson(before?.[field], now?.[field]))
  return unlessEmpty(Object.fromEntries(kept))
}

export function keepDraft(place: string, typed: object, over?: object): void {
  const draft = { typed, over, at: Date.now() }
  drafts.set((all) => ({ ...all, [place]: draft }))
}

export function forgetDraft(place: string): void {
  if (place in drafts.get()) drafts.set(({ [place]: _, ...others }) => others)
}
