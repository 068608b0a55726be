import type { Side } from '@/battle/sides'
import { usePageEffect } from '@/ui/pageOpening'
import { useFlowActions, useTrackerFlow } from '../flow/TrackerFlow'

/** Ends the battle once all final score sheets have been answered. Renders nothing. */
export function EndOfBattle({ onEnd }: { onEnd: (conceded?: Side) => void }) {
  const { change } = useFlowActions()
  const { isOver, conceded } = useTrackerFlow(({ endRun }) => ({
    isOver: endRun?.isOver === true,
    conceded: endRun?.conceded,
  }))
  usePageEffect(() => {
    if (!isOver) return
    // Reset first: if the battle can't be recorded, it goes on and can be ended again.
    change(() => ({ endRun: null }))
    onEnd(conceded)
  }, [isOver, conceded, change, onEnd])
  return null
}
