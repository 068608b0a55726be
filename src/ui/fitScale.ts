// Finds the scale at which one line of text fits its box. The text is drawn at a scale, and its natural width and the
// width of its box determine the next scale, until the scale no longer changes.

/** Smallest scale of a fitted text, unless the caller sets another one. */
export const DEFAULT_FLOOR = 0.5
const SHRINK_STEP = 0.01
/** A shrunk text grows back only if its scale rises by at least this much. */
const GROW_ROOM = 0.05
/** Points by which a text may exceed its box and still count as fitting. */
const FIT_TOLERANCE = 0.05

/** Rounds down to a multiple of 0.005; the addend keeps values such as 0.99 from dropping a step. */
const toGrid = (scale: number) => Math.floor(200 * scale + 0.000001) / 200

export function nextFitScale(measured: {
  scale: number
  drawn: number
  box: number
  floor: number
  tolerance: number
}): number {
  const { scale, drawn, box, floor, tolerance } = measured
  if (!(drawn > 0 && box > 0)) return scale
  const ideal = (scale * box) / drawn
  if (drawn > box + tolerance) {
    if (scale <= floor) return scale
    return Math.max(floor, Math.min(toGrid(scale - SHRINK_STEP), toGrid(ideal)))
  }
  return scale < 1 && ideal >= scale + GROW_ROOM ? Math.min(1, toGrid(ideal)) : scale
}

export interface AndroidFit {
  /** The text, preceded by its font. When either changes, the text is measured again. */
  words: string
  /** Width of the window. When it changes, the text is measured again. */
  window: number
  scale: number
  /** Width that the text needs on one line, last measured for the window, scale and text in `drawnKey`. */
  drawn: number
  drawnKey: string
  /** Width that the layout gave the text, last measured for the window, scale and text in `boxKey`. */
  box: number
  boxKey: string
  /** Whether the text is visible: if it may not fit, it is hidden until its first scale has been found. */
  shown: boolean
}

export interface WidthReading {
  kind: 'drawn' | 'box'
  width: number
  /**
   * The `fitKey` of the text when it was measured. If the window, scale or text has changed since, the measurement is
   * ignored.
   */
  key: string
}

/**
 * Natural widths of texts that fitted at full size, by their fit key: next time, they are shown without being measured.
 */
const fitted = new Map<string, number>()
const REMEMBERED = 2000

export function newAndroidFit(words: string, window: number, shown = false): AndroidFit {
  const fresh = { words, window, scale: 1, drawn: -1, drawnKey: '', box: -1, boxKey: '', shown }
  const key = fitKey(fresh)
  const drawn = fitted.get(key)
  return drawn === undefined ? fresh : { ...fresh, drawn, drawnKey: key, shown: true }
}

export const fitKey = (fit: AndroidFit): string => `${fit.window}|${fit.scale}|${fit.words}`

/**
 * Fitting starts again if the words, their font or the window have changed; a text that is already shown stays visible.
 */
export function fitRebase(fit: AndroidFit, words: string, window: number): AndroidFit {
  if (fit.words === words && fit.window === window) return fit
  return newAndroidFit(words, window, fit.shown)
}

/** Applies a measurement; returns the same object if it changes nothing. */
export function fitReading(fit: AndroidFit, reading: WidthReading, floor: number): AndroidFit {
  const key = fitKey(fit)
  if (reading.key !== key) return fit
  const known = reading.kind === 'drawn' ? fit.drawnKey === key && fit.drawn : fit.boxKey === key && fit.box
  if (known === reading.width) return fit

  const read =
    reading.kind === 'drawn'
      ? { ...fit, drawn: reading.width, drawnKey: key }
      : { ...fit, box: reading.width, boxKey: key }
  if (read.drawnKey !== key || read.boxKey !== key || read.drawn <= 0 || read.box <= 0) return read

  const scale = nextFitScale({ ...read, floor, tolerance: FIT_TOLERANCE })
  if (scale !== read.scale) return { ...read, scale }
  if (scale === 1) {
    if (fitted.size >= REMEMBERED) fitted.clear()
    fitted.set(key, read.drawn)
  }
  return read.shown ? read : { ...read, shown: true }
}
