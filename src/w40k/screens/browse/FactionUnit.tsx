import { memo } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { UnitFactLines, UnitRow } from '@/lists/UnitRow'
import { MatchHint } from '@/ui/SearchField'
import type { PressHandlers } from '@/ui/wayTo'
import type { Datasheet } from '@/w40k/data/records'
import { asPrinted, unitStatSummary } from '@/w40k/datasheets/statRows'
import { tierMakeupLabel, tierOrder } from '@/w40k/lists/loadout/unitSizes'

interface FactionUnitProps {
  unit: Datasheet
  hint: string | undefined
  active: boolean
  wayOf: (id: string) => PressHandlers
}

/** Row of a datasheet on its faction's page. */
export const FactionUnit = memo(function FactionUnit({ unit, hint, active, wayOf }: FactionUnitProps) {
  const { id, name, pointsTbd, points } = unit
  const figures = unitStatSummary(asPrinted(unit))
  const sizes = figures ? '' : sizesOf(unit)
  return (
    <View style={CELL}>
      <UnitRow
        name={name}
        points={pointsTbd ? tr('TBD') : (points ?? tr('n/a'))}
        active={active}
        {...wayOf(id)}
      >
        <MatchHint hint={hint} />
        {figures !== '' && <UnitFactLines text={figures} />}
        {sizes !== '' && <UnitFactLines text={sizes} lines={2} />}
      </UnitRow>
    </View>
  )
})

/** The price of each size, or the role of a unit that has only one size. */
function sizesOf(unit: Datasheet): string {
  const { pricing, role = '' } = unit
  if (pricing.length < 2) return tr(role)
  return tierOrder(pricing)
    .map((at) => joinWithColon(tierMakeupLabel(unit, pricing[at]), pricing[at]?.points))
    .join('  ·  ')
}

const CELL = { flex: 1, minWidth: 0 } as const
