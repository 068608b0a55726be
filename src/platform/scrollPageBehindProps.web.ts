const scrolls = (element: Element): boolean =>
  element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY)

/** Passes the mouse wheel on to the page under the pointer. */
export const scrollPageBehindProps = {
  onWheel({ clientX, clientY, deltaY }: WheelEvent) {
    document.elementsFromPoint(clientX, clientY).find(scrolls)?.scrollBy({ top: deltaY })
  },
}
