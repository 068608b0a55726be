import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { draftAt, forgetDraft, keepDraft } from '@/prefs/drafts'
import { ANON } from '@/sync/signedOut'
import { account, identityOf } from './identity'

export type ChangeForm<T> = (change: Partial<T> | ((form: T) => T)) => void

export interface Draft<T> {
  form: T
  change: ChangeForm<T>
  /** Whether the form came back with what was left in it. */
  begun: boolean
  startAnew: () => void
  /** For what was saved, or put away on purpose. */
  forget: () => void
}

/** Stored records know no undefined: what the player has cleared would come back. */
const stored = (form: object) =>
  Object.fromEntries(Object.entries(form).map(([field, value]) => [field, value ?? null]))
const restored = (draft: object) =>
  Object.fromEntries(Object.entries(draft).map(([field, value]) => [field, value ?? undefined]))

/** An emptied field says no more than one that was never filled. */
const entered = (form: object) => JSON.stringify(form, (_, value) => (value === '' ? undefined : value))

/**
 * The state of a form that a button saves. Whatever takes the player away before that, it is there again when they come
 * back, for two weeks. `place` names the form and what it is about; `first` shows as long as nothing is entered. A form that
 * changes what is saved already gives that as `over`: once somebody else has changed it, theirs stays. The app's next
 * version opens the same drafts: a field that is of another type by then needs another name.
 */
export function useDraft<T extends object>(
  place: string,
  first: T,
  over?: object,
  lastsMs?: number,
): Draft<T> {
  const own = `${place}:${useStore(account, identityOf)}`
  // Who signs in goes on with what they have begun before.
  const [from] = useState(() => (draftAt(own, over, lastsMs) ? own : `${place}:${ANON}`))
  const [typed, setTyped] = useState(() => {
    const left = draftAt(from, over, lastsMs)
    return left && { ...first, ...restored(left) }
  })
  const [begun, setBegun] = useState(typed !== undefined)
  const latest = useRef(first)
  latest.current = typed ?? first
  // A number that is still being typed is told only as its form goes.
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
      // At each letter, one change of what is stored.
      if (from !== own) forgetDraft(from)
      // Where the form holds only changes, an emptied field is one.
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

/** For logging a game: a week later it is the next one, which has another day and opponent. */
export const useGameDraft = <T extends object>(place: string, first: T): Draft<T> =>
  useDraft(place, first, undefined, GAME_LASTS_MS)
