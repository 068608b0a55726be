import type { ReactNode } from 'react'

export interface DocumentViewProps {
  /** Describes the document to screen readers. */
  title: string
  /** Produces the document as self-contained HTML. */
  write: () => Promise<string>
  /** Shown on phones, which can't show the document. */
  children: ReactNode
  testID?: string
}

/** Shows an HTML document on the page. Only browsers can; phones show `children`. */
export const DocumentView = ({ children }: DocumentViewProps): ReactNode => children
