/*
 * Lists events in a titled panel, each row leading to that event's page, or shows a given text if
 * there are none.
 */
import type { HostedEvent } from '@/community/records'
import { EVENT_KIND_LABEL, EVENT_STATUS_LABEL } from '@/events/kinds'
import { tr } from '@/i18n/tr'
import { prettyDate } from '@/ui/dates'
import { FormPanel } from '@/ui/FormPanel'
import { PageRow } from '@/ui/PageRow'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'

/**
 * Keyed by plain strings, so that a kind or status without a label can be looked up too. It then
 * gives undefined, and the caption falls back to the raw value.
 */
const KINDS = new Map<string, string>(Object.entries(EVENT_KIND_LABEL))
const STATES = new Map<string, string>(Object.entries(EVENT_STATUS_LABEL))

function caption({ kind, startsOn, status }: HostedEvent): string {
  const parts = [
    tr(KINDS.get(kind) ?? kind),
    startsOn && prettyDate(startsOn),
    tr(STATES.get(status) ?? status),
  ]
  // An event without a start date leaves a falsy part, which is dropped here so that no doubled
  // separator appears: kind and status remain, with one dot between them.
  return parts.filter(Boolean).join(' · ')
}

interface HostedEventsProps {
  title: string
  events: readonly HostedEvent[]
  /** Shown if there are no events. */
  empty: string
}

/** The events of a club or of a venue. */
export function HostedEvents({ title, events, empty }: HostedEventsProps) {
  const wayTo = useWayToPage()
  return (
    <FormPanel title={title}>
      {!events.length && (
        <Text variant="bodySm" tone="muted">
          {empty}
        </Text>
      )}
      {events.map((event) => (
        <PageRow
          key={event.id}
          bar="accent"
          lines={2}
          title={event.name}
          caption={caption(event)}
          {...wayTo('events/[code]', { code: event.code })}
        />
      ))}
    </FormPanel>
  )
}
