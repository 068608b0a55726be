import { type ComponentType, createContext, type ReactNode, use, useDeferredValue } from 'react'
import { steadySection } from '@/battle/steadySection'
import { DeferredBattle, ImmediateBattle, PhaseDeferredBattle } from '@/w40k/battle/BattleEngineProvider'
import { useBattleSession } from './useSession'
import { type SectionProps, type TrackerView, useTrackerView, useView, ViewContext } from './view'

const LeadingContext = createContext<TrackerView | null>(null)

/** The page's current view, for parts inside `DeferredSections` that must answer a tap at once. */
export const useImmediateView = (): TrackerView => use(LeadingContext)!

/**
 * The sections inside it show a new phase or round one frame after the `immediateSection`, so that a tap is answered
 * first.
 */
export function DeferredSections({ children }: { children: ReactNode }) {
  const now = useView()
  return (
    <LeadingContext value={now}>
      <PhaseDeferredBattle>
        <LaterView now={now}>{children}</LaterView>
      </PhaseDeferredBattle>
    </LeadingContext>
  )
}

function LaterView({ now, children }: { now: TrackerView; children: ReactNode }) {
  const round = useBattleSession((session) => session.round)
  const { isPast, viewed } = useDeferredValue(now)
  return <ViewContext value={useTrackerView(isPast ? viewed : round, now)}>{children}</ViewContext>
}

/** Wraps the section that responds to a tap first. It doesn't re-render when the other sections follow. */
export const immediateSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  steadySection(
    () => ({}),
    function Leading({ hold }) {
      const view = useImmediateView()
      return (
        <ImmediateBattle>
          <ViewContext value={view}>
            <Body view={view} hold={hold} />
          </ViewContext>
        </ImmediateBattle>
      )
    },
  )

/** Wraps a section that only shows the battle and never changes it, so that it may update a frame later. */
export const readOnlySection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  function Reporting(props) {
    return (
      <DeferredBattle>
        <Body {...props} />
      </DeferredBattle>
    )
  }
