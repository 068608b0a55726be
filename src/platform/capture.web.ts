import { canReadCanvas } from './browser/canReadCanvas'
import type { CaptureSize } from './capture'
import { blobAsBase64, readUriAsBase64 } from './files.web'
import type { StagedFile } from './share'

/** The view's SVG element: the view itself, or one inside it. */
const elementOf = (view: unknown): SVGSVGElement | undefined => {
  const element =
    (view as { elementRef?: { current?: unknown } } | null | undefined)?.elementRef?.current ?? view
  return element instanceof SVGSVGElement ? element : undefined
}

/** Whether a drawn vector view can be turned into a picture. */
export const captureAvailable = (view: unknown): boolean => elementOf(view) !== undefined

/** Loads the fonts of a drawing before its capture. */
export const preloadPictureFonts = (families: readonly string[]): void => {
  facesOf(new Set(families)).catch(() => {})
}

export const svgToPngBase64 = async (view: unknown, size?: CaptureSize): Promise<string> =>
  blobAsBase64(await pngOf(view, size))

/** Captures a drawn vector view as a PNG file, to be shared later. */
export const svgToPngFile = (view: unknown, size: CaptureSize): Promise<StagedFile> => pngOf(view, size)

/**
 * Renders the picture as the page shows it. Since that happens outside the page, it needs a copy of the page's styles
 * and fonts.
 */
async function pngOf(view: unknown, size: CaptureSize = {}): Promise<Blob> {
  const element = elementOf(view)
  if (!element) throw new Error('Image capture is unavailable on this build.')
  const shown = element.getBoundingClientRect()
  const { width = shown.width, height = shown.height, opaque = false } = size
  const copy = element.cloneNode(true) as SVGSVGElement
  if (!copy.hasAttribute('viewBox')) copy.setAttribute('viewBox', `0 0 ${shown.width} ${shown.height}`)
  copy.setAttribute('width', `${width}`)
  copy.setAttribute('height', `${height}`)
  copy.removeAttribute('style')
  const faces = await facesOf(carryTextStyles(element, copy))
  // A name may contain control characters, which SVG doesn't allow.
  const text = new XMLSerializer().serializeToString(copy).replace(/\p{Cc}/gu, ' ')
  const inside = text.indexOf('>') + 1
  const parts = [text.slice(0, inside), '<style>', faces, '</style>', text.slice(inside)]
  const drawing = new Blob(parts, { type: 'image/svg+xml' })
  const address = URL.createObjectURL(drawing)
  try {
    const image = await loaded(address)
    return await painted(image, { width, height, opaque })
  } finally {
    URL.revokeObjectURL(address)
  }
}

const loaded = (address: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('The picture could not be drawn.'))
    image.src = address
  })

async function painted(
  image: HTMLImageElement,
  { width, height, opaque }: Required<CaptureSize>,
): Promise<Blob> {
  if (!canReadCanvas()) throw new Error('This browser blocks making pictures.')
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  // A hint to keep the pixels in main memory, since they are read back at once.
  const context = canvas.getContext('2d', { willReadFrequently: true, alpha: !opaque })
  context?.drawImage(image, 0, 0, width, height)
  const png = context && (await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png')))
  if (!png) throw new Error('The picture is too large for this browser.')
  return png
}

const TEXT_STYLES = ['font-family', 'font-size', 'font-weight', 'font-style'] as const

/**
 * Copies the text styles that come from the page's classes into the copied drawing, and returns the font families used.
 */
function carryTextStyles(element: SVGSVGElement, copy: SVGSVGElement): Set<string> {
  const families = new Set<string>()
  const copies = copy.querySelectorAll('text')
  element.querySelectorAll('text').forEach((text, at) => {
    const shown = getComputedStyle(text)
    for (const name of TEXT_STYLES) copies[at]?.style.setProperty(name, shown.getPropertyValue(name))
    for (const family of shown.fontFamily.split(',')) families.add(familyName(family))
  })
  return families
}

const familyName = (text: string): string => text.trim().replace(/^["']|["']$/g, '')

/** The page's `@font-face` rules for these families, with the font files embedded. */
async function facesOf(families: ReadonlySet<string>): Promise<string> {
  const rules = [...document.styleSheets].flatMap(faceRules)
  const used = rules.filter((rule) => families.has(familyName(rule.style.getPropertyValue('font-family'))))
  return (await Promise.all(used.map(embedded))).join('\n')
}

function faceRules(sheet: CSSStyleSheet): CSSFontFaceRule[] {
  try {
    return [...sheet.cssRules].filter((rule) => rule instanceof CSSFontFaceRule)
  } catch {
    // The rules of another site's style sheet can't be read.
    return []
  }
}

const files = new Map<string, Promise<string>>()

async function embedded(rule: CSSFontFaceRule): Promise<string> {
  const address = /url\(["']?([^"')]+)["']?\)/.exec(rule.style.getPropertyValue('src'))?.[1]
  if (!address) return ''
  const url = new URL(address, rule.parentStyleSheet?.href ?? document.baseURI).href
  let file = files.get(url)
  if (!file) {
    file = readUriAsBase64(url)
    files.set(url, file)
    file.catch(() => files.delete(url))
  }
  return rule.cssText.replace(address, `data:font/ttf;base64,${await file}`)
}
