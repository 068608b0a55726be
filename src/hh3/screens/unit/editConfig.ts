import { useCallback } from 'react'
import type { HH3Unit } from '../../data/records'
import { detachmentOf, fillOfSlot, setFillConfig } from '../../lists/force'
import { withPicksInOpenGroups } from '../../lists/picks'
import type { HH3FillConfig } from '../../lists/records'
import { forces } from '../../lists/useHH3Rosters'
import type { SlotRef } from '../editor/questions'

/** Applies `change` to the stored configuration, since the one on screen may be outdated. */
export type EditConfig = (change: (config: HH3FillConfig | undefined) => HH3FillConfig) => void

export const useEditConfig = (rosterId: string, { detKey, slotKey }: SlotRef, unit: HH3Unit): EditConfig =>
  useCallback(
    (change) => {
      forces.edit(rosterId, (now) => {
        const fill = fillOfSlot(detachmentOf(now, detKey), slotKey)
        if (!fill) return now
        const config = withPicksInOpenGroups(unit, change(fill.config), fill.advantage)
        return setFillConfig(now, detKey, slotKey, config)
      })
    },
    [rosterId, detKey, slotKey, unit],
  )
