/*
 * Draws a button that opens the threat range page for the unit on the sheet. Only ids travel in
 * the route's parameters, not the unit itself. The props in `hold` reach the button too, but are
 * spread first, so the role, press and style set here win over them.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { SectionProps } from './sheet'

/** The way to the simulation of the unit's attacks. */
export function ThreatLink({ sheet, hold }: SectionProps) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { list, listUnit, factionId, unit } = sheet
  // A unit in a list is named by the list's id and its own `uid`; otherwise the faction and the
  // datasheet name it. If only one of `list` and `listUnit` is there, the second form is used.
  const params = list && listUnit ? { ar: list.id, auid: listUnit.uid } : { af: factionId, au: unit.id }
  return (
    <Pressable
      {...hold}
      accessibilityRole="button"
      onPress={() => router.push({ pathname: '/threat-range', params })}
      style={({ pressed }) => [
        styles.box,
        { borderColor: hexToRgba(accent, 0.45) },
        pressed && { backgroundColor: Palette.surfaceHigh },
      ]}
    >
      <View style={styles.texts}>
        <Text variant="label" tone="accent">
          {tr('THREAT RANGE')}
        </Text>
        <Text variant="caption" tone="secondary">
          {tr("Simulate this unit's damage")}
        </Text>
      </View>
      <Icon name="chevron-right" size={16} color={accent} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingVertical: Spacing.one + 2,
    paddingHorizontal: Spacing.two + 4,
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  texts: { flex: 1 },
}))
