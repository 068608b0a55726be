import { type ComponentType, createContext, type ReactNode, use, useDeferredValue } from 'react'
import { steadySection } from '@/battle/steadySection'
import { FollowsBattle, LeadsBattle, ReportsBattle } from '@/w40k/battle/BattleEngineProvider'
import { useSession } from './useSession'
import { type SectionProps, type TrackerView, useTrackerView, useView, ViewContext } from './view'

const LeadingContext = createContext<TrackerView | null>(null)

/** The page's current view, for parts inside `Following` that must answer a tap at once. */
export const useLeadingView = (): TrackerView => use(LeadingContext)!

/** Its sections follow the battle one frame after the leading section, so that a tap is answered first. */
export function Following({ children }: { children: ReactNode }) {
  const now = useView()
  return (
    <LeadingContext value={now}>
      <FollowsBattle>
        <LaterView now={now}>{children}</LaterView>
      </FollowsBattle>
    </LeadingContext>
  )
}

function LaterView({ now, children }: { now: TrackerView; children: ReactNode }) {
  const round = useSession((session) => session.round)
  const { isPast, viewed } = useDeferredValue(now)
  return <ViewContext value={useTrackerView(isPast ? viewed : round, now)}>{children}</ViewContext>
}

/** Wraps the section that changes first. It doesn't re-render when the others follow. */
export const leadingSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  steadySection(
    () => ({}),
    function Leading({ hold }) {
      const view = useLeadingView()
      return (
        <LeadsBattle>
          <ViewContext value={view}>
            <Body view={view} hold={hold} />
          </ViewContext>
        </LeadsBattle>
      )
    },
  )

/** Wraps a section that only shows the battle and never changes it, so that it may update a frame later. */
export const reportingSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  function Reporting(props) {
    return (
      <ReportsBattle>
        <Body {...props} />
      </ReportsBattle>
    )
  }
