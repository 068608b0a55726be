import type { ComponentType } from 'react'
import { steadySection as steadySectionOf } from '@/battle/steadySection'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import type { SectionProps, TrackerView } from './view'

/** The part of the view that doesn't depend on the viewed round. */
export type SteadyView = Pick<TrackerView, 'sides' | 'opponentName'>

export type SteadySectionProps = PropsOfSection<SteadyView>

/**
 * A section that looks the same in every round. Viewing another one doesn't re-render it, only those parts that read
 * the round themselves (`useView`).
 */
export const steadySection = (Body: ComponentType<SteadySectionProps>): ComponentType<SectionProps> =>
  steadySectionOf(({ sides, opponentName }) => ({ sides, opponentName }), Body)

/** A section about the current round. It is hidden while an earlier one is viewed, and doesn't re-render for that. */
export const currentSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  steadySectionOf((view) => ({ ...view, viewed: view.round, isPast: false }), Body)
