import type { ComponentType, ReactNode } from 'react'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage } from '@/theme/tokens'
import { SectionLayout } from './SectionLayout'

interface GameSectionProps {
  theme: { accent: string; accentBright: string }
  /** The component that wraps all pages of the game. */
  Around: ComponentType<{ children: ReactNode }>
}

/** Renders all pages of a game in that game's two accent colours. */
export function GameSection({ theme, Around }: GameSectionProps) {
  useThemeRepaint()
  return (
    <AccentScope accent={accentOnPage(theme.accent)} bright={accentOnPage(theme.accentBright)}>
      <Around>
        <SectionLayout />
      </Around>
    </AccentScope>
  )
}
