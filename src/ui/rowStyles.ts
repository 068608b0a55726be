import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'

/** What panels have in common: rows under each other, each with its name and a control. */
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
  half: { flex: 1, paddingHorizontal: Spacing.two },
}))
