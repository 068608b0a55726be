import { useEffect, useRef } from 'react'
import { whenIdle } from '@/platform/idle'
import type { Roster } from '@/rosters/records'
import { readAllies } from '../add/allyCatalog'
import { sheetOf } from './entry/sheet'

/**
 * While the player still looks at the list, the rules texts of its units and allies are read: that is the slow part of
 * opening a unit, and holds for all later changes of the list.
 */
export function useReadAhead(roster: Roster): void {
  const { edition, factionId, detachmentNames, units } = roster
  useEffect(
    () => whenIdle(() => readAllies({ edition, factionId, detachmentNames })),
    [edition, factionId, detachmentNames],
  )

  const latest = useRef(roster)
  latest.current = roster
  const datasheets = [...new Set(units.map(({ unitId }) => unitId))].join()
  useEffect(() => {
    const waiting = new Set(datasheets.split(','))
    const readNext = () => {
      const unit = latest.current.units.find(({ unitId }) => waiting.delete(unitId))
      if (!unit) return
      sheetOf(latest.current, unit)
      // One at a time: a tap never has to wait for all of them.
      whenIdle(readNext)
    }
    whenIdle(readNext)
    return () => waiting.clear()
  }, [datasheets])
}
