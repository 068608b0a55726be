/*
 * Draws one entry of the community feed, either as a pressable game card or as a plain notice with
 * a sentence and a date. The entry's kind decides between the two. A game card reads its result,
 * scores and armies from the item's payload, and a tap works out whether there is a page to open,
 * using the reader's id and battle log. Both cards share one style sheet and one way of naming the
 * author.
 */
import { useRouter } from 'expo-router'
import { memo } from 'react'
import { StyleSheet, View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { formatBattleDate } from '@/battle/battleDate'
import { playerLabel } from '@/community/labels'
import type { FeedItem } from '@/community/records'
import {
  feedGameTarget,
  gamePayloadOf,
  gamePlaceText,
  phoneRouteFor,
  rememberOpenedGame,
} from '@/community/sharedGames'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { dayOfTime } from '@/ui/dates'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { factionName } from '@/w40k/battle/report/facts'
import { RESULT_META } from '@/w40k/battle/rules/results'
import { resultColour } from '../shared/BattleRow'

interface FeedCardProps {
  item: FeedItem
  /** Label beside the result of a game, such as "VS YOU" if the viewer was the opponent. */
  tag?: string
}

/** Something that a player shared. A tap opens it if it is a game. */
export const FeedCard = memo(function FeedCard({ item, tag }: FeedCardProps) {
  // The memo skips renders while item and tag stay the same, so a change of theme has to reach the
  // card through this hook.
  useThemeRepaint()
  return item.kind === 'game' ? <GameCard item={item} tag={tag} /> : <NoticeCard item={item} />
})

/**
 * The translated fallback is handed over for authors who have neither a name nor a handle to show.
 */
const authorOf = ({ authorName, authorHandle }: FeedItem) =>
  playerLabel({ displayName: authorName, username: authorHandle }, tr('A player'))

/**
 * Drops falsy parts before joining, so callers can list optional facts without checks. For
 * example, a list name, undefined and '2000 pts' give two parts with one dot between them. A zero
 * is dropped as well, so a points limit of 0 is not shown.
 */
const joined = (parts: readonly unknown[]) => parts.filter(Boolean).join(' · ')

function GameCard({ item, tag }: FeedCardProps) {
  const router = useRouter()
  const viewerId = useAuth().user?.id
  const getBattle = useBattles((state) => state.getBattle)
  const card = gamePayloadOf(item)
  const { result, myScore, opponentScore, myFactionId = '', opponentFactionId, pointsLimit: points } = card
  // Stays undefined for a faction that the table doesn't hold. The card's left border is then
  // drawn in the muted text colour.
  const accent = Factions[myFactionId]?.accent
  const against = factionName(opponentFactionId)
  // The order here is the order on the card: list name, own faction, detachments, opposing
  // faction, points, doubles. An empty list of detachments joins to an empty text and is dropped
  // like a missing one. If nothing is left, the line isn't rendered.
  const army = joined([
    card.rosterName && tg(card.rosterName),
    factionName(myFactionId),
    card.myDetachments?.map(tg).join(', '),
    against && tr('against {faction}', { faction: against }),
    points && tr('{points} pts', { points }),
    card.doubles ? tr('Doubles') : undefined,
  ])
  const foot = joined([
    card.date && formatBattleDate(card.date),
    card.primaryMission && tg(card.primaryMission),
    gamePlaceText(item),
  ])

  // Looks the battle up at the moment of the tap, so a game logged or deleted since the last
  // render is judged by the current log. A shared game is remembered before the route is pushed,
  // because the page that opens asks for the remembered item on its first render. Without a route
  // the tap does nothing.
  const open = () => {
    const target = feedGameTarget(item, viewerId, (id) => getBattle(id) !== undefined)
    if (target?.kind === 'shared') rememberOpenedGame(item, viewerId)
    const route = phoneRouteFor(target)
    if (route) router.push(route)
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityHint={tr('Opens the game’s summary')}
      onPress={open}
      style={({ pressed }) => [
        styles.card,
        { borderLeftColor: accent ? accentOnPage(accent) : Palette.textMuted },
        pressed && styles.pressed,
      ]}
      testID="feed-card"
    >
      <View style={styles.head}>
        <View style={styles.result}>
          <Text variant="label" color={resultColour(result)}>
            {tr(RESULT_META[result].label).toUpperCase()}
          </Text>
          {tag && <Tag small label={tag} color={Palette.success} />}
        </View>
        <Text numberOfLines={2} style={styles.names}>
          <Text variant="subheading">{authorOf(item)}</Text>{' '}
          {tr('vs {name}', { name: card.opponentName ?? tr('Opponent') })}
        </Text>
        <Text variant="stat" tone="accent">
          {`${myScore} : ${opponentScore}`}
        </Text>
      </View>
      {army ? (
        <Text variant="caption" tone="secondary" numberOfLines={2}>
          {army}
        </Text>
      ) : null}
      {foot ? (
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {foot}
        </Text>
      ) : null}
    </Pressable>
  )
}

/**
 * Builds the sentence for entries other than games, which FeedCard has already sent to GameCard.
 * Missing club and event names are replaced by general words.
 */
function noticeText(item: FeedItem): string {
  const who = authorOf(item)
  const event = item.eventName ?? tr('an event')
  switch (item.kind) {
    case 'club_joined':
      return tr('{who} joined {club}', { who, club: item.clubName ?? tr('a club') })
    case 'event_joined':
      return tr('{who} joined {event}', { who, event })
    case 'event_result':
      return tr('{who} finished {event}', { who, event })
    case 'roster_shared':
      return tr('{who} shared a list', { who })
    default:
      // Kinds without a sentence of their own show the text from their payload. The type is
      // checked first because the payload may hold anything; without a string the notice shows
      // just its date.
      return typeof item.payload.text === 'string' ? item.payload.text : ''
  }
}

const NoticeCard = ({ item }: { item: FeedItem }) => (
  <View style={[styles.card, styles.notice]}>
    <Text variant="bodySm" style={styles.noticeText}>
      {noticeText(item)}
    </Text>
    <Text variant="caption" tone="muted">
      {formatBattleDate(dayOfTime(item.createdAt))}
    </Text>
  </View>
)

/**
 * Notices keep the left border colour set here, while game cards override it with a later entry in
 * their style array.
 */
const styles = themedSheet(() => ({
  card: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    borderLeftWidth: 4,
    borderLeftColor: Palette.lineStrong,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surface,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  result: { gap: Spacing.one },
  // A long name is cut off to leave room for the score.
  names: { flex: 1, minWidth: 0 },
  notice: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  noticeText: { flex: 1 },
}))
