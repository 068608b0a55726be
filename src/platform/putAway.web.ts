/** Takes the window around this content out of sight and reach at once; the returned function brings it back. */
export function putAway(content: unknown): (() => void) | undefined {
  const window = content instanceof HTMLElement && content.closest<HTMLElement>('body > div > div')
  if (!window) return
  window.style.display = 'none'
  return () => {
    window.style.display = ''
  }
}
