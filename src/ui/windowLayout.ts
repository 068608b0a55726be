import { useMemo } from 'react'
import { useWindowDimensions } from 'react-native'
import { MaxContentWidth, NarrowBreakpoint, Spacing, TabletBreakpoint, WideBreakpoint } from '@/theme/tokens'

export { settleStep, TITLE_SCALES, TITLE_STEPS } from './titleSteps'

export interface WindowLayout {
  width: number
  height: number
  /** Width of the content column. */
  contentWidth: number
  isWide: boolean
  isTablet: boolean
  isNarrow: boolean
  /** How many cells of a width fit side by side in the content column. */
  columnsFor: (cellWidth: number, options?: { min?: number; max?: number; gap?: number }) => number
  /** Width of a cell in a grid with this many columns. */
  gridCellWidth: (columns: number, gap?: number) => number
}

export function layoutOf(width: number, height: number): WindowLayout {
  const contentWidth = Math.min(width, MaxContentWidth) - 2 * Spacing.three
  return {
    width,
    height,
    contentWidth,
    isWide: width >= WideBreakpoint,
    isTablet: width >= TabletBreakpoint,
    isNarrow: width < NarrowBreakpoint,
    columnsFor: (cellWidth, { min = 1, max = 4, gap = Spacing.two } = {}) =>
      Math.max(min, Math.min(max, Math.floor((contentWidth + gap) / (cellWidth + gap)))),
    gridCellWidth: (columns, gap = Spacing.two) => Math.floor((contentWidth - gap * (columns - 1)) / columns),
  }
}

/** Size of the window, and the breakpoints and column widths that follow from it. */
export function useLayout(): WindowLayout {
  const { width, height } = useWindowDimensions()
  const margin = Spacing.three
  // The margin changes with the player's density setting.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `layoutOf` reads the margin itself
  return useMemo(() => layoutOf(width, height), [width, height, margin])
}
