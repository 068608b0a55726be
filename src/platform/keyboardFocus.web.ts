import { afterNextPaint } from './afterNextPaint'
import { isApple } from './browser/isApple'
import { scrollerOf } from './browser/scrollerOf'
import { pageShownSignal } from './stackedPages.web'

const focusTraps: HTMLElement[] = []

/** Whether to show the focus ring: only after Tab, not after a tap. Browsers would also show it after typing. */
let showsRing = false
document.addEventListener('keydown', ({ key }) => (showsRing ||= key === 'Tab'), true)
document.addEventListener('pointerdown', () => (showsRing = false), true)

/** The element that had the focus before a dialog took it. */
let focusBeforeDialog: EventTarget | null = null
document.addEventListener('focusin', ({ target, relatedTarget: from }) => {
  const dialog = target instanceof Element && target.closest('[aria-modal="true"]')
  if (dialog && !dialog.contains(from as Node | null)) focusBeforeDialog = from
})

const isLost = () => !document.activeElement || document.activeElement === document.body

/** Selects everything that can be pressed. Text fields are left out: focusing one would open a phone's keyboard. */
export const PRESSABLE_SELECTOR = 'button, a[href], [tabindex="0"]:not(input, textarea)'
const FOCUSABLE_SELECTOR = `${PRESSABLE_SELECTOR}, input, textarea`
/** Whether Tab can reach the element. On a page that is rendered in advance, elements have a layout, but are hidden. */
const canBeReached = (element: HTMLElement) =>
  element.tabIndex === 0 &&
  element.getClientRects().length > 0 &&
  getComputedStyle(element).visibility !== 'hidden'

/**
 * Remembers the focused element. The returned function restores a lost focus: to that element, or to a nearby one if it
 * has been removed.
 */
export function saveFocus(
  place: EventTarget | null = document.activeElement,
  page?: Element | null,
): () => void {
  if (!(place instanceof HTMLElement) || place === document.body) return () => {}
  const start = visit?.pane.contains(place) ? visit.row : place
  const others = [...((page ?? scrollerOf(start))?.querySelectorAll<HTMLElement>(PRESSABLE_SELECTOR) ?? [])]
  const follows = (other: Node) => start.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING
  const after = others.filter(follows)
  const before = others.filter((other) => !follows(other)).reverse()
  return () => {
    if (!isLost()) return
    const next = place.isConnected ? place : [start, ...after, ...before].find(canBeReached)
    next?.focus({ preventScroll: true, focusVisible: showsRing })
    if (next && isLost())
      continueOnPageAbove(next.closest<HTMLElement>('[style*="content-visibility: hidden"]'))
  }
}

/** Makes the next Tab lead into the page on top, since nothing in the covered page can have the focus. */
function continueOnPageAbove(covered: HTMLElement | null): void {
  if (!covered) return
  covered.tabIndex = -1
  covered.focus({ preventScroll: true })
  covered.blur()
  covered.removeAttribute('tabindex')
}

/**
 * Moves the keyboard focus to an element that can't be pressed, so that Tab continues from there; a screen reader
 * announces it.
 */
export function moveFocusTo(place: unknown): void {
  if (place instanceof HTMLElement) place.focus({ preventScroll: true })
}

/**
 * An iPhone opens its keyboard only for a field that is focused during the tap itself. On a page that was rendered in
 * advance, the field can't take the focus until the page shows, so this tries again then.
 */
export function focusDuringTap(field: unknown): () => void {
  if (!isApple() || !(field instanceof HTMLElement)) return () => {}
  const take = () => field.focus()
  const stop = pageShownSignal.on(take)
  field.addEventListener('focus', stop, { once: true })
  take()
  return stop
}

/** An iPhone zooms into the whole page for a field with smaller text, and doesn't zoom out again. */
export const minInputFontSize = isApple() ? 16 : 0

let visit: { pane: HTMLElement; row: HTMLElement } | undefined

/**
 * Moves the focus from a row into the pane that it opened beside the list, and back to the row when the Tab key leaves
 * the pane.
 */
export function moveFocusIntoPane(pane: unknown): () => void {
  const row = document.activeElement
  if (!(pane instanceof HTMLElement) || !(row instanceof HTMLElement)) return () => {}
  if (row === document.body || row.closest('[aria-modal="true"]')) return () => {}
  const own = { pane, row }
  visit = own
  pane.focus({ preventScroll: true })

  const leave = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || !row.isConnected) return
    const { shiftKey, target } = event
    const inside = [...pane.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(canBeReached)
    const atEnd = shiftKey ? target === pane || target === inside[0] : target === inside.at(-1)
    if (!atEnd) return
    // On Shift+Tab, the focus stays on the row that opened the pane. On Tab, the browser then moves the focus on to the
    // element after that row.
    if (shiftKey) event.preventDefault()
    row.focus()
  }
  pane.addEventListener('keydown', leave)
  return () => {
    pane.removeEventListener('keydown', leave)
    if (visit === own) visit = undefined
  }
}

