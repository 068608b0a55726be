/*
 * Passes the route's parameters straight to `UnitDatasheet`, which then fills a whole screen.
 */
import { useLocalSearchParams } from 'expo-router'
import { UnitDatasheet } from './UnitDatasheet'
import type { SheetParams } from './useShownDatasheet'

/** The page of one datasheet. */
export function UnitScreen() {
  return <UnitDatasheet {...useLocalSearchParams<SheetParams>()} />
}
