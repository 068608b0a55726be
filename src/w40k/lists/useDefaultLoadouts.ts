import { useSyncExternalStore } from 'react'
import { defaultLoadoutsVersion, subscribeDefaultLoadouts } from './loadout/savedLoadouts'

/** Redraws the caller when a default loadout is saved or cleared. */
export const useDefaultLoadouts = (): number =>
  useSyncExternalStore(subscribeDefaultLoadouts, defaultLoadoutsVersion, defaultLoadoutsVersion)
