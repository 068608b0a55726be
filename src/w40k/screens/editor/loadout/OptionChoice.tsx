/*
 * Turns the state of an option into one of two controls: a counter if it can be taken in steps,
 * otherwise a row that is tapped. Both use the same row, and both only report the input, so the
 * caller decides what a step or a tap does to the loadout.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Stepper } from '@/ui/Stepper'
import type { WeaponGroup, WeaponOption } from '@/w40k/data/records'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import type { OptionState } from './modelPicks'
import { type LoadoutLookups, OptionRow } from './OptionRow'
import { optionLabelShown } from './optionLabels'

interface OptionChoiceProps {
  group: WeaponGroup
  option: WeaponOption
  state: OptionState
  facts: LoadoutLookups
  sharedText?: string
  cap?: string
  /** Shown before the counter. */
  beside?: ReactNode
  onStep: (n: number) => void
  onTap: () => void
}

/** An option of the loadout, chosen with a counter or by tapping it. */
export function OptionChoice(props: OptionChoiceProps) {
  const { group, option, state, facts, sharedText, cap, beside, onStep, onTap } = props
  const { n, steps, min, max, blocked, kept } = state
  // An option counts as on from the first pick, with a counter as well as with a mark.
  const row = { option, facts, sharedText, on: n > 0 }
  if (steps) {
    return (
      <OptionRow
        {...row}
        cap={cap}
        control={
          <View style={styles.controls}>
            {beside}
            <Stepper small name={optionLabelShown(option)} value={n} min={min} max={max} onChange={onStep} />
          </View>
        }
      />
    )
  }
  // An optional slot with several options gets round marks like a pick-one slot. With a single
  // option it gets a tick box, since there is no alternative to switch to.
  const alone = isPickOne(group) || (group.kind === 'optional' && group.options.length > 1)
  // Blocked and kept options both ignore taps, but only a blocked one is dimmed.
  return (
    <OptionRow {...row} mark={alone ? 'one' : 'any'} still={blocked || kept} dim={blocked} onPress={onTap} />
  )
}

const styles = themedSheet(() => ({
  controls: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
}))
