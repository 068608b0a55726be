import type { ViewProps } from 'react-native'
import { hitsWhatAppeared } from './doubleTap'

document.addEventListener(
  'click',
  (event) => {
    // The browser counts the taps that follow each other in one place.
    if (!hitsWhatAppeared(event.detail > 1)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  },
  true,
)

export const tapGuard: ViewProps = {}
