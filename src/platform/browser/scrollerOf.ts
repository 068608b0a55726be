/** The nearest place around an element that scrolls up and down. */
export function scrollerOf(element: Element): HTMLElement | null {
  let area = element.parentElement
  while (area && !/auto|scroll/.test(getComputedStyle(area).overflowY)) area = area.parentElement
  return area
}
