import { useCallback } from 'react'
import { detachmentOf, fillOf, setFillConfig } from '../../lists/force'
import type { HH3FillConfig } from '../../lists/records'
import { forces } from '../../lists/useHH3Rosters'
import type { Place } from '../editor/questions'

/** Changes the configuration as it is stored now, not as it was last drawn. */
export type EditConfig = (change: (config: HH3FillConfig | undefined) => HH3FillConfig) => void

export const useEditConfig = (rosterId: string, { detKey, slotKey }: Place): EditConfig =>
  useCallback(
    (change) => {
      forces.edit(rosterId, (now) => {
        const fill = fillOf(detachmentOf(now, detKey), slotKey)
        return fill ? setFillConfig(now, detKey, slotKey, change(fill.config)) : now
      })
    },
    [rosterId, detKey, slotKey],
  )
