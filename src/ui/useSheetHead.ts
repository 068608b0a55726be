import type { ReactNode } from 'react'
import { useShortScreen } from './useLargeText'

interface Head {
  /** Rendered above the list of a sheet. */
  above?: ReactNode
  /** Rendered first in the list, and scrolls with it. */
  within?: ReactNode
}

/**
 * Decides where a sheet's head is rendered: on a low screen it scrolls too, as otherwise no row would be visible
 * between it and the buttons.
 */
export const useSheetHead = (head: ReactNode): Head => (useShortScreen() ? { within: head } : { above: head })
