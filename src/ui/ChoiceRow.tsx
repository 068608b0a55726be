import type { ReactNode } from 'react'
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native'
import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import type { BandedImageSource } from './coverFit'
import { RowArt } from './RowArt'
import { Tick } from './Tick'
import type { PressHandlers } from './wayTo'

interface ChoiceRowProps extends Partial<PressHandlers> {
  selected?: boolean
  /** Can't be pressed, and looks like it. */
  dim?: boolean
  /** Can't be pressed, but looks the same. */
  disabled?: boolean
  accent?: string
  style?: StyleProp<ViewStyle>
  children?: ReactNode
  /** Set if only one row of the group can be chosen. */
  radio?: boolean
  /** Shown behind the right part of the row. */
  picture?: BandedImageSource
  accessibilityLabel?: string
  testID?: string
}

/** One choice in the list of a dialog. */
export function ChoiceRow(props: ChoiceRowProps) {
  const {
    onPress,
    selected = false,
    dim = false,
    disabled = false,
    radio,
    style,
    children,
    picture,
    ...rest
  } = props
  const { faction } = useFactionTheme()
  const { accent = faction.accent, ...labels } = rest
  const off = dim || disabled
  // Rows without `selected` add something with each press, so a double tap counts twice.
  const isChoice = props.selected !== undefined
  return (
    <Pressable
      {...labels}
      accessibilityRole={radio ? 'radio' : 'button'}
      accessibilityState={radio ? { checked: selected, disabled: off } : { selected, disabled: off }}
      disabled={off}
      onPress={isChoice ? onPress && singleTap(onPress) : onPress}
      style={({ pressed }) => [
        styles.row,
        selected && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.1) },
        dim ? styles.dim : pressed && styles.pressed,
        picture && styles.pictured,
        style,
      ]}
    >
      <RowArt picture={picture} active={selected} tint={props.accent} />
      {children}
    </Pressable>
  )
}

/** The tick at the end of a `ChoiceRow`. */
export function ChoiceCheck({ on, accent }: { on: boolean; accent?: string }) {
  const { faction } = useFactionTheme()
  const colour = accent ?? faction.accent
  return <Tick round on={on} colour={colour} offColour={hexToRgba(colour, 0.4)} />
}

/** Style for the content of a list of choices. */
export const { choiceListStyle } = StyleSheet.create({ choiceListStyle: { gap: 6 } })

const styles = themedSheet(() => ({
  pictured: { overflow: 'hidden' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingVertical: 10,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.sm,
    backgroundColor: Palette.well,
  },
  dim: { opacity: 0.35 },
  pressed: { opacity: 0.75 },
}))
