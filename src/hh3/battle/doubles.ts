import { withFields } from '@/basics/fields'
import { tr } from '@/i18n/tr'
import type { HH3Data } from '../data/records'
import { detLegion, unitOfFill } from '../lists/force'
import { ritePackageFor } from '../lists/muster'
import {
  type HH3Detachment,
  type HH3DoublesPartner,
  type HH3Roster,
  PARTNER_KEY_PREFIX,
} from '../lists/records'

// Two forces that fight as one side.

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

/** The oaths and sub-factions of the force, unless the detachment is an allied one, which makes its own choices. */
const choicesFor = (
  { subFaction, secondSubFaction, oaths, oathLegion, oathChoices }: HH3Roster,
  { legion }: HH3Detachment,
): Partial<HH3Detachment> =>
  legion ? {} : withFields({ subFaction, secondSubFaction, oaths, oathLegion, oathChoices })

const partnerOf = ({ name, legion }: HH3Roster): HH3DoublesPartner =>
  withFields<HH3DoublesPartner>({ name, legion })

/** The forces of a side: one, or both of a doubles side. */
export const partnersIn = (force: HH3Roster): readonly HH3DoublesPartner[] =>
  force.partners ?? [partnerOf(force)]

/** Which of the two forces of its side a unit belongs to. */
export const forceIndexOfUnit = (key: string): 0 | 1 => (key.slice(2).startsWith(PARTNER_KEY_PREFIX) ? 1 : 0)

/** The name of the force that a unit of this side belongs to. */
export const forceOfUnit = (side: HH3Roster, key: string): string =>
  partnersIn(side)[forceIndexOfUnit(key)]?.name ?? side.name

/** Separates the names of the two forces of a side. */
const AND = ' & '

/** The forces whose names aren't in the side's name yet. A name that two forces share has to occur there twice. */
export function forcesNotYetInSide(
  side: string | undefined,
  forces: readonly HH3Roster[],
): readonly HH3Roster[] {
  let left = AND + (side ?? '') + AND
  return forces.filter(({ name }) => {
    const before = left
    left = before.replace(AND + name + AND, AND)
    return left === before
  })
}

export const mergeForces = (first: HH3Roster, second: HH3Roster): HH3Roster => ({
  ...first,
  id: `${first.id}+${second.id}`,
  name: first.name + AND + second.name,
  pointsLimit: first.pointsLimit + second.pointsLimit,
  partners: [partnerOf(first), partnerOf(second)],
  // Take the second force's designation if the first force isn't Solar Auxilia: only Solar Auxilia forces have one.
  ...(first.legion !== 'solar-auxilia' && second.designation && { designation: second.designation }),
  detachments: [
    ...first.detachments,
    ...second.detachments.map((detachment) => {
      const legion = detLegion(second, detachment)
      return {
        ...choicesFor(second, detachment),
        ...detachment,
        key: PARTNER_KEY_PREFIX + detachment.key,
        ...(legion && { legion, ritePackage: ritePackageFor(second, legion) }),
        ...(detachment.linkedTo && { linkedTo: PARTNER_KEY_PREFIX + detachment.linkedTo }),
      }
    }),
  ],
})
