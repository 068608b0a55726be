/*
 * Searches public events by text, kind and distance from a chosen place. One list is loaded for
 * the whole panel, and again when the player returns to the page. The filters are applied to that
 * list on the device, so changing them sends no request for events. Results and load errors stay
 * hidden until at least one filter is set, which keeps the panel short on the start page.
 */
import { useState } from 'react'
import { CenterChooser } from '@/community/CenterChooser'
import { filterEvents } from '@/community/eventFilter'
import { LocateButton, SearchAreaControls } from '@/community/PlaceControls'
import { fromKm } from '@/community/places'
import { type PlaceSearch, usePlaceSearch } from '@/community/usePlaceSearch'
import { useQuery } from '@/community/useQuery'
import { EVENT_KIND_LABEL, type EventKind } from '@/events/kinds'
import type { Event } from '@/events/records'
import { listPublicEvents } from '@/events/service/reads'
import { tr, trc } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { SideScroll } from '@/ui/SideScroll'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useOnReturn } from '@/ui/useOnReturn'
import { EventRow } from './EventRows'
import { eventErrorText } from './eventTexts'

/**
 * The chips follow the order of the label table, so a kind added there appears here too. The cast
 * is needed because `Object.keys` returns plain strings.
 */
const KINDS = Object.keys(EVENT_KIND_LABEL) as EventKind[]

/** Public events by name, city, kind or distance. */
export function FindEventsPanel() {
  const events = useQuery('', listPublicEvents)
  useOnReturn(events.reload)
  const [query, setQuery] = useState('')
  const [kind, setKind] = useState<EventKind>()
  const place = usePlaceSearch()
  // A single filter is enough. Spaces alone don't count as a query, so "  " with no kind and no
  // centre lists nothing.
  const searches = query.trim() !== '' || kind !== undefined || place.center !== undefined
  return (
    <FormPanel title={tr('Find Events')}>
      <TextField
        accessibilityLabel={tr('Search by name or city')}
        placeholder={tr('Search by name or city')}
        autoCorrect={false}
        value={query}
        onChangeText={setQuery}
      />
      <SideScroll keyboardShouldPersistTaps="handled" contentContainerStyle={styles.kinds}>
        <Chip
          small
          role="radio"
          label={trc('events', 'All')}
          on={kind === undefined}
          onPress={() => setKind(undefined)}
        />
        {KINDS.map((each) => (
          <Chip
            key={each}
            small
            role="radio"
            label={tr(EVENT_KIND_LABEL[each])}
            on={kind === each}
            onPress={() => setKind(each)}
          />
        ))}
      </SideScroll>
      {place.center ? (
        <SearchAreaControls place={place} clearLabel={tr('Search everywhere')} />
      ) : (
        <FindNearMe place={place} />
      )}
      {searches && events.data && <Results events={events.data} query={query} kind={kind} place={place} />}
      {searches && events.error !== undefined && (
        <>
          <Text tone="warning" accessibilityLiveRegion="polite">
            {eventErrorText(events.error)}
          </Text>
          <AccentButton variant="outline" title={tr('Try again')} onPress={events.reload} />
        </>
      )}
    </FormPanel>
  )
}

/**
 * Shown only while the search has no centre. Picking one sets `place.center`, and the panel then
 * swaps these controls for those of the search area.
 */
function FindNearMe({ place }: { place: PlaceSearch }) {
  return (
    <>
      <LocateButton place={place} title={tr('Find Events Near Me')} />
      <CenterChooser onPick={place.setCenter} />
      <Notice
        variant="bodySm"
        tone="muted"
        text={
          place.notFound ? tr('Couldn’t determine your location. Search by city name instead.') : undefined
        }
      />
    </>
  )
}

interface ResultsProps {
  events: readonly Event[]
  query: string
  kind: EventKind | undefined
  place: PlaceSearch
}

function Results({ events, query, kind, place }: ResultsProps) {
  // The radius comes in two forms: `radiusKm` is for filtering, while `radius` with `unit` is what
  // the player reads in the message.
  const { center, radius, radiusKm, unit } = place
  const found = filterEvents(events, { q: query, kind, center, radiusKm })
  // Only a search around a place mentions the radius, since otherwise distance isn't the reason
  // that nothing matched.
  if (!found.length)
    return (
      <Text variant="bodySm" tone="muted">
        {center ? tr('No events match within {radius} {unit}.', { radius, unit }) : tr('No events match.')}
      </Text>
    )
  return found.map((event) => {
    const { distanceKm } = event
    // Without a distance the row gets no mark. Rounding comes after the conversion, so that it
    // applies to the unit shown: a converted value of 12.4 reads as 12, and 0.3 as 0.
    const distance = distanceKm === undefined ? undefined : `${Math.round(fromKm(distanceKm, unit))} ${unit}`
    // The city is preferred for the caption, and the location stands in only if the city is null
    // or undefined.
    return <EventRow key={event.id} event={event} note={event.city ?? event.location} mark={distance} />
  })
}

const styles = themedSheet(() => ({
  kinds: { gap: Spacing.two },
}))
