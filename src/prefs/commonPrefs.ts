import { pref } from './pref'
import { collapsedSectionsReader, isNotOff, isOn, oneOf, onOrOff, validatedBy } from './readers'
import { ROSTER_SORTS } from './rosterSort'
import { readSectionOrder } from './sectionOrder'
import { DEFAULT_TRACKING, isTrackingMode } from './trackingMode'
import { usePref } from './usePref'

// The preferences that several features or games share. Every other one is declared beside its feature.

const UNIT_SORTS = ['category', 'alpha', 'points'] as const
export const unitSort = pref({ key: 'unitSort', first: 'category', read: oneOf(UNIT_SORTS), synced: true })
export const rosterSort = pref({
  key: 'rosterSort',
  first: 'newest',
  read: oneOf(ROSTER_SORTS),
  synced: true,
})
export const hideUnfinished = pref({ key: 'hideUnfinishedLists', first: false, read: onOrOff, synced: true })
export const legendsShown = pref({ key: 'showLegends', first: true, read: isNotOff, synced: true })

export const useUnitSort = () => usePref(unitSort)
export const useRosterSort = () => usePref(rosterSort)
export const useLegendsShown = () => usePref(legendsShown)

export const shareNewLists = pref({ key: 'shareNewLists', first: false, read: isOn, synced: true })
/** Whether lists are shared in the language of the game data, or in English. */
export const listLanguage = pref({
  key: 'listLanguage',
  first: 'local',
  read: oneOf(['local', 'en']),
  synced: true,
})

/** Whether unit pickers offer only what the player owns. */
export const ownedOnly = pref({ key: 'collection.ownedOnly', first: false, read: onOrOff, synced: true })
/** Whether lists show how much of them the player owns. */
export const showOwned = pref({ key: 'collection.showOwned', first: true, read: onOrOff, synced: true })
export const countBy = pref({
  key: 'collection.countBy',
  first: 'models',
  read: oneOf(['models', 'units']),
  synced: true,
})
export const collectionLocked = pref({ key: 'collection.locked', first: false, read: isOn, synced: true })
export const sectionOrder = pref({
  key: 'collection.order',
  first: [],
  read: readSectionOrder,
  synced: false,
  tidy: true,
})

export const battleTracking = pref({
  key: 'battleTracking',
  first: DEFAULT_TRACKING,
  read: validatedBy(isTrackingMode),
  synced: true,
})
export const manualDraws = pref({ key: 'battleManualDraws', first: false, read: onOrOff, synced: true })
export const oppManualDraws = pref({ key: 'battleOppManualDraws', first: false, read: onOrOff, synced: true })
export const battlePoints = pref({ key: 'battlePoints', first: false, read: onOrOff, synced: true })

const TRACKER_PANELS = [
  'phase',
  'reactive',
  'primary',
  'secondary',
  'destroyed',
  'log',
  // This entry turns the battlefield map round; all others fold a panel.
  'mapFlip',
  'boards',
  'hh3Reactions',
  'hh3Remember',
  'hh3Objectives',
  'hh3Challenges',
  'hh3Statuses',
  'hh3Armies',
  'hh3Log',
  // This panel starts collapsed, so `true` means that it is open. For other panels, `true` means collapsed.
  'ktPloys',
  'ktPloysByHand',
] as const
export type TrackerPanel = (typeof TRACKER_PANELS)[number]
export const trackerFolds = pref({
  key: 'trackerFolds',
  first: {},
  read: collapsedSectionsReader(TRACKER_PANELS),
  synced: true,
  tidy: true,
})
