import type { ReactNode } from 'react'
import { useShortScreen } from './useLargeText'

interface Head {
  /** Rendered above the list of a sheet. */
  above?: ReactNode
  /** Rendered first in the list, and scrolls with it. */
  within?: ReactNode
}

/**
 * Decides where a sheet's header is rendered. On a short screen it scrolls with the rows: otherwise, none would be
 * visible between the header and the buttons.
 */
export const useSheetHead = (head: ReactNode): Head => (useShortScreen() ? { within: head } : { above: head })
