import type { ReactElement, ReactNode } from 'react'

/** For browsers, which translate code when it first runs. Here it has been translated. */
export const DrawnAhead = (_: { children: ReactElement }): ReactNode => null
