import { useCallback } from 'react'
import { View } from 'react-native'
import { ArmyShelfPanel, shareShoppingList, useHasCollection } from '@/collection/ArmyShelfPanel'
import { useCollection } from '@/collection/CollectionProvider'
import { OWNERSHIP_TONES, ownershipLabel, type UnitCoverage } from '@/collection/coverage'
import { ownedAs } from '@/collection/queries'
import { HH3 } from '@/collection/records'
import { tr, trn } from '@/i18n/tr'
import { ownedOnly, showOwned } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Chip } from '@/ui/Chip'
import { LinkButton } from '@/ui/LinkButton'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { HH3Data } from '../../data/records'
import { factionById } from '../../lists/pack'
import type { HH3Roster } from '../../lists/records'
import { forceCoverage } from './forceCoverage'

/**
 * How far the player's models cover the force. Undefined if no models are recorded, or if the player has hidden this.
 */
export function useForceCoverage(data: HH3Data, force: HH3Roster) {
  const [shown] = usePref(showOwned)
  const isCollector = useHasCollection(HH3)
  const collection = useCollection((state) => state.collection)
  return shown && isCollector ? forceCoverage(data, force, collection) : undefined
}

const TONES = { ...OWNERSHIP_TONES, missing: 'muted' } as const

/** Caption for a unit of the force: whether the player owns its models. */
export const SlotOwnership = (coverage: UnitCoverage) => (
  <Text variant="caption" tone={TONES[coverage.status]}>
    {ownershipLabel(coverage)}
  </Text>
)

interface ForceShelfPanelProps {
  data: HH3Data
  force: HH3Roster
}

/** Shows how much of the force is on the shelf, and what is still to buy. */
export function ForceShelfPanel({ data, force }: ForceShelfPanelProps) {
  const [shown, show] = usePref(showOwned)
  const isCollector = useHasCollection(HH3)
  const coverage = useForceCoverage(data, force)
  if (!isCollector) return null
  const { units = 0, ownedUnits, modelsMissing = 0, pointsMissing, shopping = [] } = coverage ?? {}

  const summary = units ? tr('{ownedUnits} / {units} owned', { ownedUnits, units }) : tr('no units yet')
  const state = !units
    ? tr('Fill a slot and it will say whether the unit is on your shelf.')
    : modelsMissing
      ? trn(
          modelsMissing,
          '{n} model still to buy · {pointsMissing} pts',
          '{n} models still to buy · {pointsMissing} pts',
          { pointsMissing },
        )
      : tr('Everything in this force is on your shelf.')
  const share = () => {
    if (!coverage) return
    const factionName = factionById(data, force.legion)?.name ?? 'Legiones Astartes'
    shareShoppingList({ rosterName: force.name, factionName, coverage })
  }
  return (
    <ArmyShelfPanel
      accent
      headerRight={coverage ? summary : tr('hidden')}
      summary={
        <Text variant="bodySm" tone="secondary">
          {coverage ? state : tr('Owned units are hidden. Open this panel to show them.')}
        </Text>
      }
      shopping={shopping}
      edition={HH3}
      foot={
        shopping.length > 0 && (
          <LinkButton small align="flex-start" label={tr('SHARE THE LIST')} onPress={share} />
        )
      }
    >
      {coverage && <Text variant="bodySm">{state}</Text>}
      <View style={rowStyles.row}>
        <Chip small role="switch" on={shown} label={tr('SHOW OWNED')} onPress={() => show(!shown)} />
      </View>
    </ArmyShelfPanel>
  )
}

/** Switch that hides units that the player doesn't own. `isEmpty`: no unit is left. */
export function OwnedFilter({ isEmpty }: { isEmpty: boolean }) {
  const [on, set] = usePref(ownedOnly)
  if (!useHasCollection(HH3)) return null
  return (
    <View style={rowStyles.row}>
      <Chip small role="switch" on={on} label={tr('OWNED')} onPress={() => set(!on)} />
      <Text variant="caption" tone="muted" style={rowStyles.name}>
        {on
          ? isEmpty
            ? tr('None of these units is on your shelf. Turn Owned off to see every unit.')
            : tr('Only units on your shelf')
          : tr('Units on your shelf say how many you own')}
      </Text>
    </View>
  )
}

/** Whether a unit passes the filter for owned units. */
export function usePassesOwnedFilter(): (unitId: string) => boolean {
  const [on] = usePref(ownedOnly)
  const isFiltering = useHasCollection(HH3) && on
  const collection = useCollection((state) => state.collection)
  return useCallback(
    (unitId) => !isFiltering || ownedAs(collection, unitId, HH3) > 0,
    [isFiltering, collection],
  )
}

export function OwnedCount({ unitId }: { unitId: string }) {
  const owned = useCollection(({ collection }) => ownedAs(collection, unitId, HH3))
  if (!owned) return null
  return (
    <Text variant="caption" tone="success">
      {tr('· {owned} owned', { owned })}
    </Text>
  )
}
