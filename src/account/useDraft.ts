import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { forgetDraft, keepDraft, readDraft, readDraftChanges } from '@/prefs/drafts'
import { ANON } from '@/sync/signedOut'
import { account, identityOf } from './identity'

export type FormUpdater<T> = (change: Partial<T> | ((form: T) => T)) => void

export interface Draft<T> {
  form: T
  change: FormUpdater<T>
  /** Whether the form was restored with unsaved entries. */
  begun: boolean
  startAnew: () => void
  /** Call this once the form is saved, or discarded on purpose. */
  forget: () => void
}

/** Stores undefined fields as null: JSON drops them, and a value that the player has cleared would come back. */
const stored = (form: object) =>
  Object.fromEntries(Object.entries(form).map(([field, value]) => [field, value ?? null]))
const restored = (draft: object) =>
  Object.fromEntries(Object.entries(draft).map(([field, value]) => [field, value ?? undefined]))

/** A form's entries as a text, to compare them. An emptied field counts the same as one that was never filled. */
const entered = (form: object) => JSON.stringify(form, (_, value) => (value === '' ? undefined : value))

/**
 * The state of a form. Unsaved entries are kept for two weeks. If you change a field's type, rename the field, since a
 * stored entry may still have the old type.
 * `place` names the form and its subject, such as "club 7". `over` is the saved record that the form edits, if any. If
 * `first` is empty, the form holds only the changes to that record.
 */
export function useDraft<T extends object>(
  place: string,
  first: T,
  over?: object,
  lastsMs?: number,
): Draft<T> {
  const own = `${place}:${useStore(account, identityOf)}`
  const read = (at: string) =>
    over && !Object.keys(first).length ? readDraftChanges(at, over) : readDraft(at, over, lastsMs)
  // A player who signs in can continue a draft that they began while signed out.
  const [from] = useState(() => (read(own) ? own : `${place}:${ANON}`))
  const [typed, setTyped] = useState(() => {
    const left = read(from)
    return left && { ...first, ...restored(left) }
  })
  const [begun, setBegun] = useState(typed !== undefined)
  const latest = useRef(first)
  latest.current = typed ?? first
  // Whether the draft was deleted. A number field that is still open reports its value when the form closes, which must
  // not save the draft again.
  const isForgotten = useRef(false)
  const forget = () => {
    isForgotten.current = true
    forgetDraft(from)
    forgetDraft(own)
  }
  return {
    form: latest.current,
    change(change) {
      const before = latest.current
      const next = typeof change === 'function' ? change(before) : { ...before, ...change }
      latest.current = next
      setTyped(next)
      // Delete the copy from before the player signed in.
      if (from !== own) forgetDraft(from)
      // Compare the whole records. In a form that holds only changes, an emptied field would otherwise look unchanged.
      if (entered({ ...over, ...next }) === entered({ ...over, ...first })) forgetDraft(own)
      else if (!isForgotten.current) keepDraft(own, stored(next), over)
    },
    begun,
    startAnew() {
      forget()
      isForgotten.current = false
      setBegun(false)
      setTyped(undefined)
    },
    forget,
  }
}

const GAME_LASTS_MS = 2 * 24 * 60 * 60_000

/** For logging a game. The draft is kept only for two days: a week later, the player is logging another game. */
export const useGameDraft = <T extends object>(place: string, first: T): Draft<T> =>
  useDraft(place, first, undefined, GAME_LASTS_MS)
