import { useRef } from 'react'
import { eachWhenIdle, whenIdle } from '@/platform/idle'
import { usePageEffect } from '@/ui/pageOpening'
import type { Roster } from '@/w40k/lists/records'
import { splitPlan } from '@/w40k/lists/rules/split'
import { preloadAllies } from '../add/allyCatalog'
import { attachmentOf } from './entry/attachment'
import { datasheetInList } from './entry/sheet'

/**
 * Reads the rules texts of the list's units and allies while the app is idle. That is the slow part of opening a unit,
 * and most of it stays valid when the list changes.
 */
export function usePreloadUnitRules(roster: Roster): void {
  const { edition, factionId, detachmentNames, units } = roster
  usePageEffect(
    () => whenIdle(() => preloadAllies({ edition, factionId, detachmentNames })),
    [edition, factionId, detachmentNames],
  )

  const latest = useRef(roster)
  latest.current = roster
  const datasheets = [...new Set(units.map(({ unitId }) => unitId))].join()
  usePageEffect(
    () =>
      eachWhenIdle(datasheets.split(','), (id) => {
        const unit = latest.current.units.find(({ unitId }) => unitId === id)
        if (!unit) return
        datasheetInList(latest.current, unit)
        attachmentOf(latest.current, unit)
        splitPlan(latest.current)
      }),
    [datasheets],
  )
}
