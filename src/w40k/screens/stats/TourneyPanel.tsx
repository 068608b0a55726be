import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { currentLanguage, tr, trn } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { Pressable } from '@/platform/Pressable'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { prettyDate } from '@/ui/dates'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { TourneyEvent, TourneyPlacing } from '@/w40k/battle/public/mirror'

export const placingFactionName = ({ factionId = '', factionRaw }: TourneyPlacing): string =>
  tg(Factions[factionId]?.name ?? factionRaw)

export function placingAccent({ factionId = '' }: TourneyPlacing): string {
  const accent = Factions[factionId]?.accent
  return accent ? accentOnPage(accent) : Palette.textSecondary
}

const ENDINGS = new Map([
  [1, 'st'],
  [2, 'nd'],
  [3, 'rd'],
])
const placeText = (ranking: number) =>
  ranking + (currentLanguage() === 'en' ? (ENDINGS.get(ranking) ?? 'th') : '.')

function captionOf({ date, playerCount, rounds }: TourneyEvent): string {
  return [
    date && prettyDate(date),
    playerCount !== undefined && trn(playerCount, '{n} player', '{n} players'),
    rounds !== undefined && trn(rounds, '{n} round', '{n} rounds'),
  ]
    .filter(Boolean)
    .join(' · ')
}

interface TourneyPanelProps {
  event: TourneyEvent
  open: boolean
  onToggle: (id: string) => void
  wayToList: (placing: TourneyPlacing) => PressHandlers
}

/** A tournament. Once opened, it shows the lists of its top players. */
export const TourneyPanel = memo(function TourneyPanel({
  event,
  open,
  onToggle,
  wayToList,
}: TourneyPanelProps) {
  useThemeRepaint()
  const { id, name, placings, sourceUrl } = event
  return (
    <Panel style={styles.panel}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={() => onToggle(id)}
        style={({ pressed }) => pressed && styles.pressed}
      >
        <View style={styles.head}>
          <View style={styles.grow}>
            <Text variant="subheading" numberOfLines={2}>
              {name}
            </Text>
            <Text variant="caption" tone="muted">
              {captionOf(event)}
            </Text>
          </View>
          <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={Palette.textMuted} />
        </View>
        {!open && (
          <Text variant="caption" tone="secondary" numberOfLines={1}>
            {placings.map(placingFactionName).join(' · ')}
          </Text>
        )}
      </Pressable>
      {open &&
        placings.map((placing) => (
          <PlacingRow key={placing.slot} placing={placing} {...wayToList(placing)} />
        ))}
      {open && sourceUrl && /^https?:/i.test(sourceUrl) && (
        <LinkButton
          align="flex-start"
          label={`${tr('View the full event results')} ↗`}
          onPress={() => void openLink(sourceUrl)}
        />
      )}
    </Panel>
  )
})

function PlacingRow({ placing, ...way }: PressHandlers & { placing: TourneyPlacing }) {
  const { ranking, playerName, record, detachments, parseStatus } = placing
  const accent = placingAccent(placing)
  const none = parseStatus === 'none'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ disabled: none }}
      disabled={none}
      {...way}
      style={({ pressed }) => [styles.placing, none && styles.none, pressed && styles.pressed]}
    >
      <View style={[styles.rail, { backgroundColor: accent }]} />
      <View style={styles.grow}>
        <View style={styles.head}>
          <Text variant="label" color={accent}>
            {placeText(ranking)}
          </Text>
          <Text numberOfLines={1} style={styles.name}>
            {playerName}
          </Text>
          {record !== undefined && <Tag small label={record} color={accent} />}
        </View>
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {[placingFactionName(placing), ...detachments.map((name) => tg(name))].join(' · ')}
        </Text>
        {(none || parseStatus === 'raw') && (
          <Text variant="caption" tone="muted">
            {none ? tr('No list published') : tr('List as submitted')}
          </Text>
        )}
      </View>
      {!none && <Icon name="chevron-right" size={16} color={Palette.textMuted} />}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  panel: { marginBottom: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  grow: { flex: 1, minWidth: 0 },
  name: { flexShrink: 1 },
  pressed: { opacity: 0.7 },
  placing: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingVertical: Spacing.two,
    borderTopWidth: 1,
    borderColor: Palette.line,
  },
  none: { opacity: 0.5 },
  rail: { alignSelf: 'stretch', width: 3, borderRadius: 2 },
}))
