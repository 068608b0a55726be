import { withFields } from '@/basics/fields'
import { tr } from '@/i18n/tr'
import type { HH3Data } from '../data/records'
import { detLegion, unitOfFill } from '../lists/force'
import { ritePackageFor } from '../lists/muster'
import type { HH3Detachment, HH3Roster } from '../lists/records'

/** Two forces that fight as one side. */

/** Marks the detachments of the second force. */
export const PARTNER_MARK = 'p2-'

const uniqueUnits = (data: HH3Data, force: HH3Roster): Set<string> =>
  new Set(
    force.detachments.flatMap(({ fills }) =>
      fills.flatMap((fill) => {
        const unit = unitOfFill(data, fill)
        return unit?.maxPerArmy === 1 ? [unit.name] : []
      }),
    ),
  )

export function mergeRefusal(data: HH3Data, first: HH3Roster, second: HH3Roster): string | undefined {
  if (first.allegiance !== second.allegiance) return tr('a side must share one allegiance')
  const taken = uniqueUnits(data, first)
  const both = [...uniqueUnits(data, second)].filter((name) => taken.has(name))
  if (both.length) return tr('one per team: both forces field {join}', { join: both.join(', ') })
}

/** What a force has chosen for itself. Its allies have their own. */
const choicesFor = (
  { subFaction, secondSubFaction, oaths, oathLegion, oathChoices }: HH3Roster,
  { legion }: HH3Detachment,
): Partial<HH3Detachment> =>
  legion ? {} : withFields({ subFaction, secondSubFaction, oaths, oathLegion, oathChoices })

export const mergeForces = (first: HH3Roster, second: HH3Roster): HH3Roster => ({
  ...first,
  id: `${first.id}+${second.id}`,
  name: `${first.name} & ${second.name}`,
  pointsLimit: first.pointsLimit + second.pointsLimit,
  // Only this one list has them.
  ...(first.legion !== 'solar-auxilia' && second.designation && { designation: second.designation }),
  detachments: [
    ...first.detachments,
    ...second.detachments.map((detachment) => {
      const legion = detLegion(second, detachment)
      return {
        ...choicesFor(second, detachment),
        ...detachment,
        key: PARTNER_MARK + detachment.key,
        ...(legion && { legion, ritePackage: ritePackageFor(second, legion) }),
        ...(detachment.linkedTo && { linkedTo: PARTNER_MARK + detachment.linkedTo }),
      }
    }),
  ],
})
