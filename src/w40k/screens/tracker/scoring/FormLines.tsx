import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { ScoringTickCounts } from '@/w40k/battle/records'
import { primaryLineMax, primaryLineOpen, scoringLineKey } from '@/w40k/battle/rules/cards/primaryMissions'
import type { PrimaryLine } from '@/w40k/data/missions'
import { effectiveTicks, pickLine, type ScoringForm, tickLine } from './scoringForm'

interface FormLinesProps {
  form: ScoringForm
  ticked: ScoringTickCounts
  /** Receives everything ticked, including boxes that don't count at the moment. */
  onChange: (ticked: ScoringTickCounts) => void
}

/** The lines of a scoring form: picked, ticked or counted. */
export function FormLines({ form, ticked, onChange }: FormLinesProps) {
  useThemeRepaint()
  const counts = effectiveTicks(form, ticked)
  return form.blocks.map((block, b) => {
    const { round, when, alt = false, lines } = block
    return (
      <View key={b} style={styles.block}>
        {round ? (
          <Text variant="subheading" tone="accent">
            {tg(round)}
          </Text>
        ) : null}
        {when && (
          <Text variant="caption" tone="muted">
            {tg(when)}
          </Text>
        )}
        {lines.map((line, l) => {
          const key = scoringLineKey(b, l)
          const count = counts[key] ?? 0
          const shut = !primaryLineOpen(block, b, l, counts)
          return !alt && line.per ? (
            <CountedLine
              key={key}
              line={line}
              count={count}
              max={primaryLineMax(block, b, l, counts, form.countCap ?? form.cap)}
              shut={shut}
              onCount={(next) => onChange({ ...ticked, [key]: next })}
            />
          ) : (
            <TickedLine
              key={key}
              line={line}
              on={count > 0}
              radio={alt}
              shut={shut}
              onPress={() => onChange((alt ? pickLine : tickLine)(form, ticked, b, l))}
            />
          )
        })}
      </View>
    )
  })
}

const textOf = ({ text, cumulative }: PrimaryLine) => (cumulative ? `+ ${tg(text)}` : tg(text))

interface LineProps {
  line: PrimaryLine
  /** Whether another line has to be ticked first. */
  shut: boolean
}

interface TickedLineProps extends LineProps {
  on: boolean
  /** Whether only one line of the block can be ticked. */
  radio: boolean
  onPress: () => void
}

const TickedLine = ({ line, on, radio, shut, onPress }: TickedLineProps) => (
  <ChoiceBox role={radio ? 'radio' : 'checkbox'} on={on} disabled={shut} dim={shut} onPress={onPress}>
    <View style={styles.line}>
      <Tick on={on} round={radio} />
      <Text variant="bodySm" style={styles.text}>
        {textOf(line)}
      </Text>
      <Text variant="mono" tone="accent">
        {line.per ? tr('{vp} VP each', { vp: line.vp }) : tr('{vp} VP', { vp: line.vp })}
      </Text>
    </View>
  </ChoiceBox>
)

interface CountedLineProps extends LineProps {
  count: number
  max: number
  onCount: (count: number) => void
}

function CountedLine({ line, count, max, shut, onCount }: CountedLineProps) {
  return (
    <ChoiceBox on={count > 0} dim={shut}>
      <View style={styles.line}>
        <View style={styles.text}>
          <Text variant="bodySm">{textOf(line)}</Text>
          <Text variant="mono" tone="accent">
            {tr('{vp} VP each', { vp: line.vp })}
          </Text>
        </View>
        <Stepper small value={count} min={0} max={shut ? 0 : max} name={tg(line.text)} onChange={onCount} />
      </View>
    </ChoiceBox>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.one + 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flex: 1, minWidth: 0 },
}))
