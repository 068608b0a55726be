import { type TrackerPanel, trackerFolds } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'

/** Whether a panel of the trackers is collapsed. The choice is kept for all battles. */
export function usePanelCollapsed(panel: TrackerPanel): [folded: boolean, toggle: () => void] {
  const [folds, setFolds] = usePref(trackerFolds)
  const folded = folds[panel] === true
  return [folded, () => setFolds((stored) => ({ ...stored, [panel]: !folded }))]
}
