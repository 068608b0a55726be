import { trackerFolds } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'

/** Whether a part of the trackers is folded away: the same in each battle. */
export function useTrackerFold(part: string): [folded: boolean, toggle: () => void] {
  const [folds, setFolds] = usePref(trackerFolds)
  const folded = folds[part] === true
  return [folded, () => setFolds((stored) => ({ ...stored, [part]: !folded }))]
}
