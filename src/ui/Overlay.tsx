import { use, useEffect, useState } from 'react'
import { FADE_MS, FadingLayer, type LayerProps, PageTopContext } from './FadingLayer'
import { Modal } from './Modal'

export { FADE_MS, OverlayLeavingContext } from './FadingLayer'

interface OverlayProps extends LayerProps {
  transparent?: boolean
  animationType?: 'fade'
}

/**
 * A layer over the whole page that fades in and out. Among a page's `overlays` and inside a `Modal` it simply
 * lies on top; anywhere else, where it would scroll with the page or be cut off, it takes a window.
 */
export function Overlay({ visible, onRequestClose, children }: OverlayProps) {
  const layer = (
    <FadingLayer visible={visible} onRequestClose={onRequestClose}>
      {children}
    </FadingLayer>
  )
  return use(PageTopContext) ? layer : <InWindow visible={visible}>{layer}</InWindow>
}

function InWindow({ visible, children }: Pick<LayerProps, 'visible' | 'children'>) {
  const [open, setOpen] = useState(visible)
  if (visible && !open) setOpen(true)
  useEffect(() => {
    if (visible) return
    const timer = setTimeout(() => setOpen(false), FADE_MS)
    return () => clearTimeout(timer)
  }, [visible])
  return (
    <Modal visible={open} transparent statusBarTranslucent navigationBarTranslucent>
      {children}
    </Modal>
  )
}
