import type { ReactNode } from 'react'
import { View, type ViewStyle } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { FontFamily, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useOwnPicture } from '@/ui/factionArt'
import { useGameText } from '@/ui/gameText'
import { Icon } from '@/ui/Icon'
import type { HoldHandlers } from '@/ui/Panel'
import { overArtStyles, RowArt } from '@/ui/RowArt'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

interface UnitRowProps extends Partial<PressHandlers> {
  name: string
  /** The player's own name for the unit, shown in place of `name`. */
  nickname?: string
  /** Missing if the army isn't played by points. */
  points?: string | number
  /** Key of the player's own picture of the unit, from `basics/photoKeys`. */
  photoKey?: string
  /** Read by screen readers in place of the row's texts. */
  label?: string
  /** The unit's datasheet is shown beside the list. */
  active?: boolean
  hold?: HoldHandlers
  /** Shown after the name. */
  tags?: ReactNode
  chevron?: boolean
  rail?: { width: number; backgroundColor: string }
  /** Styles the frame in place of its usual look. */
  frame?: (pressed: boolean) => ViewStyle
  pointsColor?: string
  children?: ReactNode
}

/** A unit in a list: its name and details, with its points at the right. */
export function UnitRow(props: UnitRowProps) {
  const { name, points, label, active = false, onPress, hold, tags, chevron = false, children } = props
  const { accent } = useFactionTheme().faction
  const tg = useGameText()
  const picture = useOwnPicture(props.photoKey)
  const frame = (pressed: boolean): ViewStyle => {
    if (active) return { borderColor: hexToRgba(accent, 0.85), backgroundColor: hexToRgba(accent, 0.1) }
    return pressed ? { borderColor: hexToRgba(accent, 0.6), backgroundColor: Palette.surfaceElevated } : {}
  }
  return (
    <Pressable
      {...hold}
      accessibilityRole={onPress ? 'button' : 'text'}
      accessibilityLabel={label}
      accessibilityState={active ? { selected: true } : undefined}
      disabled={!onPress}
      onPress={onPress}
      onPressIn={props.onPressIn}
      style={({ pressed }) => [styles.row, (props.frame ?? frame)(pressed)]}
    >
      {({ pressed }) => (
        <>
          <RowArt picture={picture} active={active} pressed={pressed} />
          <View style={[styles.rail, props.rail ?? { width: 4, backgroundColor: accent }]} />
          <View style={styles.body}>
            <View style={styles.names}>
              <Text variant="subheading" numberOfLines={2} style={styles.name}>
                {props.nickname || tg(name)}
              </Text>
              {tags}
            </View>
            {children}
          </View>
          {points !== undefined && (
            <View style={[styles.points, picture && [styles.atTop, overArtStyles.ground]]}>
              <Text variant="stat" tone="accent" color={props.pointsColor}>
                {points}
              </Text>
              <Text variant="label" tone="muted">
                {tr('PTS')}
              </Text>
            </View>
          )}
          {chevron && onPress && <Icon name="chevron-right" size={16} color={Palette.textMuted} />}
        </>
      )}
    </Pressable>
  )
}

/** Lets a line of values wrap only between them, not within a short one such as "SV 3+". */
const unbroken = (line: string) =>
  line
    .split(' · ')
    .map((part) => (part.length < 9 ? part.replace(/ /g, '\u00a0') : part))
    .join('\u00a0· ')

/** Lines under a unit's name, such as its characteristics or sizes. */
export function UnitFactLines({ text, lines = 3 }: { text: string; lines?: number }) {
  useThemeRepaint()
  return text.split('\n').map((line) => (
    <Text key={line} variant="caption" tone="secondary" numberOfLines={lines} style={styles.figures}>
      {unbroken(line)}
    </Text>
  ))
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.twoAndHalf,
    paddingVertical: Spacing.two + 2,
    paddingRight: Spacing.twoAndHalf,
    paddingLeft: Spacing.two + 6,
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  rail: { position: 'absolute', top: 0, bottom: 0, left: 0 },
  body: { flex: 1, minWidth: 0, gap: 2 },
  names: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.two, rowGap: 2 },
  name: { flexShrink: 1 },
  points: { alignItems: 'flex-end' },
  atTop: { alignSelf: 'flex-start' },
  figures: { fontFamily: FontFamily.mono },
}))
