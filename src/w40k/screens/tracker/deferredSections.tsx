import { type ComponentType, createContext, type ReactNode, use, useDeferredValue } from 'react'
import { memoizedSection } from '@/battle/memoizedSection'
import {
  DeferredBattleProvider,
  DeferredPhaseProvider,
  ImmediateBattleProvider,
} from '@/w40k/battle/BattleEngineProvider'
import { useBattleSession } from './useSession'
import {
  type SectionProps,
  type TrackerView,
  useTrackerView,
  useTrackerViewContext,
  ViewContext,
} from './view'

const LeadingContext = createContext<TrackerView | null>(null)

/** The page's current view, for parts inside `DeferredSections` that must answer a tap at once. */
export const useImmediateView = (): TrackerView => use(LeadingContext)!

/** Updates its sections one frame after the `immediateSection`, so that the page responds to a tap at once. */
export function DeferredSections({ children }: { children: ReactNode }) {
  const now = useTrackerViewContext()
  return (
    <LeadingContext value={now}>
      <DeferredPhaseProvider>
        <LaterView now={now}>{children}</LaterView>
      </DeferredPhaseProvider>
    </LeadingContext>
  )
}

function LaterView({ now, children }: { now: TrackerView; children: ReactNode }) {
  const round = useBattleSession((session) => session.round)
  const { isPast, viewed } = useDeferredValue(now)
  return <ViewContext value={useTrackerView(isPast ? viewed : round, now)}>{children}</ViewContext>
}

/** Wraps the section that updates at once after a tap. The other sections follow one frame later. */
export const immediateSection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  memoizedSection(
    () => ({}),
    function Leading({ hold }) {
      const view = useImmediateView()
      return (
        <ImmediateBattleProvider>
          <ViewContext value={view}>
            <Body view={view} hold={hold} />
          </ViewContext>
        </ImmediateBattleProvider>
      )
    },
  )

/** Wraps a section that only shows the battle and never changes it, so that it may update a frame later. */
export const readOnlySection = (Body: ComponentType<SectionProps>): ComponentType<SectionProps> =>
  function Reporting(props) {
    return (
      <DeferredBattleProvider>
        <Body {...props} />
      </DeferredBattleProvider>
    )
  }
