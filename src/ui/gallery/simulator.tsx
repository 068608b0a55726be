/*
 * Shows the shared simulator parts in one panel, mostly with fixed numbers; nothing is simulated.
 * Only two things change: the skill, which goes through `StepLine` and back, and whether the
 * picker is open. The fixed figures are chosen to agree with each other, so keep them in step when
 * changing one.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing } from '@/theme/tokens'
import { AccentButton, Panel } from '@/ui'
import { FramedFigure } from '@/ui/Figure'
import { OptionPicker } from '@/ui/OptionPicker'
import { ProportionBar } from '@/ui/ProportionBar'
import { Spread } from '@/ui/Spread'
import { rollText, StepLine } from '@/ui/StepLine'
import { AddAttackerButton, AttackerRow, AttackerRowButton } from '@/ui/simulator/AttackerRow'
import { SummaryBar } from '@/ui/simulator/SummaryBar'
import { SwapSides } from '@/ui/simulator/SwapSides'

/**
 * The shares add up to 1. The marked index 2 holds 0.3, which the hand-written note '30%' repeats.
 */
const SHARES = [0.05, 0.15, 0.3, 0.25, 0.15, 0.1]
/**
 * Counts from 0, so the labels run from 'Unit 0' to 'Unit 199'. The key is the index as a string,
 * and the 200 entries give the picker a long list to scroll.
 */
const UNITS = Array.from({ length: 200 }, (_, at) => ({ key: `${at}`, label: `Unit ${at}`, sub: '5 models' }))
const nothing = () => {}

/** The components that the simulators of all games share. */
export function SimulatorSamples() {
  const { accent } = useFactionTheme().faction
  // Starts in the middle of the line's range from 2 to 6, so it can be stepped twice either way.
  // `rollText` makes the shown text from the number.
  const [skill, setSkill] = useState(4)
  // Picking a unit and dismissing the picker both just reset this flag; the picked unit is not
  // kept.
  const [picking, setPicking] = useState(false)
  // The attacker's `share` of 0.48 is its figure '2.4/5' worked out: 2.4 divided by 5. Both sides
  // of `SwapSides` get the same accent, and swapping has no effect here.
  return (
    <Panel title="Simulator">
      <View style={{ gap: Spacing.three }}>
        <SummaryBar
          figures={[
            { label: 'Damage', value: '7.6' },
            { label: 'Wipe', value: '9.4%' },
            { label: 'Self', value: '0.2', dim: true },
          ]}
        />
        <View style={{ flexDirection: 'row', gap: Spacing.two }}>
          <FramedFigure label="Incapacitated" value="41%" />
          <FramedFigure label="Left Injured" value="26%" />
        </View>
        <Spread open shares={SHARES} height={60} marked={2} note="30%" />
        <ProportionBar share={0.4} colour={accent} height={10} />
        <StepLine
          lowIsBetter
          label="Skill"
          value={skill}
          least={2}
          most={6}
          text={rollText}
          onChange={setSkill}
        />
        <AttackerRow
          selected
          number={1}
          label="Squad"
          accent={accent}
          figure="2.4/5"
          share={0.48}
          onPress={nothing}
        >
          <AttackerRowButton icon="close" label="Remove Squad" onPress={nothing} />
        </AttackerRow>
        <AddAttackerButton count={10} onPress={nothing} />
        <SwapSides left={accent} right={accent} onSwap={nothing} />
        <AccentButton title="Pick one of 200" variant="outline" onPress={() => setPicking(true)} />
        <OptionPicker
          long
          visible={picking}
          onClose={() => setPicking(false)}
          eyebrow="Long"
          title="Pick a Unit"
          options={UNITS}
          onPick={() => setPicking(false)}
        />
      </View>
    </Panel>
  )
}
