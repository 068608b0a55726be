/*
 * Shows a finished game as a banner with both factions, the score and a caption, and on request
 * the two army lists below it. The parent owns the open state: a press reports the game's id, and
 * the row draws the lists once `open` comes back as true. Player names pass through one filter
 * that both the caption and the list banners use. A side may lack its faction, list, player or
 * mission, and each part has its own fallback.
 */
import { memo } from 'react'
import { StyleSheet, View } from 'react-native'
import { ReportNameButton } from '@/community/ReportNameButton'
import { EVENT_KIND_LABEL, type EventKind } from '@/events/kinds'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { getFactionBanner } from '@/theme/banners'
import { hexToRgba } from '@/theme/colour'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { prettyDate } from '@/ui/dates'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import type { PressHandlers } from '@/ui/wayTo'
import type { PublicBattle } from '@/w40k/battle/public/archive'
import type { ArchivedList } from '@/w40k/lists/archive'
import { ArmyRefButton } from '../army/ArmyRefButton'
import type { ArchivedListOfPlayer } from './ArchivedListSheet'
import { factionTitle } from './texts'

const sourceLabel = (source: string): string => {
  // "personal" is handled before the lookup, since it gets a label of its own.
  if (source === 'personal') return tr('Casual')
  // `Object.hasOwn` keeps inherited keys such as "toString" from counting as event kinds. A source
  // that isn't in the table is shown under its own name.
  return tr(Object.hasOwn(EVENT_KIND_LABEL, source) ? EVENT_KIND_LABEL[source as EventKind] : source)
}

/** Players are only named in organised play. */
const namesOf = ({ source, playerA, playerB }: PublicBattle) =>
  source === 'personal' ? {} : { playerA, playerB }

function captionOf(battle: PublicBattle): string {
  const { playedOn, source, eventName, pointsLimit: num, roundsPlayed, completed } = battle
  const { playerA, playerB } = namesOf(battle)
  // Entries that don't apply come out falsy and are filtered out before the join, so no stray
  // separators appear. A limit of 0 points or 0 rounds disappears in the same way. An unfinished
  // game with 3 rounds gives "3 battle rounds · ended early". If only one player's name is known,
  // the other side reads "n/a".
  return [
    playedOn && prettyDate(playedOn),
    sourceLabel(source),
    eventName,
    // Combat Patrols have no points.
    source !== 'combat-patrol' && num && tr('{num} pts', { num }),
    roundsPlayed && trn(roundsPlayed, '{n} battle round', '{n} battle rounds'),
    // Only if the rounds are known, which they aren't for a game logged by hand.
    !completed && roundsPlayed && tr('ended early'),
    (playerA || playerB) && tr('{v} vs {v2}', { v: playerA ?? tr('n/a'), v2: playerB ?? tr('n/a') }),
  ]
    .filter(Boolean)
    .join(' · ')
}

interface ArchiveRowProps {
  battle: PublicBattle
  open: boolean
  /**
   * Takes the id so that one function can serve all rows. The row is memoised, so this and
   * `wayToList` should keep their identity between renders, or every row is drawn again.
   */
  onToggle: (id: string) => void
  wayToList: (list: ArchivedListOfPlayer) => PressHandlers
}

/** A finished game of the archive. Once opened, it shows both lists. */
export const ArchiveRow = memo(function ArchiveRow({ battle, open, onToggle, wayToList }: ArchiveRowProps) {
  useThemeRepaint()
  const { id, factionA, factionB, scoreA, scoreB, listA, listB, missionA, missionB } = battle
  // The filtered names must be used here too. Taking them straight from `battle` would show the
  // names of a casual game on the list banners, although the caption hides them.
  const { playerA, playerB } = namesOf(battle)
  // Puts each side's fields under common names, so that one banner component can draw both. The
  // key is split off again below, because React doesn't accept a key as part of spread props.
  const sides = [
    { key: 'a', list: listA, player: playerA, score: scoreA, mission: missionA },
    { key: 'b', list: listB, player: playerB, score: scoreB, mission: missionB },
  ]
  return (
    <View style={styles.row}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={() => onToggle(id)}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
        testID="archived-game"
      >
        <View style={styles.art}>
          <Art factionId={factionA} />
          <Art factionId={factionB} />
        </View>
        <ThemedGradient
          style={StyleSheet.absoluteFill}
          pointerEvents="none"
          colors={[hexToRgba(Palette.scrim, 0.72), hexToRgba(Palette.scrim, 0.9)]}
        />
        <Text variant="subheading" color={Palette.onArtDim} numberOfLines={2}>
          <Faction id={factionA} />
          {` ${tr('vs')} `}
          <Faction id={factionB} />
        </Text>
        <View style={styles.scores}>
          <Text variant="stat" color={Palette.onArt}>
            {`${scoreA} - ${scoreB}`}
          </Text>
          <Text variant="caption" color={Palette.onArtDim}>
            {open ? tr('Hide lists') : tr('Show lists')}
          </Text>
        </View>
        <Text variant="caption" color={Palette.onArtDim} numberOfLines={2}>
          {captionOf(battle)}
        </Text>
      </Pressable>
      {open &&
        sides.map(({ key, ...side }) => (
          <ListBanner key={key} {...side} battleId={id} wayToList={wayToList} />
        ))}
    </View>
  )
})

