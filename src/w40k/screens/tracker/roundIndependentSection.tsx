import type { ComponentType } from 'react'
import { memoizedSection as steadySectionOf } from '@/battle/memoizedSection'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import type { SectionProps, TrackerView } from './view'

/** The part of the view that doesn't depend on the viewed round. */
export type RoundIndependentView = Pick<TrackerView, 'sides' | 'opponentName'>

export type RoundIndependentSectionProps = PropsOfSection<RoundIndependentView>

/**
 * Wraps a section that looks the same in every round. Viewing another round re-renders only those parts of it that read
 * the viewed round themselves.
 */
export const roundIndependentSection = (
  Body: ComponentType<RoundIndependentSectionProps>,
): ComponentType<SectionProps> =>
  steadySectionOf(({ sides, opponentName }) => ({ sides, opponentName }), Body)

/** Wraps a section about the current round. Viewing an earlier round hides the section without re-rendering it. */
export const currentRoundSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  steadySectionOf((view) => ({ ...view, viewed: view.round, isPast: false }), Body)
