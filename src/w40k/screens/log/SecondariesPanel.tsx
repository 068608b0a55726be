/*
 * Draws the secondaries of one battle as one or two lists of cards, with the player's own list
 * first and the opponent's below it. The panel splits the events by side and takes each side's ink
 * from the battle's colours. Each card then works out its status once and lets it pick the colour,
 * the badge and whether points are shown. Everything is derived from the battle while rendering,
 * and no state is kept here.
 */
import { StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { SecondaryEvent } from '@/w40k/battle/records'
import { sideName } from '@/w40k/battle/report/moves'
import { type SecondaryStatus, secDetail, secondariesOf, secStatus } from '@/w40k/battle/report/scores'
import type { ReportPanelProps } from './ScoresByRoundPanel'
import { sideColours } from './sideColours'

/**
 * Holds token names instead of colours, so that SecondaryRow looks them up in Palette at each
 * render and follows the current theme. The satisfies clause makes a new SecondaryStatus a type
 * error until it has a look here. The badge of a scored card isn't drawn, because its points take
 * that place.
 */
const LOOKS = {
  scored: { colour: 'success', badge: '' },
  held: { colour: 'warning', badge: trk('HELD') },
  discarded: { colour: 'textMuted', badge: trk('OUT') },
  unscored: { colour: 'textMuted', badge: trk('n/a') },
} as const satisfies Record<SecondaryStatus, { colour: keyof typeof Palette; badge: string }>

/** The secondary cards of each side and their results. Hidden if the game had none. */
export function SecondariesPanel({ battle, seats }: ReportPanelProps) {
  // Has to stay above the early return, since React needs the same hooks in the same order on
  // every render.
  useThemeRepaint()
  const theirs = secondariesOf(battle, 'opponent')
  const mine = secondariesOf(battle, 'me')
  // One side with cards is enough to show the panel. With 0 of mine and 2 of theirs, my list still
  // appears with its empty message, while an empty opponent list is left out.
  if (!mine.length && !theirs.length) return null
  const { inks } = sideColours(battle)
  return (
    <Panel title={tr('Secondaries')}>
      <View style={styles.lists}>
        <SecondaryList name={seats?.me ?? sideName('me')} ink={inks.me} events={mine} />
        {theirs.length > 0 && (
          <SecondaryList name={seats?.opponent ?? sideName('opponent')} ink={inks.opponent} events={theirs} />
        )}
      </View>
    </Panel>
  )
}

/**
 * Rows are keyed by event id, so ids must be unique within one side's list.
 */
function SecondaryList({ name, ink, events }: { name: string; ink: string; events: SecondaryEvent[] }) {
  return (
    <View style={styles.list}>
      <Text variant="label" color={ink}>
        {name.toUpperCase()}
      </Text>
      {events.length ? (
        events.map((event) => <SecondaryRow key={event.id} event={event} />)
      ) : (
        <Text variant="bodySm" tone="muted">
          {tr('No secondaries recorded.')}
        </Text>
      )}
    </View>
  )
}

function SecondaryRow({ event }: { event: SecondaryEvent }) {
  // The status also decides the layout: a scored card without points shows 0, and a discarded one
  // has its name struck through.
  const status = secStatus(event)
  const { colour: token, badge } = LOOKS[status]
  const colour = Palette[token]
  return (
    <View style={[styles.card, { borderColor: hexToRgba(colour, 0.4) }]}>
      <View style={[styles.strip, { backgroundColor: colour }]} />
      <View style={styles.texts}>
        <Text variant="bodySm" numberOfLines={1} style={status === 'discarded' && styles.struck}>
          {tg(event.name)}
        </Text>
        <Text variant="caption" color={colour} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75}>
          {secDetail(event)}
        </Text>
      </View>
      {status === 'scored' ? (
        <View style={styles.points}>
          <Text variant="statLg" color={colour}>
            {event.points ?? 0}
          </Text>
          <Text variant="label" tone="muted">
            {tr('VP')}
          </Text>
        </View>
      ) : (
        <Text variant="label" color={colour} style={[styles.badge, { borderColor: hexToRgba(colour, 0.55) }]}>
          {tr(badge)}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  lists: { gap: Spacing.three },
  list: { gap: Spacing.one },
  card: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingRight: Spacing.two,
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surface,
  },
  strip: { width: 4, alignSelf: 'stretch' },
  texts: { flex: 1, minWidth: 0, paddingVertical: Spacing.one },
  struck: { textDecorationLine: 'line-through' },
  points: { minWidth: 40, alignItems: 'center' },
  badge: {
    paddingHorizontal: Spacing.two,
    paddingVertical: 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.pill,
  },
}))
