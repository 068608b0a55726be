import { StyleSheet, View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useUnitSort } from '@/prefs/commonPrefs'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { type ShownSort, shownSort } from './shownSort'
import { Text } from './Text'

export { shownSort } from './shownSort'

interface ChoiceToggleProps<T extends string> {
  /** Labels are English catalog keys. */
  options: readonly { value: T; label: string }[]
  value: T | undefined
  onChange: (value: T) => void
  accent?: string
}

/** One choice among a few. */
export function ChoiceToggle<T extends string>({ options, value, onChange, accent }: ChoiceToggleProps<T>) {
  const { faction } = useFactionTheme()
  const colour = accent ?? faction.accent
  return (
    <View style={styles.row}>
      {options.map((option) => {
        const chosen = option.value === value
        return (
          <Pressable
            key={option.value}
            accessibilityRole="button"
            accessibilityState={{ selected: chosen }}
            hitSlop={HIT_SLOP}
            onPress={() => onChange(option.value)}
            style={[
              styles.choice,
              chosen && { borderColor: colour, backgroundColor: hexToRgba(colour, 0.16) },
            ]}
          >
            <Text variant="label" tone="secondary" color={chosen ? colour : undefined} numberOfLines={1}>
              {tr(option.label)}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const HIT_SLOP = { top: 9, bottom: 9 }

const SORTS: readonly { value: ShownSort; label: string }[] = [
  { value: 'category', label: trk('Category') },
  { value: 'alpha', label: trk('A-Z') },
  { value: 'points', label: trk('Points') },
]

/** Chooses the sort order of units, which is the same for the whole app. */
export function SortToggle({ withPoints = false }: { withPoints?: boolean }) {
  const [unitSort, setUnitSort] = useUnitSort()
  return (
    <ChoiceToggle
      options={withPoints ? SORTS : SORTS.slice(0, 2)}
      value={shownSort(unitSort, withPoints)}
      onChange={setUnitSort}
    />
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two, maxWidth: '100%' },
  choice: {
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one + 2,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
}))
