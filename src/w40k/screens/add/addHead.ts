import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import type { Datasheet, PricingTier } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import { asItComes, editionAndFactionOf } from '@/w40k/lists/loadout/initialLoadout'
import { raisedPrice } from '@/w40k/lists/loadout/points'
import { defaultLoadouts } from '@/w40k/lists/loadout/savedLoadouts'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster } from '@/w40k/lists/records'
import { addLimitFor } from '@/w40k/lists/rules/addLimits'
import { rosterRole } from '@/w40k/lists/rules/roles'

/** What a row of the catalog shows. Plain values, so that the row re-renders only when one of them changes. */
export interface CatalogRowContent {
  /** Key of the datasheet and its faction, since a unit may also be offered as an ally. */
  row: string
  role: string
  /** Number of copies in the list. */
  count: number
  atMax: boolean
  maxLabel?: string
  price: string
  sizes: string
  /** Whether the unit is added with the player's own default loadout. */
  ownDefault: boolean
}

/** Price of each size, if there are several: "5: 90 · 10: 180". */
const sizePrices = (tiers: readonly PricingTier[]): string =>
  tiers.length < 2 ? '' : tiers.map(({ models, points }) => joinWithColon(models, points)).join(' · ')

function deriveHead(roster: Roster, unit: Datasheet, alliedFactionId?: string): CatalogRowContent {
  const allied = alliedFactionId !== undefined
  const comes = asItComes(unit, allied, editionAndFactionOf(roster, alliedFactionId))
  const limit = addLimitFor(roster, unit, alliedFactionId)
  const count = roster.units.filter(
    (other) => other.unitId === unit.id && other.alliedFactionId === alliedFactionId,
  ).length
  // Prices of the next copy: many datasheets cost more from the second or third copy on.
  const tiers = pricingFor(unit, allied).map((tier, size) => ({
    ...tier,
    points: raisedPrice(unit, size, allied, count + 1) ?? tier.points,
  }))
  return {
    row: `${alliedFactionId ?? ''}|${unit.id}`,
    role: allied
      ? unit.role
        ? tg(unit.role)
        : tr('Unit')
      : tr(rosterRole(roster, { unitId: unit.id }, unit)),
    count,
    atMax: limit.atMax,
    maxLabel: limit.label,
    price: unit.pointsTbd ? tr('TBD') : String((tiers[comes.index]?.points ?? comes.points) + comes.wargear),
    sizes: sizePrices(tiers),
    ownDefault: comes.saved === 'used',
  }
}

const headsOf = memoByRecord((_roster: Roster) =>
  memoByRecord((_defaults: object) => new Map<string, CatalogRowContent>()),
)

export function catalogRowContent(
  roster: Roster | undefined,
  unit: Datasheet,
  alliedFactionId?: string,
): CatalogRowContent | undefined {
  if (!roster) return undefined
  const heads = headsOf(roster)(defaultLoadouts.get())
  const key = `${alliedFactionId ?? ''}|${unit.id}`
  let head = heads.get(key)
  if (!head) {
    head = deriveHead(roster, unit, alliedFactionId)
    heads.set(key, head)
  }
  return head
}
