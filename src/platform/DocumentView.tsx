import type { ReactNode } from 'react'

export interface DocumentViewProps {
  /** What the document is about. */
  title: string
  /** Writes it: one that needs nothing outside itself. */
  write: () => Promise<string>
  /** Stands in where there is no document. */
  children: ReactNode
  testID?: string
}

/** A written document on the page. Only browsers can show one. */
export const DocumentView = ({ children }: DocumentViewProps): ReactNode => children
