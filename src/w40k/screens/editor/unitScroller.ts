import { createContext, type RefObject, use, useLayoutEffect, useRef, useState } from 'react'
import type { View } from 'react-native'

/** Keeps a unit under the player's finger when a change to it moves it to another section of the list. */
export interface UnitScroller {
  /** Registers the view of a unit. Returns a function that removes it. */
  place(uid: string, entry: View): () => void
  /**
   * Remembers where the unit is in the window, so that the page can scroll it back there after a change moves it. Must
   * be called before the change.
   */
  hold(uid: string): void
  /**
   * Updates the position remembered by `hold`, in case the page has scrolled since. Must be called just before the unit
   * moves.
   */
  moves(): void
  /** Scrolls to the unit, at once or as soon as it has been rendered. */
  show(uid: string): void
}

/** A part of the unit panel that another page can send the player to. */
export type UnitPanelLinkTarget = 'enhancement'

export interface WantedUnit {
  uid: string
  part?: UnitPanelLinkTarget
}

/** Key by which `UnitScroller` finds a part of a unit. */
export const unitPartKey = (uid: string, part: UnitPanelLinkTarget): string => `${uid}/${part}`

export const UnitScrollerContext = createContext<UnitScroller | undefined>(undefined)

/** Ref for the view of a unit's part, so that the page can scroll to it. */
export function useUnitPartRef(uid: string, part: UnitPanelLinkTarget): RefObject<View | null> {
  const view = useRef<View>(null)
  const unitScroller = use(UnitScrollerContext)
  useLayoutEffect(() => {
    if (view.current) return unitScroller?.place(unitPartKey(uid, part), view.current)
  }, [unitScroller, uid, part])
  return view
}

interface ScrolledPage {
  /** A view above everything that a change can move. Its position in the window tells how far the page has scrolled. */
  start(): View | null
  offset(): number
  scrollTo(offset: number): void
  /** Where in the window a unit ends up when the page scrolls to it. */
  line(): number
}

/**
 * Lets a page scroll to its units, and keep a unit where it is in the window when a change moves it to another section.
 */
export function useUnitScroller(page: ScrolledPage): UnitScroller {
  const [units] = useState(() => createUnitScroller(page))
  return units
}

const HOLD_MS = 1000
export const topInWindow = (view: View | null) => view?.getBoundingClientRect().top ?? 0

function createUnitScroller(page: ScrolledPage): UnitScroller {
  const entries = new Map<string, View>()
  const wanted = new Set<string>()
  const reach = (entry: View) => page.scrollTo(page.offset() + topInWindow(entry) - page.line())
  let held: { uid: string; top: number; origin: number; until: number } | undefined
  return {
    place(uid, entry) {
      entries.set(uid, entry)
      if (wanted.delete(uid)) reach(entry)
      if (held?.uid === uid) {
        // Measure the scroll position, because browsers may have changed it by themselves.
        const offset = held.origin - topInWindow(page.start())
        if (Date.now() < held.until) page.scrollTo(offset + topInWindow(entry) - held.top)
        held = undefined
      }
      return () => {
        if (entries.get(uid) === entry) entries.delete(uid)
      }
    },
    hold(uid) {
      const entry = entries.get(uid)
      const origin = page.offset() + topInWindow(page.start())
      held = entry && { uid, top: topInWindow(entry), origin, until: Date.now() + HOLD_MS }
    },
    moves() {
      const entry = held && entries.get(held.uid)
      if (held && entry) held.top = topInWindow(entry)
    },
    show(uid) {
      const entry = entries.get(uid)
      if (entry) reach(entry)
      else wanted.add(uid)
    },
  }
}
