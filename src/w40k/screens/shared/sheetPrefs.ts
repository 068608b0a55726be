import { pref } from '@/prefs/pref'
import { foldsAmong, isOn } from '@/prefs/readers'
import { usePref } from '@/prefs/usePref'
import type { StratagemOrder } from '@/w40k/data/stratagemList'

/** How the player reads datasheets and stratagems. */

interface StratagemView {
  order: StratagemOrder
  /** The detachment's and the core stratagems in one list. */
  together: boolean
}

const BY_TURN: StratagemView = { order: 'turn', together: false }

export function readStratagemView(text: string | null): StratagemView {
  if (!text) return BY_TURN
  try {
    const stored = JSON.parse(text)
    return { order: stored.order === 'phase' ? 'phase' : 'turn', together: stored.together === true }
  } catch {
    return BY_TURN
  }
}

export const stratagemView = pref({
  key: 'stratagemView',
  first: BY_TURN,
  read: readStratagemView,
  synced: true,
})
/** Well-known core abilities show as names that open their text. */
export const coreNames = pref({ key: 'coreAbilityNames', first: false, read: isOn, synced: true })
export const datasheetFolds = pref({
  key: 'datasheetFolds',
  first: {},
  read: foldsAmong(['ranged', 'melee']),
  synced: true,
  tidy: true,
})

export const useDatasheetFolds = () => usePref(datasheetFolds)
