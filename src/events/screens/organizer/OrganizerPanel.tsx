/*
 * Shows the tabs for running an event to those who may, in the web app. All tabs share one action
 * from `useEventAction`, so while one change is being sent the controls of every tab are told, and
 * its error stays above the tabs when the user switches.
 */
import { useState } from 'react'
import { teamFormatFor } from '@/events/kinds'
import { tr } from '@/i18n/tr'
import { isWebApp } from '@/platform/webApp'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { Segments } from '@/ui/Segments'
import { contestsOf } from '../contests'
import { useEvent, useEventAction } from '../EventProvider'
import { EventTab } from './EventTab'
import { PlayersTab } from './PlayersTab'
import { RoundsTab } from './RoundsTab'
import { TeamsTab } from './TeamsTab'

type Tab = 'event' | 'players' | 'teams' | 'rounds'

/** Panel for those who run the event. Shown in the browser only. */
export function OrganizerPanel() {
  // Checked in a component of its own, so that the hooks and state of `Organizer` exist only where
  // the panel is shown.
  return useEvent().runs && isWebApp ? <Organizer /> : null
}

function Organizer() {
  const view = useEvent()
  const { event } = view
  const action = useEventAction()
  const [tab, setTab] = useState<Tab>('event')
  // A single disputed game puts the warning sign on the rounds tab, where it is seen from the
  // other tabs too.
  const isDisputed = contestsOf(view).some(({ disputed }) => disputed)
  const hasTeams = teamFormatFor(event.kind) !== 'none'
  return (
    <FormPanel accent title={tr('Run This Event')} testID="organizer">
      <Segments<Tab>
        tabs
        value={tab}
        onChange={setTab}
        options={[
          { value: 'event', label: tr('EVENT') },
          { value: 'players', label: tr('PLAYERS') },
          ...(hasTeams ? [{ value: 'teams' as const, label: tr('TEAMS') }] : []),
          { value: 'rounds', label: isDisputed ? `⚠ ${tr('ROUNDS')}` : tr('ROUNDS') },
        ]}
      />
      <Notice tone="danger" text={action.problem} />
      {tab === 'event' && <EventTab {...action} />}
      {tab === 'players' && <PlayersTab {...action} />}
      {tab === 'teams' && <TeamsTab {...action} />}
      {tab === 'rounds' && <RoundsTab {...action} />}
    </FormPanel>
  )
}
