import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'

/** A row of a long list that stands on the page itself. */
export const cardRow = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.twoAndHalf,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
}))
