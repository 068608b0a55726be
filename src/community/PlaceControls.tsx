/*
 * Provides the controls of a search around a place: a button that starts it from the player's
 * position, and a panel that shows and adjusts it. Both work on a `PlaceSearch` that the caller
 * passes in and keep no state themselves, so they have to be given the same one to act on the same
 * search.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Text } from '@/ui/Text'
import { RADIUS_CHOICES } from './places'
import type { PlaceSearch } from './usePlaceSearch'

/** Starts a search around the player's own position. */
export const LocateButton = ({ place, title }: { place: PlaceSearch; title: string }) => (
  <AccentButton
    fullWidth
    variant="outline"
    title={place.locating ? tr('Locating…') : title}
    disabled={place.locating}
    onPress={() => void place.locate()}
  />
)

/**
 * The caller words `clearLabel` because the button shows only "✕", which says nothing to a screen
 * reader.
 */
interface AroundPlaceProps {
  place: PlaceSearch
  /** Label of the button that ends the search around the place. */
  clearLabel: string
}

/** Shows the place that is searched around, and lets the player change the radius. */
export function SearchAreaControls({ place, clearLabel }: AroundPlaceProps) {
  useThemeRepaint()
  // The unit chip shows the current unit but announces what a press does: with "mi" it reads "MI",
  // is announced as "Show kilometres" and sets "km". Clearing sets the centre to undefined.
  const { center, radius, unit, setRadius, setUnit, setCenter } = place
  // A centre with the city "Leeds" gives "◉ NEAR YOU · LEEDS"; without a city, the heading ends
  // after "YOU". A radius chip is on only if its number equals `radius` exactly, so another value
  // leaves them all off.
  return (
    <View style={styles.around}>
      <Text variant="label" tone="success">
        {tr('◉ NEAR YOU{v}', { v: center?.city ? ` · ${center.city.toUpperCase()}` : '' })}
      </Text>
      <View style={styles.chips}>
        {RADIUS_CHOICES.map((each) => (
          <Chip
            key={each}
            small
            role="radio"
            label={String(each)}
            accessibilityLabel={`${each} ${unit}`}
            on={each === radius}
            onPress={() => setRadius(each)}
          />
        ))}
        <Chip
          small
          on={false}
          label={unit.toUpperCase()}
          accessibilityLabel={unit === 'mi' ? tr('Show kilometres') : tr('Show miles')}
          onPress={() => setUnit(unit === 'mi' ? 'km' : 'mi')}
        />
        <Chip
          small
          on={false}
          label="✕"
          accessibilityLabel={clearLabel}
          onPress={() => setCenter(undefined)}
        />
      </View>
    </View>
  )
}

/**
 * The chips wrap onto further lines where the screen is too narrow for one.
 */
const styles = themedSheet(() => ({
  around: { gap: Spacing.two },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
