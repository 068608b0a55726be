import { afterNextPaint } from './afterNextPaint'
import { notePageChange } from './doubleTap'
import { storage } from './storage'

let onStepBack: (() => void) | undefined

/**
 * Calls `listener` when the player presses Escape or the browser's back button, for example to close a layer. Until the
 * returned function is called, neither affects the page.
 */
export function onSystemBack(listener: () => void): () => void {
  const pressed = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing) return
    event.stopImmediatePropagation()
    if (event.type === 'keyup') listener()
  }
  window.addEventListener('keydown', pressed, true)
  window.addEventListener('keyup', pressed, true)
  onStepBack = listener
  // Add the extra history entry only after the next paint: nobody goes back from a layer that isn't visible yet.
  const callOff = afterNextPaint(putEntryBelow)
  return () => {
    callOff()
    window.removeEventListener('keydown', pressed, true)
    window.removeEventListener('keyup', pressed, true)
    onStepBack = undefined
  }
}

/**
 * Older browsers have no Navigation API: they report a step back only once it is done, so there the back button always
 * leaves the page.
 */
const { navigation } = window as Partial<Window>

const DUPLICATE_ENTRY = 'double'

/**
 * Adds a second history entry for the app's first page. With only one, the back button would leave the app, which can't
 * be cancelled.
 */
function putEntryBelow(): void {
  const here = navigation?.currentEntry
  if (!here || navigation?.entries()[here.index - 1]?.sameDocument) return
  navigation?.updateCurrentEntry({ state: DUPLICATE_ENTRY })
  window.history.pushState(window.history.state, '')
}

/**
 * Number of history steps made by the app that the browser hasn't reported yet. Firefox reports the player's steps as
 * made by a script, too, so only this count tells them apart.
 */
let ownSteps = 0
const go = window.history.go.bind(window.history)
window.history.go = (steps = 0) => {
  // Don't count a step that leads nowhere, since the browser won't report it.
  if (navigation?.entries()[(navigation.currentEntry?.index ?? 0) + steps]) ownSteps++
  go(steps)
}
window.history.back = () => window.history.go(-1)

function isOwnStep({ userInitiated }: NavigateEvent): boolean {
  if (userInitiated || !ownSteps) return false
  ownSteps--
  return true
}

navigation?.addEventListener('navigate', (event) => {
  const { navigationType, destination } = event
  const here = navigation.currentEntry
  const steps = here ? here.index - destination.index : 0
  if (navigationType !== 'traverse' || isOwnStep(event) || !destination.sameDocument || steps <= 0) return
  if (onStepBack) {
    // Stay on this page: cancel the step back or, if the browser doesn't allow that, go forward again afterwards.
    // Browsers let a page cancel only one step per touch.
    if (event.cancelable) event.preventDefault()
    else unseen.push(() => window.history.go(steps), nothing)
    onStepBack()
  } else if (destination.getState() === DUPLICATE_ENTRY && destination.url === here?.url) {
    unseen.push(() => window.history.back())
  }
})

/**
 * Whether the player has reloaded the app or come back to it from another site: the router then knows no page below
 * this one.
 */
const wasReopened = (performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]).some(
  ({ type }) => type === 'reload' || type === 'back_forward',
)

/** Steps back to a page that only the browser still knows; false if there is none. */
export function stepBack(): boolean {
  const here = navigation?.currentEntry
  if (!here || !wasReopened) return false
  const below = navigation
    .entries()
    .slice(0, here.index)
    .findLast(({ url }) => url !== here.url)
  if (!below) return false
  const leave = () => window.history.go(below.index - here.index)
  // Going back may unload the app, and lose what isn't stored yet. So first wait for a read, which ends only after all
  // earlier writes.
  afterNextPaint(() => void storage.get('').then(leave, leave))
  // Ignore the second tap of a double tap while the app is still going back: it would go back once more, even out of
  // the app.
  notePageChange()
  return true
}

/**
 * Functions to call after the next changes of the browser's history, one for each. The router isn't told of these
 * changes.
 */
const unseen: (() => void)[] = []
const nothing = () => {}

// This listener is called before the router's, which is only added when the router renders.
window.addEventListener('popstate', (event) => {
  const follow = unseen.shift()
  if (!follow) return
  event.stopImmediatePropagation()
  follow()
})
