import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { pricingFor } from '@/w40k/data/registry'
import { compositionPricedKeys } from '@/w40k/lists/loadout/kitCost'
import { costKey } from '@/w40k/lists/loadout/nameKeys'
import { compositionAndSizeOf, tierMakeupLabel, tierOrder } from '@/w40k/lists/loadout/unitSizes'
import { playRulesOf } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { changedUnitSizeIssues, tierMakeupIssues } from '@/w40k/lists/rules/loadoutIssues'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import { enhancementBearer } from '@/w40k/lists/stats/bearer'
import { familyContextFor } from '@/w40k/lists/stats/familyContext'
import { weaponBuffer } from '@/w40k/lists/stats/weaponBuffs'
import { compForTierChange } from '@/w40k/lists/transactions'
import { CompositionEditor } from './loadout/CompositionEditor'
import type { UnitPartProps } from './unitPartProps'

// Parts of the editor's unit panel that set the unit's size, loadout and wargear.

export function UnitSizePart({ roster, unit }: UnitPartProps) {
  const { setUnitTier, setUnitTierAndComp } = useRosters((state) => ({
    setUnitTier: state.setUnitTier,
    setUnitTierAndComp: state.setUnitTierAndComp,
  }))
  const { data } = unitStatusInList(roster, unit)
  const tiers = pricingFor(data, Boolean(unit.alliedFactionId)) ?? []
  // Check whether this unit has an outdated size. If so, show the size buttons even if there is only one, so that the
  // player can pick the new size.
  const alone = { ...roster, units: [unit] }
  const resized = changedUnitSizeIssues(alone).length > 0 || tierMakeupIssues(alone).length > 0
  if ((tiers.length < 2 && !resized) || playRulesOf(roster).units === 'fixed') return null
  const choose = (index: number, points: number) => {
    if (index === unit.tierIndex && !resized) return
    const fitted = compForTierChange(data, unit, index)
    if (fitted) setUnitTierAndComp(roster.id, unit.uid, { tierIndex: index, points, ...fitted })
    else setUnitTier(roster.id, unit.uid, { tierIndex: index, points })
  }
  return (
    <Labelled label={tr('Size')}>
      <View style={styles.chips}>
        {tierOrder(tiers).map((index) => {
          const tier = tiers[index]!
          return (
            <Chip
              key={index}
              label={`${tierMakeupLabel(data, tier)} · ${tier.points}`}
              on={index === unit.tierIndex}
              onPress={() => choose(index, tier.points)}
            />
          )
        })}
      </View>
    </Labelled>
  )
}

export function LoadoutPart({ roster, unit }: UnitPartProps) {
  const setUnitComp = useRosters((state) => state.setUnitComp)
  const { data } = unitStatusInList(roster, unit)
  const { composition, size } = compositionAndSizeOf(data, unit)
  if (!data || !composition || size <= 0 || playRulesOf(roster).units === 'fixed') return null
  return (
    <CompositionEditor
      datasheet={data}
      composition={composition}
      size={size}
      comp={unit.comp}
      buff={weaponBuffer({
        data,
        roster,
        rosterUnit: unit,
        family: familyContextFor(roster, unit),
      })}
      bearer={enhancementBearer(data, unit)?.model}
      onChange={(comp, wargearPoints) => setUnitComp(roster.id, unit.uid, { comp, wargearPoints })}
    />
  )
}

/** Wargear that costs points, but isn't among the options of the loadout. */
export function WargearPart({ roster, unit }: UnitPartProps) {
  const toggleUnitWargear = useRosters((state) => state.toggleUnitWargear)
  const { data } = unitStatusInList(roster, unit)
  const { composition } = compositionAndSizeOf(data, unit)
  const inLoadout = compositionPricedKeys(composition)
  const items = (data?.wargear ?? []).filter(({ name }) => !inLoadout.has(costKey(name)))
  if (!items.length || playRulesOf(roster).units === 'fixed') return null
  return (
    <Labelled label={tr('Wargear')}>
      <View style={styles.chips}>
        {items.map((item) => (
          <Chip
            key={item.name}
            label={tr('{name} +{points} pts', { name: tg(titleCaseWeapon(item.name)), points: item.points })}
            on={unit.wargear?.some(({ name }) => name === item.name) ?? false}
            onPress={() => toggleUnitWargear(roster.id, unit.uid, item)}
          />
        ))}
      </View>
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
