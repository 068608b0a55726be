export const canPrint = (): boolean => true

/** How long the frame is kept at most: some browsers are slow to report that their dialog was closed. */
const FRAME_KEPT_MS = 600_000

/**
 * Opens the browser's print dialog for a self-contained HTML document. The document is in a frame of its own, without
 * scripts, since otherwise the whole page would be printed.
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
