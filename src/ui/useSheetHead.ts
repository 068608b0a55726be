import type { ReactNode } from 'react'
import { useShortScreen } from './useLargeText'

interface Head {
  /** Rendered above the list of a sheet. */
  above?: ReactNode
  /** Rendered first in the list, and scrolls with it. */
  within?: ReactNode
}

/** Where the head of a sheet stands: on a low screen it scrolls too, else no row would show between it and the buttons. */
export const useSheetHead = (head: ReactNode): Head => (useShortScreen() ? { within: head } : { above: head })
