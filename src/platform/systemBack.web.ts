/** In a browser Escape puts a layer away; nobody else on the page gets that key then. */
export function onSystemBack(listener: () => void): () => void {
  const pressed = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing) return
    event.stopImmediatePropagation()
    if (event.type === 'keyup') listener()
  }
  window.addEventListener('keydown', pressed, true)
  window.addEventListener('keyup', pressed, true)
  return () => {
    window.removeEventListener('keydown', pressed, true)
    window.removeEventListener('keyup', pressed, true)
  }
}
