/*
 * Turns SVG texts into encoded bitmaps by letting Chromium draw them on a canvas. One browser and
 * one page serve the whole batch, and the pictures are drawn one after another, which keeps the
 * results in input order. A picture that fails to load or encode rejects the whole call, and the
 * browser is still closed.
 */
import { chromium } from 'playwright-core'

export interface Picture {
  /** A whole SVG document. */
  svg: string
  width: number
  height: number
  type: 'image/webp' | 'image/png'
  quality?: number
}

/** Draws SVG documents in a headless browser and returns the encoded pictures in the same order. */
export async function render(pictures: readonly Picture[]): Promise<Buffer[]> {
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  })
  try {
    const page = await browser.newPage()
    const files: Buffer[] = []
    for (const picture of pictures) {
      const data = await page.evaluate(async ({ svg, width, height, type, quality }) => {
        const image = new Image()
        image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
        // Drawing before the image is decoded would leave the canvas empty, and a broken SVG
        // rejects here.
        await image.decode()
        const canvas = document.createElement('canvas')
        canvas.width = width
        canvas.height = height
        canvas.getContext('2d')?.drawImage(image, 0, 0, width, height)
        return canvas.toDataURL(type, quality)
      }, picture)
      // A data URL has its base64 part after the first comma, so "data:image/png;base64,AAAA" is
      // cut down to "AAAA" before decoding.
      files.push(Buffer.from(data.slice(data.indexOf(',') + 1), 'base64'))
    }
    return files
  } finally {
    await browser.close()
  }
}
