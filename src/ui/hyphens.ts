import type { ReactNode } from 'react'

export const ZERO_WIDTH_SPACE = '\u200B'

const HYPHEN_IN_WORD = /([A-Za-z\u00C0-\u024F])-(?=[A-Za-z\u00C0-\u024F])/g

/** Lets a line break after the hyphen of a long compound word. */
export const breakAtHyphens = (text: string): string =>
  text.includes('-') ? text.replace(HYPHEN_IN_WORD, `$1-${ZERO_WIDTH_SPACE}`) : text

export function childrenBreakingAtHyphens(children: ReactNode): ReactNode {
  if (typeof children === 'string') return breakAtHyphens(children)
  if (!Array.isArray(children)) return children
  return children.map((child) => (typeof child === 'string' ? breakAtHyphens(child) : child))
}
