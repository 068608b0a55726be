import { createContext, useState } from 'react'
import type { View } from 'react-native'

/** Keeps a unit under the player's finger when what they change there moves it to another section of the list. */
export interface SteadyUnits {
  /** A unit is drawn at a place of its own; gives the function that takes it away. */
  place(uid: string, entry: View): () => void
  /** The next change may move the unit. */
  hold(uid: string): void
  /** It moves now: from where the player sees it, since the page may have scrolled meanwhile. */
  moves(): void
  /** Scrolls to the unit, or as soon as it is drawn. */
  show(uid: string): void
}

export const SteadyUnitsCtx = createContext<SteadyUnits | undefined>(undefined)

interface ScrolledPage {
  /** Scrolls with the page, above everything that a change moves. */
  start(): View | null
  offset(): number
  scrollTo(offset: number): void
}

/** Run by the page that scrolls the list. */
export function useSteadyUnits(page: ScrolledPage): SteadyUnits {
  const [units] = useState(() => steadyUnits(page))
  return units
}

const HOLD_MS = 1000
/** A shown unit stands below the window's edge and what is pinned there. */
const ROOM_ABOVE = 96
const topOf = (view: View | null) => view?.getBoundingClientRect().top ?? 0

function steadyUnits(page: ScrolledPage): SteadyUnits {
  const entries = new Map<string, View>()
  let wanted: string | undefined
  const reach = (entry: View) => {
    wanted = undefined
    page.scrollTo(page.offset() + topOf(entry) - ROOM_ABOVE)
  }
  let held: { uid: string; top: number; origin: number; until: number } | undefined
  return {
    place(uid, entry) {
      entries.set(uid, entry)
      if (wanted === uid) reach(entry)
      if (held?.uid === uid) {
        // Browsers scroll by themselves when something above changes: only what is measured now counts.
        const offset = held.origin - topOf(page.start())
        if (Date.now() < held.until) page.scrollTo(offset + topOf(entry) - held.top)
        held = undefined
      }
      return () => {
        if (entries.get(uid) === entry) entries.delete(uid)
      }
    },
    hold(uid) {
      const entry = entries.get(uid)
      const origin = page.offset() + topOf(page.start())
      held = entry && { uid, top: topOf(entry), origin, until: Date.now() + HOLD_MS }
    },
    moves() {
      const entry = held && entries.get(held.uid)
      if (held && entry) held.top = topOf(entry)
    },
    show(uid) {
      const entry = entries.get(uid)
      if (entry) reach(entry)
      else wanted = uid
    },
  }
}
