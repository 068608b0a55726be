import { Activity, type ReactNode, useDeferredValue, useId, useState, useSyncExternalStore } from 'react'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { LaidOut } from '@/platform/LaidOut'
import { createSignal } from '@/platform/signal'
import { isWebApp } from '@/platform/webApp'
import { whenAnswered } from '@/platform/whenAnswered'
import { buildAhead, KEPT_MS } from './buildAhead'

/** A player who chooses something seldom goes on sooner. */
const PAUSE_MS = 400

export function createUnfolding() {
  let isAhead = false
  let callOff = () => {}
  const changed = createSignal()
  const set = (next: boolean) => {
    isAhead = next
    changed.emit()
  }
  return {
    listen: changed.on,
    get: () => isAhead,
    /** For the finger's coming down on what opens it: a browser builds it while the finger rests. */
    prepare() {
      callOff()
      if (isWebApp)
        callOff = buildAhead(
          () => set(true),
          () => set(false),
        )
    },
    /** For what is likely to open next, whenever that would look different: builds it in a pause. */
    prepareSoon() {
      callOff()
      if (!isWebApp) return
      const keep = whenAnswered(() => isAhead && set(false))
      const timer = setTimeout(() => set(true), PAUSE_MS)
      callOff = () => {
        keep()
        clearTimeout(timer)
      }
    },
    /** Something else is likely to open next, or it has opened. */
    forget() {
      callOff()
      const timer = setTimeout(() => set(false), KEPT_MS)
      callOff = () => clearTimeout(timer)
    },
  }
}

/** What opens in its place at a press. */
export type Unfolding = ReturnType<typeof createUnfolding>

export const useUnfolding = (): Unfolding => useState(createUnfolding)[0]

interface UnfoldedProps {
  of: Unfolding
  open: boolean
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/** Stands where there is no gap: it is there before it opens. */
export function Unfolded({ of, open, style, children }: UnfoldedProps) {
  const id = useId()
  const isAhead = useSyncExternalStore(of.listen, of.get)
  // It goes out of sight at once, and is cleared away later.
  const lingers = useDeferredValue(open) && isWebApp
  return (
    (open || isAhead || lingers) && (
      <Activity mode={open ? 'visible' : 'hidden'}>
        <View id={id} style={[style, !open && UNSEEN]}>
          {children}
          <LaidOut of={id} />
        </View>
      </Activity>
    )
  )
}

/** Only browsers build ahead: until it opens, it has its layout and takes no room. */
const UNSEEN = { height: 0, overflow: 'hidden', visibility: 'hidden' } as ViewStyle
