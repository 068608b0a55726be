import { useIsFocused } from 'expo-router'
import type { CSSProperties, ReactNode } from 'react'

/** The pages of the other tabs lie beneath the shown one: neither the keyboard nor a screen reader goes there. */
export const TabPage = ({ children }: { children: ReactNode }) => (
  <div inert={!useIsFocused()} style={PAGE}>
    {children}
  </div>
)

const PAGE: CSSProperties = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
