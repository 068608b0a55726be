/*
 * Draws the wargear options of a datasheet, with a tab for each unit size if there are several.
 * The chosen tab is the only state: it selects a view and a number of models, from which
 * optionsSheet works out all the texts. The small components below only lay these out and
 * translate names, from the lineup through the starting kit and the option blocks to the extras. A
 * part without entries is left out together with its heading, and a dividing line is drawn only
 * where something stands above.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg, tgModel } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'
import type { WargearOptionsView } from '@/w40k/datasheets/derived/options/records'
import { optionTabs } from '@/w40k/datasheets/derived/options/view'
import type { ChoiceLine, ShownRule } from './choices'
import type { KitGroup, LineupRow } from './modelLineup'
import { type OptionBlock, optionsSheet, SHEET_HEADINGS } from './optionsSheet'
import type { OptionStatement } from './statements'

interface WargearOptionsPanelProps {
  view: WargearOptionsView
  hold?: HoldHandlers
}

/** The wargear options of a datasheet, for one unit size at a time. */
export function WargearOptionsPanel({ view, hold }: WargearOptionsPanelProps) {
  // Index into the tabs, not a unit size, so it keeps its value when another view is passed in.
  const [chosen, setChosen] = useState(0)
  const tabs = optionTabs(view)
  // The index may be too high after the view changes: with 2 left and only two tabs, tabs[2] is
  // undefined and the first tab is shown. The chips compare their tab with this one, not with the
  // index, so the tab shown is also the one highlighted.
  const tab = tabs[chosen] ?? tabs[0]
  // Without tabs the whole view is shown, for a unit of 1 model.
  const shown = tab?.view ?? view
  const { size, lineup, kit, blocks } = optionsSheet(shown, tab?.models ?? 1)
  return (
    <Panel title={tr('Wargear options')} hold={hold}>
      <View style={styles.sheet}>
        {tabs.length > 1 && (
          <View style={styles.tabs}>
            {tabs.map(({ label }, at) => (
              <Chip key={label} small label={label} on={tabs[at] === tab} onPress={() => setChosen(at)} />
            ))}
          </View>
        )}
        {lineup.length > 0 && (
          <View style={styles.part}>
            <SectionLabel>{SHEET_HEADINGS.lineup(size, tab?.points)}</SectionLabel>
            {lineup.map((row) => (
              <Lineup key={row.model} row={row} />
            ))}
          </View>
        )}
        {kit.length > 0 && (
          <View style={styles.part}>
            <SectionLabel>
              {kit.length === 1 && !shown.single ? SHEET_HEADINGS.kitEvery : SHEET_HEADINGS.kit}
            </SectionLabel>
            {kit.map((group) => (
              <Kit key={group.models.join()} group={group} />
            ))}
          </View>
        )}
        {blocks.map((block, at) => (
          <Block key={block.model} block={block} ruled={at > 0 || kit.length + lineup.length > 0} />
        ))}
        {shown.extras.length > 0 && (
          <View style={[styles.part, blocks.length + kit.length > 0 && styles.ruled]}>
            <SectionLabel>{SHEET_HEADINGS.extras}</SectionLabel>
            {shown.extras.map(({ name, points }) => (
              <View key={name} style={styles.row}>
                <Text variant="bodySm" style={styles.grow}>
                  {tg(name)}
                </Text>
                <Points points={points} />
              </View>
            ))}
          </View>
        )}
      </View>
    </Panel>
  )
}

/**
 * One row of the lineup. The count is text that is already worded, such as "4", "Up to 2" or "No".
 * A model that this unit size can't have stays readable but dimmed, and its note names the sizes
 * that allow it.
 */
function Lineup({ row: { count, model, note, unavailable } }: { row: LineupRow }) {
  return (
    <View style={[styles.row, unavailable && styles.unavailable]}>
      <Text variant="stat" tone="accent" style={styles.count}>
        {count}
      </Text>
      <View style={styles.grow}>
        <Text>{tgModel(model)}</Text>
        {note && <Note text={note} />}
      </View>
    </View>
  )
}

const Note = ({ text }: { text: string }) => (
  <Text variant="caption" tone="secondary">
    {text}
  </Text>
)

/**
 * A group of models with the same starting kit. The names in `who` are set only if there are
 * several groups; with a single group the heading above already says whom the kit is for.
 */
