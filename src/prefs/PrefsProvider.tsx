import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { storage } from '@/platform/storage'
import { createPrefs, type HeldPref, type PrefValues } from '@/prefs/prefsStore'
import { onRemotePrefs } from '@/prefs/prefsSync'
import { readShareNewLists, SHARE_NEW_LISTS_KEY, setShareNewLists } from '@/prefs/shareNewLists'
import type { Arrangement, SheetLayout } from '@/prefs/sheetPrefs'
import { installThreatMemoryWriter, readThreatMemory, THREAT_MEMORY_KEY } from '@/prefs/threatMemory'

export type { HeldPref, PrefValues } from '@/prefs/prefsStore'

const OWN_HELD: readonly HeldPref[] = [
  { key: SHARE_NEW_LISTS_KEY, read: (text) => setShareNewLists(readShareNewLists(text)) },
  { key: THREAT_MEMORY_KEY, read: readThreatMemory, installWriter: installThreatMemoryWriter },
]

type Prefs = ReturnType<typeof createPrefs>
type MapField = 'trackerOrder' | 'sheetLayout'
type FoldField = 'datasheetFolds' | 'trackerFolds'

function settersOf({ change }: Prefs) {
  const set =
    <F extends keyof PrefValues>(field: F) =>
    (value: PrefValues[F]) =>
      change(() => ({ [field]: value }) as Partial<PrefValues>)

  const setFold = (field: FoldField) => (key: string, folded: boolean) =>
    change(({ [field]: folds }) => (!!folds[key] === folded ? {} : { [field]: { ...folds, [key]: folded } }))

  const setEntry =
    <F extends MapField>(field: F) =>
    (key: string, value: PrefValues[F][string]) =>
      change(({ [field]: map }) =>
        JSON.stringify(map[key]) === JSON.stringify(value) ? {} : { [field]: { ...map, [key]: value } },
      )

  return {
    setUnitSort: set('unitSort'),
    setRosterSort: set('rosterSort'),
    setHideUnfinished: set('hideUnfinished'),
    setOwnedOnly: set('ownedOnly'),
    setShowOwned: set('showOwned'),
    setCountBy: set('countBy'),
    setCollectionLocked: set('collectionLocked'),
    setSectionOrder: set('sectionOrder'),
    setBattleTracking: set('battleTracking'),
    setListLanguage: set('listLanguage'),
    setBattleManualDraws: set('battleManualDraws'),
    setBattleOppManualDraws: set('battleOppManualDraws'),
    setBattlePointsPref: set('battlePointsPref'),
    setHqTiles: set('hqTiles') as (tiles: Arrangement | undefined) => void,
    setLayoutLocked: set('layoutLocked'),
    setLegendsShown: set('legendsShown'),
    setStratagemView: set('stratagemView'),
    setCoreNames: set('coreNames'),
    setDatasheetFold: setFold('datasheetFolds'),
    setTrackerFold: setFold('trackerFolds'),
    setTrackerOrder: setEntry('trackerOrder') as (key: string, order: Arrangement | undefined) => void,
    setSheetLayout: setEntry('sheetLayout') as (key: string, layout: SheetLayout | undefined) => void,
  }
}

type Setters = ReturnType<typeof settersOf>
type AllPrefs = PrefValues & Setters

const PrefsContext = createContext<{ prefs: Prefs; setters: Setters } | null>(null)

/** Owns the user's preferences; `held` are those that modules above this one hold. */
export function PrefsProvider({ held, children }: { held?: readonly HeldPref[]; children: ReactNode }) {
  const [context] = useState(() => {
    const prefs = createPrefs(storage, [...OWN_HELD, ...(held ?? [])])
    return { prefs, setters: settersOf(prefs) }
  })
  useEffect(() => {
    void context.prefs.hydrate()
    return onRemotePrefs((keys) => void context.prefs.hydrate(keys))
  }, [context])
  return <PrefsContext value={context}>{children}</PrefsContext>
}

/** These preferences alone: the caller is redrawn only when one of them changes. */
function usePrefs<F extends keyof AllPrefs>(accessor: string, ...fields: F[]): Pick<AllPrefs, F> {
  const context = use(PrefsContext)
  if (!context) throw new Error(`${accessor} must be used within a PrefsProvider`)
  const { prefs, setters } = context
  return useStore(
    prefs.store,
    useShallow((values: PrefValues) => {
      const all = { ...values, ...setters }
      return Object.fromEntries(fields.map((field) => [field, all[field]])) as Pick<AllPrefs, F>
    }),
  )
}

export const useUnitSort = () => usePrefs('useUnitSort', 'unitSort', 'setUnitSort')
export const useRosterSort = () =>
  usePrefs('useUnitSort', 'rosterSort', 'setRosterSort', 'hideUnfinished', 'setHideUnfinished')
export const useSheetViews = () =>
  usePrefs('useSheetViews', 'stratagemView', 'setStratagemView', 'coreNames', 'setCoreNames')
export const useCollectionPrefs = () =>
  usePrefs(
    'useCollectionPrefs',
    'ownedOnly',
    'setOwnedOnly',
    'showOwned',
    'setShowOwned',
    'countBy',
    'setCountBy',
    'sectionOrder',
    'setSectionOrder',
    'collectionLocked',
    'setCollectionLocked',
  )
export const useListLanguagePref = () => usePrefs('useListLanguagePref', 'listLanguage', 'setListLanguage')
export const useDatasheetFolds = () => usePrefs('useDatasheetFolds', 'datasheetFolds', 'setDatasheetFold')
export const useTrackerFolds = () => usePrefs('useTrackerFolds', 'trackerFolds', 'setTrackerFold')
export const useBattleTrackingPref = () =>
  usePrefs('useBattleTrackingPref', 'battleTracking', 'setBattleTracking')
export const useManualDrawsPref = () =>
  usePrefs(
    'useManualDrawsPref',
    'battleManualDraws',
    'setBattleManualDraws',
    'battleOppManualDraws',
    'setBattleOppManualDraws',
  )
export const useBattlePointsPref = () =>
  usePrefs('useBattlePointsPref', 'battlePointsPref', 'setBattlePointsPref')
export const useTrackerOrder = () => usePrefs('useTrackerOrder', 'trackerOrder', 'setTrackerOrder')
export const useHqTiles = () => usePrefs('useHqTiles', 'hqTiles', 'setHqTiles')
export const useSheetLayout = () => usePrefs('useSheetLayout', 'sheetLayout', 'setSheetLayout')
export const useLayoutLock = () => usePrefs('useLayoutLock', 'layoutLocked', 'setLayoutLocked')
export const useLegendsShown = () => usePrefs('useLegendsShown', 'legendsShown', 'setLegendsShown')
