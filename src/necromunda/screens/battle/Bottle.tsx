/*
 * Draws two notices about losses in the crew: a boxed call for a Bottle check, and a line saying
 * that the gang may bottle out. Both take their figures from the battle on each render and keep no
 * state. The box leaves it to its parent to show it at the right time, while the line hides itself
 * until bottling out is allowed.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import {
  canBottleOut,
  type FightersById,
  fallenThisRound,
  fighterForBottleCheck,
  startingCrew,
} from '../../battle/crew'
import { fighterName } from '../../lists/gang'
import type { NecroBattle } from '../../lists/records'

interface BottleCalloutProps {
  battle: NecroBattle
  fighters: FightersById
}

/** Tells the gang to take a Bottle check, since some of its fighters fell this round. */
export function BottleCallout({ battle, fighters }: BottleCalloutProps) {
  // `styles` depends on the theme, so the box must repaint when the theme changes.
  useThemeRepaint()
  const n = fallenThisRound(battle)
  // Without a tester, the text leaves out the Leadership value and the name.
  const tester = fighterForBottleCheck(battle, fighters)
  return (
    <View style={styles.box}>
      <Text variant="label" tone="warning">
        {tr('BOTTLE CHECK')}
      </Text>
      <Text variant="bodySm">
        {tester
          ? tr(
              '{n} of the crew went Out of Action this round. Test on Leadership {ld} ({name}). Failed: remove one model of your choice, two on a double six.',
              { n, ld: tester.profile.Ld, name: fighterName(tester) },
            )
          : tr('{n} of the crew went Out of Action this round, and none is left to test.', { n })}
      </Text>
      <Text variant="caption" tone="muted">
        {tr('A model that flees is marked Fled on its card: it leaves the table with no injury roll.')}
      </Text>
    </View>
  )
}

/** Shown once the gang may choose to bottle out. */
export function BottleOutNote({ battle }: { battle: NecroBattle }) {
  if (!canBottleOut(battle)) return null
  // With 3 fallen from a starting crew of 9, the note reads "3 of 9".
  const { size, fallen } = startingCrew(battle)
  return (
    <Text variant="caption" tone="muted">
      {tr(
        'A third of the crew is Out of Action ({n} of {total}): the gang may bottle out, which loses the battle.',
        { n: fallen, total: size },
      )}
    </Text>
  )
}

const styles = themedSheet(() => ({
  box: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.warning,
    backgroundColor: hexToRgba(Palette.warning, 0.08),
  },
}))
