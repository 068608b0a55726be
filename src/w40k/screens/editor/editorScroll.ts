import { useCallback, useRef, useState } from 'react'
import type { ScrollView, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { PILL_SCROLL_OFFSET } from '@/lists/PointsPill'
import { Spacing } from '@/theme/tokens'
import { usePageEffect } from '@/ui/pageOpening'
import { useStickyHeadHost } from '@/ui/StickyHeads'
import { topInWindow, unitPartKey, useUnitScroller, type WantedUnit } from './unitScroller'

/** Space left above a unit when the page scrolls to it, for the status bar and a pinned heading. */
const ROOM_ABOVE = 96

/** Scrolls the editor page, pins its headings, and keeps a unit in place when a change moves it to another section. */
export function useEditorScroll(split: boolean) {
  const page = useRef<ScrollView>(null)
  const banner = useRef<View>(null)
  const offset = useRef(0)
  const [farDown, setFarDown] = useState(false)
  const jumpTo = useCallback((y: number) => page.current?.scrollTo({ y, animated: false }), [])
  const glideTo = useCallback((y: number) => page.current?.scrollTo({ y, animated: true }), [])
  const unitScroller = useUnitScroller({
    start: () => banner.current,
    offset: () => offset.current,
    scrollTo: jumpTo,
    line: () => ROOM_ABOVE,
  })
  const heads = useStickyHeadHost({ line: useSafeAreaInsets().top, scrollTo: glideTo })

  // Reset the scroll position: another number of columns gives the list a new scroll view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: run whenever `split` changes, whatever its value
  usePageEffect(() => {
    offset.current = 0
    setFarDown(false)
  }, [split])

  return {
    page,
    banner,
    farDown,
    unitScroller,
    heads,
    jumpToTop: useCallback(() => jumpTo(0), [jumpTo]),
    glideToTop: () => glideTo(0),
    onScroll(y: number) {
      offset.current = y
      heads.onScroll(y)
      setFarDown(y > PILL_SCROLL_OFFSET)
    },
  }
}

/** Scrolling of the detail pane, which starts at the part of the unit that the player was sent to. */
export function useUnitPaneScroll({ uid, part }: WantedUnit) {
  const pane = useRef<ScrollView>(null)
  const start = useRef<View>(null)
  const unitScroller = useUnitScroller({
    start: () => start.current,
    // How far the start of the pane's content is above the top of the window. Added to a unit's position in the window,
    // it gives the unit's position in the pane.
    offset: () => -topInWindow(start.current),
    scrollTo: (y) => pane.current?.scrollTo({ y, animated: false }),
    line: () => Spacing.three,
  })
  usePageEffect(() => {
    if (part) unitScroller.show(unitPartKey(uid, part))
  }, [unitScroller, uid, part])
  return { pane, start, unitScroller }
}
