/*
 * Draws a pressable box with the date of the latest update and one line of text for each change to
 * the unit. It builds the box itself from `Pressable` and pushes the update page through the
 * router. The `hold` handlers are spread first, so the box's own press handler and labels take
 * precedence over them.
 */
import { useRouter } from 'expo-router'
import { printedDateLocal, tr } from '@/i18n/tr'
import { holdArea } from '@/platform/dragHold'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { LATEST_UPDATE } from '@/w40k/data/latestUpdate'
import { unitUpdateLines } from '../update/updateView'
import type { SectionProps } from './sheet'

/** What the latest update changed for the unit, with the way to all of it. */
export function UpdateBox({ sheet: { factionId, unit }, hold }: SectionProps) {
  // The colours come from module-level styles and not from props, so a new theme needs this hook
  // to redraw the box.
  useThemeRepaint()
  const router = useRouter()
  return (
    <Pressable
      {...hold}
      accessibilityRole="button"
      accessibilityLabel={tr('Open the latest update')}
      onPress={() => router.push('/latest-update')}
      style={({ pressed }) => [holdArea, styles.box, pressed && styles.pressed]}
    >
      <Text variant="label" tone="accent">
        {tr('LATEST UPDATE · {date}', { date: printedDateLocal(LATEST_UPDATE.date).toUpperCase() })}
      </Text>
      {unitUpdateLines(factionId, unit.id).map((line) => (
        <Text key={line} variant="caption" tone="secondary">
          {line}
        </Text>
      ))}
    </Pressable>
  )
}

/**
 * `pressed` comes last in the style array, so its background replaces that of `box` while a finger
 * is down.
 */
const styles = themedSheet(() => ({
  box: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  pressed: { backgroundColor: Palette.surfaceElevated },
}))
