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

// The second press would also mark the word that it falls on.
document.addEventListener(
  'mousedown',
  (event) => {
    if (event.detail > 1 && hitsWhatAppeared(true)) event.preventDefault()
  },
  true,
)

export const tapGuard: ViewProps = {}
