import { createContext } from 'react'

/** Whether the sheet is shown beside a list, and not on a page of its own. */
export const EmbeddedSheetContext = createContext(false)
