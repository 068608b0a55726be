/*
 * Offers the saved targets as a row of radio pills, and a button that saves or removes the current
 * one. The favourites live in the shared threatMemory store, to which the component subscribes, so
 * a toggle comes back as a fresh list. Setups are compared by their targetKey, which decides both
 * the highlighted pill and whether the button adds or removes.
 */
import { useSyncExternalStore } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import {
  MAX_FAVOURITE_TARGETS,
  type SideSetup,
  targetKey,
  threatMemory,
  toggleFavouriteTarget,
  wholeSide,
} from '@/prefs/threatMemory'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { SideSetupPatch } from './patches'

interface FavouriteTargetsProps {
  setup: SideSetup
  /** The chosen unit, which can become a favourite. */
  unit?: string
  /** Number of the unit's models, if it comes in several sizes. */
  size?: number
  onPick: (side: SideSetupPatch) => void
}

/**
 * React compares successive snapshots by reference, so this has to return the same array until the
 * favourites change; a fresh copy per call would cause endless renders.
 */
const favourites = () => threatMemory.get().favourites

/** The targets that the player has saved to test attackers against. */
export function FavouriteTargets({ setup, unit, size, onPick }: FavouriteTargetsProps) {
  useThemeRepaint()
  const stored = useSyncExternalStore(threatMemory.on, favourites, favourites)
  const key = targetKey(setup)
  // Compares the setup alone. The saved label and size play no part in whether two targets are the
  // same.
  const isFavourite = stored.some(({ ui }) => targetKey(ui) === key)
  // The limit blocks adding but never removing: with the list at its maximum, the button is
  // disabled for a new target and stays enabled for one already saved.
  const full = !isFavourite && stored.length >= MAX_FAVOURITE_TARGETS
  // With no favourites to list and no unit to save, there is nothing to show. The return must stay
  // below the hooks, which have to run on every render.
  if (!stored.length && !unit) return null
  return (
    <View style={styles.column}>
      {stored.length > 0 && (
        <Labelled tone="muted" label={tr('Favourite Targets')}>
          <View accessibilityRole="radiogroup" style={styles.row}>
            {stored.map((favourite) => (
              <Pill
                key={targetKey(favourite.ui)}
                role="radio"
                label={tg(favourite.label) + (favourite.size ? ` (${favourite.size})` : '')}
                on={targetKey(favourite.ui) === key}
                onPress={() => onPick(wholeSide(favourite.ui))}
              />
            ))}
          </View>
        </Labelled>
      )}
      {unit !== undefined && (
        <View style={styles.row}>
          <Pill
            label={isFavourite ? tr('★ A Favourite Target. Remove') : tr('☆ Make This a Favourite Target')}
            on={isFavourite}
            disabled={full}
            onPress={() => toggleFavouriteTarget(setup, unit, size)}
          />
        </View>
      )}
      {unit !== undefined && full && (
        <Text variant="caption" tone="secondary">
          {tr('Up to {n} favourite targets.', { n: MAX_FAVOURITE_TARGETS })}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
}))
