import type { ReactNode } from 'react'

/** A page behind a tab; the system itself keeps the user out of those that are not shown. */
export const TabPage = ({ children }: { id: string; children: ReactNode }) => children
