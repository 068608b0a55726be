export const canPrint = (): boolean => true

/** Long enough for a browser that tells of the end of its dialog only by and by. */
const FRAME_KEPT_MS = 600_000

/**
 * Opens the browser's own dialog for a document that needs nothing outside itself. The document lies in a frame where
 * no script runs, since the dialog would print the whole page otherwise.
 */
export async function printDocument(html: string, _title: string): Promise<void> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals')
  frame.setAttribute('aria-hidden', 'true')
  Object.assign(frame.style, {
    position: 'fixed',
    left: '-10000px',
    width: '794px',
    height: '1123px',
    border: '0',
  })
  const loaded = new Promise<void>((resolve, reject) => {
    frame.onload = () => resolve()
    frame.onerror = () => reject(new Error('The document could not be opened for printing.'))
  })
  frame.srcdoc = html
  document.body.append(frame)
  try {
    await loaded
    const page = frame.contentWindow
    if (!page) throw new Error('The document could not be opened for printing.')
    await page.document.fonts.ready
    page.addEventListener('afterprint', () => frame.remove())
    setTimeout(() => frame.remove(), FRAME_KEPT_MS)
    page.focus()
    page.print()
  } catch (error) {
    frame.remove()
    throw error
  }
}
