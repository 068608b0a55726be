import { memoize, memoizePair } from '@/basics/memoize'
import { type ArmyCoverage, armyCoverage, type UnitToCover } from '@/collection/coverage'
import { type Collection, HH3 } from '@/collection/records'
import { shelfPool } from '@/collection/shelfPool'
import type { HH3Data } from '../../data/records'
import { unitOfFill } from '../../lists/force'
import { unitModelTotal } from '../../lists/modelCounts'
import type { HH3Roster } from '../../lists/records'
import { unitCost } from '../../lists/unitCost'

/** Identifies a filled slot within its force. */
export const fillKey = (detKey: string, slotKey: string): string => `${detKey}/${slotKey}`

const coverages = memoizePair((data: HH3Data, force: HH3Roster) =>
  memoize((collection: Collection) => {
    const pool = shelfPool(collection, HH3)
    const units = force.detachments.flatMap(({ key, fills }) =>
      fills.flatMap((fill): UnitToCover[] => {
        const unit = unitOfFill(data, fill)
        if (!unit) return []
        const { slotKey, factionId, unitId, config } = fill
        const needed = Math.max(1, unitModelTotal(unit, config))
        return [
          {
            key: fillKey(key, slotKey),
            factionId,
            unitId,
            name: unit.name,
            counting: 'models',
            needed,
            draw: (tally) => pool.draw(unitId, needed, tally),
            points: () => unitCost(unit, config),
          },
        ]
      }),
    )
    return armyCoverage(units)
  }),
)

/** How far the collection covers a force. Cached for each force and collection. */
export const forceCoverage = (data: HH3Data, force: HH3Roster, collection: Collection): ArmyCoverage =>
  coverages(data, force)(collection)
