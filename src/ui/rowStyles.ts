import { wordWidthStyle } from '@/platform/wordWidthStyle'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'

/** Shared styles of panels that consist of rows, each with a name and a control. */
export const rowStyles = themedSheet(() => ({
  column: { gap: Spacing.two },
  roomy: { gap: Spacing.three },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  /** A row with a frame of its own. */
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.twoAndHalf,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  name: { flex: 1, minWidth: 0 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  /** Buttons beside each other, or below each other if their words are too long for that. */
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  half: { flex: 1, paddingHorizontal: Spacing.two, ...wordWidthStyle },
  /** One of two sides next to each other; a long name is cut off. */
  side: { flex: 1, minWidth: 0, paddingHorizontal: Spacing.two },
}))
