/**
 * Height of the bar that shows a section's heading at the top of the page. The bar disappears once the whole section
 * has scrolled up behind it.
 */
export const STICKY_HEAD_HEIGHT = 44

/** Positions of a section and its header in the window. */
export interface SectionPosition {
  id: string
  headY: number
  headH: number
  bodyY: number
  bodyH: number
}

/**
 * The section whose heading to pin at the top: the heading has scrolled above `line`, but the section still reaches
 * below the pinned bar.
 */
export function pickPinned(samples: readonly SectionPosition[], line: number): SectionPosition | undefined {
  return samples
    .filter(
      ({ headY, headH, bodyY, bodyH }) => headY + headH <= line && bodyY + bodyH > line + STICKY_HEAD_HEIGHT,
    )
    .reduce<SectionPosition | undefined>(
      (best, next) => (best && best.headY >= next.headY ? best : next),
      undefined,
    )
}

/** The scroll offset that brings a section's heading to `line`, the height at which headings are pinned. */
export const collapseTarget = (offset: number, headY: number, line: number): number =>
  Math.max(0, offset + headY - line)
