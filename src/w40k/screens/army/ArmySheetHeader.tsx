import { type GestureResponderHandlers, StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { dragAreaStyle } from '@/platform/touchArea'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from '@/ui/CoverImage'
import { Corner } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { unitCount } from '@/w40k/lists/listItems'
import type { Roster } from '@/w40k/lists/records'
import { armyPoints } from './armyFigures'

interface ArmySheetHeaderProps {
  army?: Roster
  live: boolean
  playerName: string
  image?: CoverSource
  /** Handlers for dragging the sheet down. */
  panHandlers: GestureResponderHandlers
}

const CORNERS = ['tl', 'tr', 'bl', 'br'] as const

/** The army's player, name and points over its faction's art. */
export function ArmySheetHeader({ army, live, playerName, image, panHandlers }: ArmySheetHeaderProps) {
  const { faction, mode } = useFactionTheme()
  const { accent, accentBright } = faction
  const shadow = image ? styles.shadow : undefined
  // Don't use the side's colour on art in light mode: it is meant for a light background, but the art is dark.
  const lit = image && mode === 'light' ? Palette.onArt : accentBright
  const ink = image ? Palette.onArt : Palette.text
  const dim = image ? Palette.onArtDim : Palette.textSecondary
  return (
    <View {...panHandlers} style={dragAreaStyle}>
      <ThemedGradient
        colors={[hexToRgba(accentBright, 0), accentBright, hexToRgba(accentBright, 0)]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 0 }}
        style={styles.strip}
      />
      <View accessible accessibilityLabel={tr('Drag down to close')} style={styles.grip}>
        <View style={styles.gripBar} />
      </View>
      <View style={styles.banner}>
        {image && <CoverImage source={image} style={StyleSheet.absoluteFill} />}
        <ThemedGradient
          colors={
            image
              ? [hexToRgba(Palette.scrim, 0.72), hexToRgba(Palette.scrim, 0.3)]
              : [hexToRgba(accentBright, 0.28), hexToRgba(accent, 0.08)]
          }
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          style={StyleSheet.absoluteFill}
        />
        {CORNERS.map((pos) => (
          <Corner key={pos} pos={pos} color={accentBright} />
        ))}
        <View style={styles.texts}>
          <Text variant="label" color={lit} numberOfLines={1} style={shadow}>
            {playerName}
          </Text>
          <Text
            variant="heading"
            accessibilityRole="header"
            color={ink}
            numberOfLines={1}
            adjustsFontSizeToFit
            minimumFontScale={0.7}
            style={shadow}
          >
            {army ? tg(army.name) : tr('No list imported')}
          </Text>
          <Text variant="caption" color={dim} numberOfLines={1} style={shadow}>
            {army ? tg(army.factionName) : ''}
          </Text>
        </View>
        {army && (
          <View style={styles.worth}>
            {!isPatrol(army) && (
              <Text variant="statLg" color={lit} style={shadow}>
                {armyPoints(army, live)}
              </Text>
            )}
            <Text variant="label" color={dim} style={shadow}>
              {unitsLabel(army)}
            </Text>
          </View>
        )}
      </View>
    </View>
  )
}

function unitsLabel(army: Roster): string {
  const units = unitCount(army)
  return isPatrol(army)
    ? trn(units, '{n} unit', '{n} units')
    : trn(units, 'PTS · {n} UNIT', 'PTS · {n} UNITS')
}

const styles = themedSheet(() => ({
  strip: { height: 2 },
  grip: { alignItems: 'center', paddingVertical: Spacing.two },
  gripBar: { width: 40, height: 4, borderRadius: Radius.pill, backgroundColor: Palette.lineStrong },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.three,
    minHeight: 84,
    marginHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
    paddingHorizontal: Spacing.three,
    overflow: 'hidden',
    borderRadius: Radius.md,
  },
  texts: { flex: 1, minWidth: 0 },
  worth: { alignItems: 'flex-end' },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
}))
