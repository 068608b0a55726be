/*
 * Lists recent tournaments with their top placings, for a period that the player picks. A change
 * of period starts a new request, and its answer feeds the search, the rows and the placeholder in
 * the head. The search runs on the device over the events already fetched and is offered just for
 * longer lists. Opening a placing hands it, together with its event, to the list sheet.
 */
import { useCallback, useDeferredValue, useMemo, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { memoize } from '@/basics/memoize'
import { normalizeSearch, searchable } from '@/basics/searching'
import { tr, trk } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { FactionBanner } from '@/ui/FactionBanner'
import { LinkButton } from '@/ui/LinkButton'
import { ListScreen } from '@/ui/ListScreen'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { SearchField } from '@/ui/SearchField'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import {
  fetchTournamentsEnabled,
  recentEvents,
  TOURNEY_ATTRIBUTION,
  TOURNEY_ATTRIBUTION_URL,
  type TourneyEvent,
} from '@/w40k/battle/public/mirror'
import { TourneyArmyListSheet, type TourneyPlacingWithEvent } from './TourneyArmyListSheet'
import { placingFactionName, TourneyPanel } from './TourneyPanel'

/**
 * Each number is both the value of the chip and the number of days requested. The initial state of
 * the screen has to be one of them, or no chip would be marked as chosen.
 */
const WINDOWS = [
  [30, trk('30 days')],
  [90, trk('90 days')],
  [180, trk('180 days')],
] as const

/** The search field is shown from this number of events. */
const MIN_EVENTS_FOR_SEARCH = 7

/** The normalised texts by which an event is found. Cached. */
const searchForms = memoize((event: TourneyEvent): string[] => [
  searchable(event.name),
  ...event.placings.flatMap((placing) =>
    [placing.playerName, placingFactionName(placing), ...placing.detachments].map(searchable),
  ),
])

interface Answer {
  events: readonly TourneyEvent[]
  /**
   * Null when the request reported no error. After a failure without data, `events` is empty and
   * this text is shown in the place of the results.
   */
  error: string | null
}

/** The events of the last `days` days. Undefined while they are loading. */
function useRecentEvents(days: number): Answer | undefined {
  // The period is stored with its answer, so that the hook can tell whether the answer still fits
  // the period now asked for.
  const [answer, setAnswer] = useState<Answer & { days: number }>()
  usePageEffect(() => {
    // Belongs to one run of the effect. If the player goes from 30 to 90 days and the answer for
    // 30 arrives last, its run has already been cancelled and it can't overwrite the newer one.
    let wanted = true
    void recentEvents(days).then(({ data, error }) => {
      if (wanted) setAnswer({ days, events: data ?? [], error })
    })
    return () => {
      wanted = false
    }
  }, [days])
  // Covers the time between a change of period and its answer. After a switch from 30 to 90 days
  // the stored answer still says 30, so the hook returns undefined and the screen shows a spinner
  // instead of the old events.
  return answer?.days === days ? answer : undefined
}

function useMirrored(): boolean {
  // Stays false until the answer arrives, so the credit line is held back and the placeholder uses
  // its shorter text.
  const [mirrored, setMirrored] = useState(false)
  usePageEffect(() => void fetchTournamentsEnabled().then(setMirrored), [])
  return mirrored
}

const keyOf = ({ id }: TourneyEvent) => id
const typeOf = () => 'event'

/** The top lists of recent tournaments outside the app. */
export function TournamentsScreen() {
  const mirrored = useMirrored()
  const [days, setDays] = useState<number>(30)
  const answer = useRecentEvents(days)
  const [typed, setTyped] = useState('')
  // One id, so opening an event closes the one before. It isn't reset with the period, so an event
  // found in both periods stays open.
  const [openEvent, setOpenEvent] = useState<string>()
  const lists = useSheetController<TourneyPlacingWithEvent>()

  const events = answer?.events ?? []
  // Counts the events before the search narrows them. Counting the matches instead would hide the
  // field while the player is typing. Seven events show it, six don't.
  const isSearched = events.length >= MIN_EVENTS_FOR_SEARCH
  // Hiding the field also switches the search off. Text typed for a long period is kept but can't
  // filter a short list where the player would have no field to clear it.
  const query = useDeferredValue(isSearched ? normalizeSearch(typed) : '')
  // An empty query lets each event through. Otherwise the query has to occur within one single
  // text of the event, so a player's name followed by a faction finds nothing, even if both belong
  // to the same placing.
  const shown = useMemo(
    () => events.filter((event) => !query || searchForms(event).some((form) => form.includes(query))),
    [events, query],
  )
  // Depends on `openEvent`, so the function changes when another event is opened and the rows
  // receive their new `open` value.
  const renderRow = useCallback(
    (event: TourneyEvent) => (
      <TourneyPanel
        event={event}
        open={event.id === openEvent}
        onToggle={(id) => setOpenEvent((before) => (before === id ? undefined : id))}
        wayToList={(placing) => lists.way({ event, placing })}
      />
    ),
    [openEvent, lists],
  )
  return (
    <ListScreen
      rows={shown}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          <FactionBanner
            overline={tr('Competitive')}
            title={tr('Tournament Results')}
            subtitle={tr('Top 4 lists from recent GTs')}
          />
          <Panel accent>
            <View style={styles.texts}>
              <Text>
                {tr(
                  'The top four finishers at recent Grand-Tournament-sized events, with the list each of them played. Open any list to read it, or copy it into your own lists.',
                )}
              </Text>
              <Text variant="caption" tone="muted">
                {tr(
                  'These are other players’ games from elsewhere, kept apart from the Battle Archive and never affect Quorvel’s own win rates.',
                )}
              </Text>
            </View>
          </Panel>
          <View style={styles.windows} accessibilityRole="radiogroup">
            {WINDOWS.map(([value, label]) => (
              <Chip
                key={value}
                small
                role="radio"
                label={tr(label)}
                on={value === days}
                onPress={() => setDays(value)}
              />
            ))}
          </View>
          {isSearched && (
            <SearchField
              value={typed}
              onChangeText={setTyped}
              placeholder={tr('Search event, player or faction…')}
              hint={tr('Showing {shownCount} of {eventsCount}', {
                shownCount: shown.length,
                eventsCount: events.length,
              })}
            />
          )}
          {mirrored && <Credit />}
          <EventsPlaceholder answer={answer} mirrored={mirrored} />
        </View>
      }
      overlays={
        <SheetHost of={lists}>
          {(list, isOpen) => isOpen && <TourneyArmyListSheet {...list} onClose={lists.close} />}
        </SheetHost>
      }
    />
  )
}