function Kit({ group: { who, items, rules } }: { group: KitGroup }) {
  return (
    <View>
      {who && (
        <Text variant="caption" tone="accent">
          {who}
        </Text>
      )}
      <Text>{items}</Text>
      <Rules rules={rules} />
    </View>
  )
}

/**
 * A rule without text is shown by its name alone, so that no colon is left hanging after it. Names
 * serve as keys, so they must differ within one list; startingKitOf removes duplicates for this
 * reason.
 */
const Rules = ({ rules }: { rules: readonly ShownRule[] }) =>
  rules.map(({ name, text }) => <RulesText key={name} text={text ? joinWithColon(name, text) : name} />)

/**
 * The options of one model. `ruled` asks for a line above, which the panel omits for the first
 * block if neither lineup nor kit comes before it. The block is dimmed as a whole if the unit size
 * has no such model.
 */
function Block({ block, ruled }: { block: OptionBlock; ruled: boolean }) {
  const { model, details, sameAs, statements, unavailable } = block
  return (
    <View style={[styles.part, ruled && styles.ruled, unavailable && styles.unavailable]}>
      <Text variant="label" tone="accent">
        {tgModel(model)}
      </Text>
      {details.map((detail) => (
        <Note key={detail} text={detail} />
      ))}
      {sameAs && <Text variant="bodySm">{sameAs}</Text>}
      {statements.map((statement, at) => (
        // Don't dim the statement a second time if its whole block is dimmed.
        <Statement key={at} statement={statement} dim={statement.unavailable && !unavailable} />
      ))}
    </View>
  )
}

/**
 * `dim` is decided by the block and not read from the statement, because nested opacities
 * multiply: 0.55 within 0.55 would leave about 0.3.
 */
function Statement({ statement, dim }: { statement: OptionStatement; dim: boolean }) {
  const { caption, lead, choices, notes } = statement
  return (
    <View style={dim && styles.unavailable}>
      {caption && <Note text={caption} />}
      <Text>{lead}</Text>
      <View style={styles.choices}>
        {choices.map((choice, at) => (
          <Choice key={at} choice={choice} />
        ))}
        {notes.map((note) => (
          <Note key={note} text={note} />
        ))}
      </View>
    </View>
  )
}

/**
 * Also put before the first detail, to part it from the label: a choice with one limit reads
 * "Melta  ·  up to 2 models".
 */
const DOT = '  ·  '

/**
 * The label is translated here, while the details, the rule and the granted rules arrive
 * translated from choiceAt.
 */
function Choice({ choice: { label, points, details, rule, grants } }: { choice: ChoiceLine }) {
  return (
    <View style={styles.row}>
      <View style={styles.grow}>
        <Text>
          {tg(label)}
          {details.length > 0 && (
            <Text variant="caption" tone="secondary">
              {DOT + details.join(DOT)}
            </Text>
          )}
        </Text>
        {rule && <RulesText text={rule} />}
        <Rules rules={grants} />
      </View>
      <Points points={points} />
    </View>
  )
}

/**
 * Only a missing price hides the points. A price of 0 is a stated price and is shown as "+0".
 */
function Points({ points }: { points?: number }) {
  if (points === undefined) return null
  return (
    <Text variant="stat" tone="accent">
      {`+${points}`}
      <Text variant="label" tone="muted">{` ${tr('PTS')}`}</Text>
    </Text>
  )
}

/**
 * The count has a minimum width so that model names line up below each other when the counts are
 * short. `grow` may shrink to nothing, which lets long names wrap instead of pushing the points
 * out of the row.
 */
const styles = themedSheet(() => ({
  sheet: { gap: Spacing.three },
  part: { gap: Spacing.two },
  ruled: {
    paddingTop: Spacing.three,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: Palette.lineStrong,
  },
  unavailable: { opacity: 0.55 },
  tabs: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  row: { flexDirection: 'row', gap: Spacing.two },
  grow: { flex: 1, minWidth: 0 },
  count: { minWidth: 40 },
  choices: {
    gap: Spacing.one + 2,
    marginTop: Spacing.one,
    paddingLeft: Spacing.twoAndHalf,
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderLeftColor: Palette.lineStrong,
  },
}))
