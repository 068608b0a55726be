import { use } from 'react'
import { FadingLayer, FillsPageContext, type LayerProps, useVisibleUntilFaded } from './FadingLayer'
import { Modal } from './Modal'

export { FADE_MS, OverlayLeavingContext } from './FadingLayer'

interface OverlayProps extends LayerProps {
  transparent?: boolean
  animationType?: 'fade'
}

/**
 * A layer over the whole page that fades in and out. Among a page's `overlays` and inside a `Modal` it is simply drawn
 * on top; anywhere else, it would scroll with the page or be cut off, so it opens a window.
 */
export function Overlay({ visible, onRequestClose, children }: OverlayProps) {
  const layer = (
    <FadingLayer visible={visible} onRequestClose={onRequestClose}>
      {children}
    </FadingLayer>
  )
  return use(FillsPageContext) ? layer : <InWindow visible={visible}>{layer}</InWindow>
}

function InWindow({ visible, children }: Pick<LayerProps, 'visible' | 'children'>) {
  return (
    <Modal visible={useVisibleUntilFaded(visible)} transparent statusBarTranslucent navigationBarTranslucent>
      {children}
    </Modal>
  )
}
