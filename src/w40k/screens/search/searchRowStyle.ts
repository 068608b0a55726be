/*
 * Chooses the borders and corners of a result row from its place in the group. The `group` row
 * opens the panel with rounded top corners, later rows add just a dividing line, and the row
 * marked `last` closes it, whether that is a hit or the `more` row.
 */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import type { SearchRow } from './searchRows'

/** Makes the rows of a group look like one panel, although each is rendered separately. */
export const searchRowStyle = ({ type, last }: SearchRow): StyleProp<ViewStyle> => [
  styles.part,
  type === 'group' ? styles.first : styles.next,
  last && styles.last,
]

/**
 * Side borders and background are in `part`, which every row gets, so the panel has no gaps.
 */
const styles = themedSheet(() => ({
  part: {
    borderColor: Palette.lineStrong,
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderRightWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surface,
  },
  first: {
    padding: Spacing.twoAndHalf,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopLeftRadius: Radius.md,
    borderTopRightRadius: Radius.md,
  },
  next: { borderTopWidth: StyleSheet.hairlineWidth },
  last: {
    marginBottom: Spacing.three,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomLeftRadius: Radius.md,
    borderBottomRightRadius: Radius.md,
  },
}))
