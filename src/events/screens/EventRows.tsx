/*
 * Draws events as pressable rows that lead to the event's page, either singly or gathered in a
 * titled panel. Nothing is loaded or sorted here: the events arrive as props and appear in the
 * order given. The list fills the row's two free places with the event's status and its code,
 * while a caller that wants other facts there uses the row directly.
 */
import { View } from 'react-native'
import { EVENT_KIND_LABEL, EVENT_STATUS_LABEL } from '@/events/kinds'
import type { Event } from '@/events/records'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { FormPanel } from '@/ui/FormPanel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { ColourBar } from './ColourBar'
import { eventDateText } from './eventTexts'

interface EventRowProps {
  event: Event
  /** The last part of the caption. */
  note: string | undefined
  /** Shown at the right end of the row. */
  mark?: string
}

export function EventRow({ event, note, mark }: EventRowProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { code, name, kind, pointsLimit, startsOn } = event
  // Missing parts are dropped before joining, so an undefined `note` leaves "kind · points · date"
  // with no dot at the end.
  const facts = [
    tr(EVENT_KIND_LABEL[kind]),
    tr('{points} pts', { points: pointsLimit }),
    eventDateText(startsOn),
    note,
  ]
  return (
    <Pressable
      accessibilityRole="button"
      {...wayTo('events/[code]', { code })}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <ColourBar accent={accent} />
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={1}>
          {name}
        </Text>
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {facts.filter(Boolean).join(' · ')}
        </Text>
      </View>
      {mark && (
        <Text variant="label" tone="accent">
          {mark}
        </Text>
      )}
    </Pressable>
  )
}

interface EventListProps {
  title: string
  events: readonly Event[]
  /** Shown if there are no events. */
  empty: string
}

/**
 * Rows are keyed by event id, so `events` must not hold the same event twice. The panel stays
 * visible without events and then shows `empty`.
 */
export const EventList = ({ title, events, empty }: EventListProps) => (
  <FormPanel title={title}>
    {events.map((event) => (
      <EventRow key={event.id} event={event} note={tr(EVENT_STATUS_LABEL[event.status])} mark={event.code} />
    ))}
    {!events.length && (
      <Text variant="bodySm" tone="muted">
        {empty}
      </Text>
    )}
  </FormPanel>
)

/**
 * `texts` takes all the width left over, which pushes the mark to the right end of the row.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 48,
    borderRadius: Radius.sm,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  texts: { flex: 1, minWidth: 0 },
}))
