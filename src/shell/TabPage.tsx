import type { ReactNode } from 'react'

/** A page behind a tab. On phones, the system itself keeps the focus out of the tabs that aren't shown. */
export const TabPage = ({ children }: { id: string; children: ReactNode }) => children
