/** The nearest ancestor that scrolls vertically. */
export function scrollerOf(element: Element): HTMLElement | null {
  let area = element.parentElement
  while (area && !/auto|scroll/.test(getComputedStyle(area).overflowY)) area = area.parentElement
  return area
}
