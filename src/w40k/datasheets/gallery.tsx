/*
 * Sample screens for the stat line, rules text and keyword chips, fed with fixed data. The chips
 * are drawn both on the page and inside a window.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { KeywordChip, SheetAbilitiesContext } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { AccentButton, Panel, Text } from '@/ui'
import { Modal } from '@/ui/Modal'
import { StatLine } from './StatLine'

const STATS = { M: '6"', T: '5', Sv: '2+', W: '4', Ld: '7+', OC: '1' }

export const Profiles = () => (
  <>
    <StatLine stats={STATS} inv="4+" fnp="5+*" boosts={{ T: 'up', Sv: 'improve', Ld: 'down' }} base="40mm" />
    <StatLine stats={STATS} accent="#E23B3B" boosts={{ M: 'up' }} base="120 x 92mm flying base" />
  </>
)

/**
 * One string with a line break between the parts. It mixes a lead-in, an option with a colon,
 * headings in capitals, and keywords both with and without brackets.
 */
const RULE = [
  'Choose one of the following.',
  'Hammer Stance: Infantry models have [LETHAL HITS] and Sustained Hits 1.',
  'FIRST VOLLEY',
  'Your Shooting phase, when your unit is picked to shoot. It hits harder.',
  'STEADY NERVES',
  'Start of your opponent’s Command phase. Take no test.',
  'Restrictions: only once per battle.',
].join('\n')

/**
 * Shows the same text in full and cut to two lines, for comparison.
 */
export const RulesTextSamples = () => (
  <Panel title="Rules">
    <RulesText text={RULE} />
    <Text variant="label">In two lines</Text>
    <RulesText text={RULE} numberOfLines={2} />
  </Panel>
)

const CHIPS = ['Sustained Hits 1', 'Anti-Infantry 4+', 'Fly', 'Oath of Moment', 'Nothing Known']
/**
 * The name is one letter off the chip "Oath of Moment", so the two aren't an exact match.
 */
const ABILITIES = [{ name: 'Oaths of Moment', description: 'Pick one enemy unit. [LETHAL HITS] work on it.' }]

const Chips = () => (
  <SheetAbilitiesContext value={ABILITIES}>
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
      {CHIPS.map((label) => (
        <KeywordChip key={label} label={label} />
      ))}
      <KeywordChip label="Torrent" textStyle={{ fontSize: 12 }} />
    </View>
  </SheetAbilitiesContext>
)

/**
 * `Chips` brings its own abilities context, so the copy in the window has the same data as the one
 * on the page.
 */
export function Keywords() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Chips />
      <AccentButton title="Chips in a window" onPress={() => setOpen(true)} />
      <Modal visible={open} onRequestClose={() => setOpen(false)}>
        <View testID="chip-window" style={{ flex: 1, gap: 24, padding: 24 }}>
          <Chips />
          <AccentButton title="Close the window" onPress={() => setOpen(false)} />
        </View>
      </Modal>
    </>
  )
}
