import type { ComponentType } from 'react'
import { steadySection as steadySectionOf } from '@/battle/steadySection'
import type { SectionProps as PropsOfSection } from '@/battle/TrackerSections'
import type { SectionProps, TrackerView } from './view'

/** What stays the same whichever round is looked at. */
export type Players = Pick<TrackerView, 'sides' | 'opponentName'>

export type SteadySectionProps = PropsOfSection<Players>

/**
 * A section that looks the same in every round: another one doesn't draw it anew, only what in it reads the round by
 * itself (`useView`).
 */
export const steadySection = (Body: ComponentType<SteadySectionProps>): ComponentType<SectionProps> =>
  steadySectionOf(({ sides, opponentName }) => ({ sides, opponentName }), Body)

/** A section about what is being played: it is out of sight while an earlier round is looked at, and stays as it is. */
export const currentSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  steadySectionOf((view) => ({ ...view, viewed: view.round, isPast: false }), Body)
