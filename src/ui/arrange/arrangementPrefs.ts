import { pref } from '@/prefs/pref'
import { isOn, onOrOff, readObject } from '@/prefs/readers'
import { usePref } from '@/prefs/usePref'
import type { Arrangement } from './arrangement'
import type { SheetLayout } from './sheetLayout'

/** The player's arrangements by screen. Check them before use: another version of the app may have stored them. */
type ByScreen<T> = Readonly<Record<string, T | undefined>>

const readLayouts = (text: string | null) => readObject(text) as ByScreen<SheetLayout>
const readOrders = (text: string | null) => readObject(text) as ByScreen<Arrangement>

function readTiles(text: string | null): Arrangement | null {
  const stored = readObject(text)
  return Array.isArray(stored.order) ? (stored as unknown as Arrangement) : null
}

export const layoutLocked = pref({ key: 'layoutLocked', first: false, read: isOn, synced: true })
export const sheetLayout = pref({
  key: 'sheetLayout',
  first: {},
  read: readLayouts,
  synced: true,
  tidy: true,
})
export const trackerOrder = pref({
  key: 'trackerOrder',
  first: {},
  read: readOrders,
  synced: true,
  tidy: true,
})
export const hqTiles = pref({ key: 'hqTiles', first: null, read: readTiles, synced: true })

export const useLayoutLock = () => usePref(layoutLocked)
export const useSheetLayout = () => usePref(sheetLayout)

/** Whether a tracker's sections have a separate order for the opponent's turn. */
const turnLayouts = pref({ key: 'turnLayouts', first: false, read: onOrOff, synced: true })

export const theirTurnOrderKey = (tracker: string): string => `${tracker}:theirs`

/**
 * Whether the sections have an order of their own for the opponent's turn. Switching this on copies the order of the
 * player's turn.
 */
export function useTurnLayouts(tracker: string): [on: boolean, change: (on: boolean) => void] {
  const [on, setOn] = usePref(turnLayouts)
  const [, setOrders] = usePref(trackerOrder)
  const change = (next: boolean) => {
    if (next === on) return
    if (next) setOrders((stored) => ({ ...stored, [theirTurnOrderKey(tracker)]: stored[tracker] }))
    setOn(next)
  }
  return [on, change]
}
