/*
 * Draws the result of a battle as a card: art at the back, then the headline, the date, both
 * scores and some closing lines. The art is one `SideArt` for each side, darkened in the middle by
 * a shared gradient. By default the wording is that of the player who logged the battle, with the
 * headline taken from the result. If `told` is given, its names, headline, colour and lines
 * replace those defaults, while scores, date and art still come from the battle.
 */
import { StyleSheet, View } from 'react-native'
import { formatBattleDate } from '@/battle/battleDate'
import type { BySide, Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { DarkPalette, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { useListArt } from '@/ui/factionArt'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import { useDisputedResult } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord, BattleResult } from '@/w40k/battle/records'
import { outcomeLines } from '@/w40k/battle/report/facts'
import { sideName } from '@/w40k/battle/report/moves'
import { RESULT_META } from '@/w40k/battle/rules/results'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { sideColours } from './sideColours'

/** Colours of the results. They come from the dark palette, since the card is dark even in light mode. */
export const RESULT_COLOURS: Record<BattleResult, string> = {
  win: DarkPalette.success,
  loss: DarkPalette.danger,
  draw: DarkPalette.warning,
}

interface ScoreCardProps {
  battle: BattleRecord
  /** Wording for a reader who didn't log the battle. */
  told?: {
    /**
     * All four fields are required, so a caller who rewords the card has to reword all of it. That
     * keeps "you" and "opponent" wording from mixing with real names.
     */
    seats: BySide<string>
    headline: string
    headlineColour: string
    /**
     * Each line also serves as its own React key, so no two may be the same.
     */
    lines: readonly string[]
  }
}

/** The result of a battle, over the art of both factions. */
export function ScoreCard({ battle, told }: ScoreCardProps) {
  useThemeRepaint()
  const { scrim } = Palette
  const { tints } = sideColours(battle)
  // Only the default lines use this flag, but the hook has to run on every render, even when
  // `told` brings its own lines.
  const isDisputed = useDisputedResult(battle.id) !== undefined
  const seats = told?.seats ?? { me: sideName('me'), opponent: sideName('opponent') }
  // The shared gradient hides the seam between the two halves. From left to right it is clear up
  // to 26% of the width, almost solid (0.92) in the middle, and clear again from 74%.
  return (
    <Panel accent padded={false} testID="score-card">
      <View style={[StyleSheet.absoluteFill, styles.art]}>
        <SideArt side="me" factionId={battle.myFactionId} listId={battle.rosterId} />
        <SideArt side="opponent" factionId={battle.opponentFactionId} />
        <ThemedGradient
          colors={[hexToRgba(scrim, 0), hexToRgba(scrim, 0.92), hexToRgba(scrim, 0)]}
          locations={[0.26, 0.5, 0.74]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          style={StyleSheet.absoluteFill}
        />
      </View>
      <View style={styles.content}>
        <View style={styles.row}>
          {/* The player's own result, such as "VICTORY". Other people see "ANNA WON" instead. */}
          <Text
            variant="label"
            color={told?.headlineColour ?? RESULT_COLOURS[battle.result]}
            numberOfLines={2}
            style={[styles.shadow, styles.headline]}
          >
            {told?.headline ?? tr(RESULT_META[battle.result].label).toUpperCase()}
          </Text>
          <Text variant="label" color={Palette.onArtDim} style={styles.shadow}>
            {formatBattleDate(battle.date)}
          </Text>
        </View>
        <View style={styles.row}>
          <SideScore name={seats.me} score={battle.myScore} tint={tints.me} />
          <Text variant="title" color={Palette.onArtDim} style={styles.shadow}>
            vs
          </Text>
          <SideScore atEnd name={seats.opponent} score={battle.opponentScore} tint={tints.opponent} />
        </View>
        {(told?.lines ?? outcomeLines(battle, isDisputed)).map((line) => (
          <Text key={line} variant="label" color={Palette.onArtDim} style={styles.shadow}>
            {line}
          </Text>
        ))}
      </View>
    </Panel>
  )
}

/** The faction's art on one half of the card. The right half is mirrored. */
function SideArt({ side, factionId, listId }: { side: Side; factionId: string; listId?: string }) {
  // Only the player's side passes a `listId`. Without one no roster is looked up, and `useListArt`
  // has just the faction to go by.
  const list = useRosters((state) => (listId ? state.getRoster(listId) : undefined))
  const { image } = useListArt(list, factionId)
  // A faction id that isn't in `Factions` gets a neutral colour for both accents, so the card can
  // still be drawn.
  const { accent, accentBright } = Factions[factionId] ?? {
    accent: Palette.onArtDim,
    accentBright: Palette.onArtDim,
  }
  const { scrim } = Palette
  // Opacity of the bright accent in the top corner, and of the plain accent at 55% of the way
  // across. Over an image the tint stays faint (0.16 and 0.06) so that the art shows. Without one
  // it is the only colour on the dark background, so it is stronger (0.42 and 0.18).
  const [strong, weak] = image ? [0.16, 0.06] : [0.42, 0.18]
  // The transform flips the gradients along with the image. The dark layer over the image falls
  // from 0.82 to 0.32 from left to right, so in the mirrored half it is darkest on the right. In
  // both halves the outer edge, where the name and score stand, is the darkest.
  return (
    <View style={[styles.half, side === 'opponent' && styles.mirrored]}>
      {image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}
      <ThemedGradient
        colors={[hexToRgba(accentBright, strong), hexToRgba(accent, weak), hexToRgba(accent, 0)]}
        locations={[0, 0.55, 1]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        style={StyleSheet.absoluteFill}
      />
      {image && (
        <ThemedGradient
          colors={[hexToRgba(scrim, 0.82), hexToRgba(scrim, 0.52), hexToRgba(scrim, 0.32)]}
          locations={[0, 0.55, 1]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          style={StyleSheet.absoluteFill}
        />
      )}
    </View>
  )
}

interface SideScoreProps {
  name: string
  score: number
  tint: string
  atEnd?: boolean
}

/**
 * `atEnd` moves the texts to the right edge, for the side on the right of the card.
 */
const SideScore = ({ name, score, tint, atEnd }: SideScoreProps) => (
  <View style={[styles.side, atEnd && styles.atEnd]}>
    <Text variant="label" color={Palette.onArtDim} numberOfLines={1} style={styles.shadow}>
      {name}
    </Text>
    <Text variant="hero" color={tint} style={styles.shadow}>
      {score}
    </Text>
  </View>
)

/**
 * The art ignores touches and lies behind the content, which is rendered after it. `flexShrink` on
 * the headline makes a long one wrap beside the date; React Native doesn't shrink items by
 * default.
 */
const styles = themedSheet(() => ({
  art: { flexDirection: 'row', pointerEvents: 'none' },
  half: { flex: 1, overflow: 'hidden', backgroundColor: Palette.scrim },
  mirrored: { transform: [{ scaleX: -1 }] },
  content: { minHeight: 116, justifyContent: 'center', gap: Spacing.two, padding: Spacing.three },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.two },
  headline: { flexShrink: 1 },
  side: { flex: 1 },
  atEnd: { alignItems: 'flex-end' },
  shadow: {
    textShadowColor: 'rgba(0,0,0,0.7)',
    textShadowOffset: { width: 0, height: 1 },
    textShadowRadius: 5,
  },
}))
