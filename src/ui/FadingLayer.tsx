import { createContext, type ReactNode, use, useEffect, useRef, useState } from 'react'
import { Animated, StyleSheet, View } from 'react-native'
import { holdFocus } from '@/platform/keyboardFocus'
import { nativeDriver } from '@/platform/nativeDriver'
import { takeBack } from './backStack'

export const FADE_MS = 200

/** True for what a layer holds while that layer fades out. */
export const OverlayLeavingContext = createContext(false)

/** True where a child that fills its parent covers the whole page. */
export const PageTopContext = createContext(false)

export interface LayerProps {
  visible: boolean
  children?: ReactNode
  /** The system's back action; an empty one keeps the layer open. */
  onRequestClose?: () => void
}

/**
 * A layer that fills its parent and fades in and out. While it fades out it goes on showing what it last held,
 * untouchable; when it opens again its content is made anew.
 */
export function FadingLayer(props: LayerProps) {
  const { visible } = props
  const [opening, setOpening] = useState(visible ? 1 : 0)
  const [shown, setShown] = useState(visible)
  const [wasVisible, setWasVisible] = useState(visible)
  if (visible !== wasVisible) {
    setWasVisible(visible)
    if (visible) {
      setShown(true)
      setOpening(opening + 1)
    }
  }

  useEffect(() => {
    if (visible) return
    const timer = setTimeout(() => setShown(false), FADE_MS)
    return () => clearTimeout(timer)
  }, [visible])

  return shown ? <OpenLayer key={opening} {...props} /> : null
}

function OpenLayer({ visible, children, onRequestClose }: LayerProps) {
  const [opacity] = useState(() => new Animated.Value(0))
  const layer = useRef<View>(null)
  const held = useRef(children)
  if (visible) held.current = children

  useEffect(() => {
    Animated.timing(opacity, {
      toValue: visible ? 1 : 0,
      duration: FADE_MS,
      useNativeDriver: nativeDriver,
    }).start()
  }, [opacity, visible])

  const close = useRef(onRequestClose)
  close.current = onRequestClose
  useEffect(() => {
    if (!visible) return
    const releaseFocus = holdFocus(layer.current)
    const giveBack = takeBack(() => close.current?.())
    return () => {
      giveBack()
      releaseFocus()
    }
  }, [visible])

  return (
    <Animated.View style={[styles.layer, { opacity, pointerEvents: visible ? 'auto' : 'none' }]}>
      <View
        ref={layer}
        accessibilityViewIsModal
        aria-modal
        role="dialog"
        tabIndex={-1}
        style={styles.content}
      >
        <PageTopContext value={true}>
          <OverlayLeavingContext value={!visible}>{held.current}</OverlayLeavingContext>
        </PageTopContext>
      </View>
    </Animated.View>
  )
}

/** Whether the layer around the caller is fading out. */
export const useLeaving = (): boolean => use(OverlayLeavingContext)

const styles = StyleSheet.create({
  layer: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 20, elevation: 20 },
  content: { flex: 1, outlineWidth: 0 },
})
