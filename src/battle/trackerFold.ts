import { type TrackerPanel, trackerFolds } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'

/** Whether a part of the trackers is folded away: the same in each battle. */
export function useTrackerFold(panel: TrackerPanel): [folded: boolean, toggle: () => void] {
  const [folds, setFolds] = usePref(trackerFolds)
  const folded = folds[panel] === true
  return [folded, () => setFolds((stored) => ({ ...stored, [panel]: !folded }))]
}
