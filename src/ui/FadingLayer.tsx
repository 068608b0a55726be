import { NavigationContext } from 'expo-router/react-navigation'
import { createContext, type ReactNode, use, useEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { FadingView } from '@/platform/FadingView'
import { noFocusRing, trapFocus } from '@/platform/keyboardFocus'
import { onBackAction } from './backStack'
import { followFront } from './modalSlots'

export const FADE_MS = 200

/** True inside a layer that is fading out. */
export const OverlayLeavingContext = createContext(false)

/**
 * True inside a container that covers the whole page: an `Overlay` can then be drawn there, without a window of its
 * own.
 */
export const FillsPageContext = createContext(false)

/** Called by a layer when it covers the page below; the layer calls the returned function when it no longer does. */
export const CoveringLayerContext = createContext<() => () => void>(() => () => {})

/** Whether layers cover the content below them, which screen readers then skip. */
export function useCoveringLayers() {
  const [layers, setLayers] = useState(0)
  const [cover] = useState(() => () => {
    setLayers((count) => count + 1)
    return () => setLayers((count) => count - 1)
  })
  return { covered: layers > 0, cover }
}

export interface LayerProps {
  visible: boolean
  children?: ReactNode
  /** Called on the system's back action; an empty function keeps the layer open. */
  onRequestClose?: () => void
}

/** True while something is visible and until it has faded out. */
export function useVisibleUntilFaded(visible: boolean, fadeMs = FADE_MS): boolean {
  const [open, setOpen] = useState(visible)
  if (visible && !open) setOpen(true)
  useEffect(() => {
    if (visible || !open) return
    const timer = setTimeout(() => setOpen(false), fadeMs)
    return () => clearTimeout(timer)
  }, [visible, open, fadeMs])
  return open
}

/**
 * A layer that fills its parent and fades in and out. While fading out it keeps showing its last content, which can't
 * be touched; each opening mounts new content.
 */
export function FadingLayer(props: LayerProps) {
  const { visible } = props
  const open = useVisibleUntilFaded(visible)
  const [openings, setOpenings] = useState(0)
  const [wasVisible, setWasVisible] = useState(visible)
  if (visible !== wasVisible) {
    setWasVisible(visible)
    if (visible) setOpenings(openings + 1)
  }
  return open ? <OpenLayer key={openings} {...props} /> : null
}

function OpenLayer({ visible, children, onRequestClose }: LayerProps) {
  const layer = useRef<View>(null)
  const held = useRef(children)
  if (visible) held.current = children

  const navigation = use(NavigationContext)
  const cover = use(CoveringLayerContext)
  const close = useRef(onRequestClose)
  close.current = onRequestClose
  useEffect(() => {
    if (!visible) return
    const releaseFocus = trapFocus(layer.current)
    // Removes the layer's handler for the back action.
    let giveBack = () => {}
    const stopFollowing = followFront(navigation, (front) => {
      giveBack()
      giveBack = front ? onBackAction(() => close.current?.()) : () => {}
    })
    const uncover = cover()
    return () => {
      uncover()
      stopFollowing()
      giveBack()
      releaseFocus()
    }
  }, [visible, cover, navigation])

  return (
    <FadingView visible={visible} fadeMs={FADE_MS} style={styles.layer}>
      <View
        ref={layer}
        accessibilityViewIsModal
        aria-modal
        role="dialog"
        tabIndex={-1}
        style={[styles.content, noFocusRing]}
      >
        <FillsPageContext value={true}>
          <OverlayLeavingContext value={!visible}>{held.current}</OverlayLeavingContext>
        </FillsPageContext>
      </View>
    </FadingView>
  )
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 20, elevation: 20 },
  content: { flex: 1 },
})
