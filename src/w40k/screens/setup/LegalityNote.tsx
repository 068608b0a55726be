/*
 * Shows a warning box for a side whose army breaks the rules of the chosen battle size. A selector
 * reduces the setup to the text, the size name and the id of the player's own list. These three
 * decide whether nothing, a plain box or a box that opens the list is rendered.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { legalityLine, sideLegality } from '@/w40k/battle/setup/legality'
import { useSetup } from './SetupProvider'

/** Says what is wrong with a side's army. If it is the player's own, a tap opens the list to fix it. */
export function LegalityNote({ side }: { side: Side }) {
  useThemeRepaint()
  const wayTo = useWayToPage()
  const { line, size, list } = useSetup((setup) => {
    const legality = sideLegality(setup, side)
    // The id is filled in for the player's own side only, because `setup.list` is the player's
    // list. The opponent's side gets undefined even while the player has a list.
    return {
      line: legalityLine(legality),
      size: legality.sizeName,
      list: side === 'me' ? setup.list?.id : undefined,
    }
  })
  if (!line) return null
  const note = (
    <>
      <Text variant="label" tone="danger">
        {tr('NOT LEGAL FOR {toUpperCase}', { toUpperCase: size.toUpperCase() })}
      </Text>
      <Text variant="bodySm" tone="danger">
        {line}
      </Text>
    </>
  )
  // Reached for the opponent, and for the player's own side if no list is set: there is nothing to
  // open, so the box can't be pressed.
  if (list === undefined) return <View style={styles.note}>{note}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Open the army list to fix it')}
      {...wayTo('roster/[id]', { id: list })}
      style={styles.note}
    >
      {note}
      <Text variant="caption" tone="muted">
        {tr('Tap to open the list and fix it.')}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  note: {
    gap: Spacing.one,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: hexToRgba(Palette.danger, 0.6),
    backgroundColor: hexToRgba(Palette.danger, 0.1),
  },
}))
