import { type ComponentType, createContext, type ReactNode, use, useDeferredValue } from 'react'
import { steadySection } from '@/battle/steadySection'
import { FollowsBattle, LeadsBattle, ReportsBattle } from '@/w40k/battle/BattleEngineProvider'
import { useSession } from './useSession'
import { type SectionProps, type TrackerView, useTrackerView, useView, ViewContext } from './view'

const LeadingContext = createContext<TrackerView | null>(null)

/** The page's own view, for what answers a tap inside of `Following`. */
export const useLeadingView = (): TrackerView => use(LeadingContext)!

/** Shows another phase, turn or round a frame after the section that leads there. */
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

/** The section that the others follow. It isn't drawn again as they do. */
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

/** A section in which nothing changes the battle. */
export const reportingSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  function Reporting(props) {
    return (
      <ReportsBattle>
        <Body {...props} />
      </ReportsBattle>
    )
  }
