import { pageChanged } from './doubleTap'
import { storage } from './storage'
import { whenAnswered } from './whenAnswered'

let onStepBack: (() => void) | undefined

/**
 * In a browser Escape puts a layer away, and so does the browser's own way back. While something listens, neither
 * reaches the page.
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
  // Nobody steps back from what doesn't show yet.
  const callOff = whenAnswered(putEntryBelow)
  return () => {
    callOff()
    window.removeEventListener('keydown', pressed, true)
    window.removeEventListener('keyup', pressed, true)
    onStepBack = undefined
  }
}

/** Older browsers have none. They tell of a step back only once it is done, so there it leaves the page. */
const { navigation } = window as Partial<Window>

const DOUBLE = 'double'

/** A step that leads out of the app can't be refused: the app's first page gets a double below it to step on. */
function putEntryBelow(): void {
  const here = navigation?.currentEntry
  if (!here || navigation?.entries()[here.index - 1]?.sameDocument) return
  navigation?.updateCurrentEntry({ state: DOUBLE })
  window.history.pushState(window.history.state, '')
}

/** Firefox says of every step that a script made it. The app's own are counted until the browser tells of them. */
let ownSteps = 0
const go = window.history.go.bind(window.history)
window.history.go = (steps = 0) => {
  // Of one that leads nowhere it doesn't tell.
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
    // The browser lets a page refuse one step for each touch; the next one is undone.
    if (event.cancelable) event.preventDefault()
    else unseen.push(() => window.history.go(steps), nothing)
    onStepBack()
  } else if (destination.getState() === DOUBLE && destination.url === here?.url) {
    unseen.push(() => window.history.back())
  }
})

/** The browser came back to the app, by a reload or from another site: the router knows no page below this one. */
const isBackHere = (performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]).some(
  ({ type }) => type === 'reload' || type === 'back_forward',
)

/** Steps back to the page that the browser alone still knows. False where there is none. */
export function stepBack(): boolean {
  const here = navigation?.currentEntry
  if (!here || !isBackHere) return false
  const below = navigation
    .entries()
    .slice(0, here.index)
    .findLast(({ url }) => url !== here.url)
  if (!below) return false
  const leave = () => window.history.go(below.index - here.index)
  // This may end the document, and with it what it hasn't stored yet. A read waits for that.
  whenAnswered(() => void storage.get('').then(leave, leave))
  // Until then, the second tap of a double tap would step on, even out of the app.
  pageChanged()
  return true
}

/** What follows the next steps through the history, of which the router must not hear. */
const unseen: (() => void)[] = []
const nothing = () => {}

// Listeners of the window are called in the order in which they came, and the router listens once it is drawn.
window.addEventListener('popstate', (event) => {
  const follow = unseen.shift()
  if (!follow) return
  event.stopImmediatePropagation()
  follow()
})
