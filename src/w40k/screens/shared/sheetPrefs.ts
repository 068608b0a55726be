import { pref } from '@/prefs/pref'
import { collapsedSectionsReader, isOn } from '@/prefs/readers'
import { usePref } from '@/prefs/usePref'
import type { StratagemOrder } from '@/w40k/data/stratagemList'

// How the player wants stratagems listed.

interface StratagemView {
  order: StratagemOrder
  /** Whether the detachment's and the core stratagems are in one list. */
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
/** Whether well-known core abilities are shown by name only. A tap opens their text. */
export const coreNames = pref({ key: 'coreAbilityNames', first: false, read: isOn, synced: true })
export const datasheetFolds = pref({
  key: 'datasheetFolds',
  first: {},
  read: collapsedSectionsReader(['ranged', 'melee']),
  synced: true,
  tidy: true,
})

export const useDatasheetFolds = () => usePref(datasheetFolds)