/**
 * The half is drawn even without a banner image. It keeps its share of the width, so the other
 * faction's picture stays on its own side.
 */
function Art({ factionId }: { factionId?: string }) {
  const image = getFactionBanner(factionId)
  return (
    <View style={styles.half}>{image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}</View>
  )
}

/**
 * Nested inside the heading's text, so that each name can have its own colour within one wrapping
 * line. An unknown faction, or one without an accent for artwork, falls back to the normal colour
 * on art.
 */
const Faction = ({ id }: { id?: string }) => (
  <Text variant="subheading" color={(id && Factions[id]?.accentOnArt) || Palette.onArt}>
    {id ? factionTitle(id) : tr('Unknown')}
  </Text>
)

interface ListBannerProps {
  list?: ArchivedList
  player?: string
  score: number
  mission?: string
  battleId: string
  wayToList: (list: ArchivedListOfPlayer) => PressHandlers
}

function ListBanner({ list, player, score, mission, battleId, wayToList }: ListBannerProps) {
  // There is no theme if the list is missing or its faction isn't in the table. The accent then
  // falls back to the secondary text colour, so the code below can rely on having one.
  const theme = list && Factions[list.faction]
  const accent = theme ? accentOnPage(theme.accent) : Palette.textSecondary
  // Built before the early return, because the button belongs under both forms of the banner: a
  // player can be named even if their list wasn't shared.
  const report = <ReportNameButton name={player} context="battle" contextId={battleId} accent={accent} />
  if (!list)
    return (
      <View style={styles.missing}>
        <Text variant="caption" tone="muted">
          {tr('List not shared. This side was hand-entered, or played on a build that predates the archive.')}
        </Text>
        {report}
      </View>
    )
  // A list without points gets a second line with the number of units only. With points, that line
  // also carries the points and the score.
  const { detachments, points, units, disposition, battleReady } = list
  // The disposition and the mission are optional, so missing ones are dropped before joining. If
  // nothing remains, `about` is an empty string and its line is left out.
  const facts = [disposition && tg(disposition), mission && tg(mission), battleReady && tr('Battle Ready')]
  const about = facts.filter(Boolean).join(' · ')
  return (
    <View style={styles.list}>
      <View style={styles.button}>
        <ArmyRefButton
          factionId={list.faction}
          accent={accent}
          accentBright={theme?.accentBright ?? accent}
          title={player ?? factionTitle(list.faction)}
          sub={detachments.map((name) => tg(name)).join(' · ') || tr('No detachment recorded')}
          sub2={
            points > 0
              ? trn(
                  units.length,
                  '{points} pts · {n} unit · scored {score}',
                  '{points} pts · {n} units · scored {score}',
                  { points, score },
                )
              : trn(units.length, '{n} unit', '{n} units')
          }
          {...wayToList({ list, player })}
        />
      </View>
      {about !== '' && (
        <Text variant="caption" tone="muted">
          {about}
        </Text>
      )}
      {report}
    </View>
  )
}

/**
 * `art` fills the whole head and is rendered first, so the gradient and the texts lie on top of
 * it. `overflow: 'hidden'` on the head clips the pictures to its rounded corners.
 */
const styles = themedSheet(() => ({
  row: { gap: Spacing.two, paddingBottom: Spacing.two },
  head: {
    gap: Spacing.one,
    overflow: 'hidden',
    padding: Spacing.three,
    borderWidth: 1,
    borderColor: Palette.line,
    borderRadius: Radius.md,
  },
  pressed: { opacity: 0.7 },
  art: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, flexDirection: 'row' },
  half: { flex: 1, overflow: 'hidden' },
  scores: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  list: { gap: Spacing.one },
  button: { flexDirection: 'row' },
  missing: {
    padding: Spacing.three,
    borderWidth: 1,
    borderColor: Palette.line,
    borderRadius: Radius.md,
  },
}))