/**
 * Without an address the attribution is still shown, as plain text instead of a link.
 */
const Credit = () =>
  TOURNEY_ATTRIBUTION_URL ? (
    <LinkButton
      quiet
      align="center"
      label={TOURNEY_ATTRIBUTION}
      onPress={() => void openLink(TOURNEY_ATTRIBUTION_URL)}
    />
  ) : (
    <Text variant="caption" tone="muted" style={styles.credit}>
      {TOURNEY_ATTRIBUTION}
    </Text>
  )

/** Shown instead of the events while there are none. */
function EventsPlaceholder({ answer, mirrored }: { answer?: Answer; mirrored: boolean }) {
  // Tells three states apart: no answer yet gives a spinner, events give nothing, and an empty
  // answer gives a text. It looks at the fetched events, so a search without matches doesn't bring
  // up the text that there are no results.
  const { faction } = useFactionTheme()
  if (!answer) return <ActivityIndicator color={faction.accent} />
  if (answer.events.length) return null
  const empty = mirrored
    ? tr('No results yet. Tournament data is mirrored daily. Check back shortly.')
    : tr('No results yet.')
  // An error takes precedence over the text for an empty result and also changes the tone to a
  // warning.
  return (
    <Panel accent>
      <Text tone={answer.error === null ? 'secondary' : 'warning'} accessibilityLiveRegion="polite">
        {answer.error ?? empty}
      </Text>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  texts: { gap: Spacing.two },
  windows: { flexDirection: 'row', gap: Spacing.two },
  credit: { textAlign: 'center' },
}))