const HEADINGS = '[role="heading"], h1, h2, h3, h4, h5, h6'
let titles = 0

/** Labels a dialog with its first heading, or else its first words, even after they change. */
function nameDialog(dialog: Element | null): () => void {
  if (!dialog) return () => {}
  let title: Element | null = null
  const name = () => {
    if (title?.matches(HEADINGS) && dialog.contains(title)) return
    title = dialog.querySelector(HEADINGS) ?? firstWords(dialog)
    if (!title) return dialog.removeAttribute('aria-labelledby')
    title.id ||= `title-${++titles}`
    dialog.setAttribute('aria-labelledby', title.id)
  }
  name()
  const changes = new MutationObserver(name)
  changes.observe(dialog, { childList: true, subtree: true })
  return () => changes.disconnect()
}

function firstWords(dialog: Element): Element | null {
  const texts = document.createTreeWalker(dialog, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) if (texts.currentNode.nodeValue?.trim()) return texts.currentNode.parentElement
  return null
}

/**
 * Labels the layer, moves the keyboard focus into it and keeps it there, until the returned function releases it. If
 * several layers are open, the last one has the focus.
 */
export function trapFocus(layer: unknown): () => void {
  if (!(layer instanceof HTMLElement)) return () => {}
  let release = () => {}
  // The browser lays out the whole page before it moves the focus, so let the layer show first.
  const callOff = afterNextPaint(() => {
    release = takeFocus(layer)
  })
  return () => {
    callOff()
    release()
  }
}

function takeFocus(layer: HTMLElement): () => void {
  // A field in the layer may have taken the focus already.
  const isInside = layer.contains(document.activeElement)
  const giveBack = saveFocus(isInside ? focusBeforeDialog : document.activeElement)
  if (!isInside) layer.focus({ preventScroll: true })
  focusTraps.push(layer)
  const unname = nameDialog(layer.closest('[aria-modal="true"]'))

  const keep = ({ target }: FocusEvent) => {
    if (focusTraps.at(-1) !== layer || !(target instanceof Element) || layer.contains(target)) return
    const dialog = target.closest('[aria-modal="true"]')
    const inWindowAbove = dialog && !dialog.contains(layer)
    if (!inWindowAbove) layer.focus({ preventScroll: true })
  }
  document.addEventListener('focusin', keep)

  // On Shift+Tab at the start of the layer, moves the focus to its end, since the browser would scroll the page below
  // instead. On Tab at the end, `keep` brings the focus back.
  const goRound = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || !event.shiftKey || focusTraps.at(-1) !== layer) return
    const places = [...layer.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)]
    if (event.target !== layer && event.target !== places.find(canBeReached)) return
    event.preventDefault()
    places.findLast(canBeReached)?.focus()
  }
  layer.addEventListener('keydown', goRound)

  return () => {
    document.removeEventListener('focusin', keep)
    layer.removeEventListener('keydown', goRound)
    unname()
    focusTraps.splice(focusTraps.indexOf(layer), 1)
    const now = document.activeElement
    if (now instanceof HTMLElement && layer.contains(now)) now.blur()
    giveBack()
  }
}

export const noFocusRing = { outlineStyle: 'none' }

const rows = new Set<HTMLElement>()

/**
 * Makes Tab go through the rows from top to bottom. The browser follows the order in the document, where a reused row
 * may be anywhere, so the rows are sorted whenever Tab is pressed.
 */
export function tabInVisualOrder(row: unknown): () => void {
  if (!(row instanceof HTMLElement)) return () => {}
  if (!rows.size) document.addEventListener('keydown', sortRows, true)
  rows.add(row)
  return () => {
    rows.delete(row)
    if (!rows.size) document.removeEventListener('keydown', sortRows, true)
  }
}

function sortRows({ key }: KeyboardEvent) {
  if (key !== 'Tab') return
  const placed = [...rows].map((row) => ({ row, top: row.getBoundingClientRect().top }))
  placed.sort((a, b) => a.top - b.top)
  // Moving the row that has the focus would lose the focus, so the other rows are moved around it.
  const held = placed.findIndex(({ row }) => row.contains(document.activeElement))
  placed.forEach(({ row }, at) => {
    const list = row.parentElement
    if (at < held && list === placed[held]?.row.parentElement) list?.insertBefore(row, placed[held]!.row)
    else if (at !== held) list?.appendChild(row)
  })
}

/**
 * Don't close the keyboard when the page scrolls: browsers scroll to the focused field by themselves, and the field
 * would lose the focus.
 */
export const dismissKeyboard = 'none'
