import { type ComponentType, memo } from 'react'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { SectionProps, TrackerView } from './view'

/** What stays the same whichever round is looked at. */
export type Players = Pick<TrackerView, 'sides' | 'opponentName'>

export type SteadySectionProps = PropsOfSection<Players>

/**
 * A section that looks the same in every round: another one doesn't draw it anew, only what in it reads the round by
 * itself (`useView`).
 */
export function steadySection(Body: ComponentType<SteadySectionProps>): ComponentType<SectionProps> {
  const Kept = memo(function Kept({ hold, ...players }: Players & Pick<SectionProps, 'hold'>) {
    useThemeRepaint()
    return <Body view={players} hold={hold} />
  })
  return ({ view: { sides, opponentName }, hold }) => (
    <Kept sides={sides} opponentName={opponentName} hold={hold} />
  )
}
