import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Stepper } from '@/ui/Stepper'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { TickCounts } from '@/w40k/battle/records'
import { lineKey } from '@/w40k/battle/rules/primaryMissions'
import type { PrimaryLine } from '@/w40k/data/missions'
import { isCounted, lineMax, pickLine, type ScoringForm } from './scoringForm'

interface FormLinesProps {
  form: ScoringForm
  counts: TickCounts
  onChange: (counts: TickCounts) => void
}

/** The lines of a scoring form: picked, ticked or counted. */
export function FormLines({ form, counts, onChange }: FormLinesProps) {
  useThemeRepaint()
  return form.blocks.map(({ round, when, alt = false, lines }, b) => (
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
        const key = lineKey(b, l)
        const count = counts[key] ?? 0
        return !alt && isCounted(line) ? (
          <CountedLine
            key={key}
            line={line}
            count={count}
            max={lineMax(line, form.cap)}
            onCount={(next) => onChange({ ...counts, [key]: next })}
          />
        ) : (
          <TickedLine
            key={key}
            line={line}
            on={count > 0}
            radio={alt}
            onPress={() => onChange(alt ? pickLine(form, counts, b, l) : { ...counts, [key]: count ? 0 : 1 })}
          />
        )
      })}
    </View>
  ))
}

const worthOf = ({ vp, per, cumulative }: PrimaryLine) =>
  per || cumulative ? tr('{vp} VP each', { vp }) : tr('{vp} VP', { vp })

interface TickedLineProps {
  line: PrimaryLine
  on: boolean
  /** One of its block at most. */
  radio: boolean
  onPress: () => void
}

const TickedLine = ({ line, on, radio, onPress }: TickedLineProps) => (
  <ChoiceBox role={radio ? 'radio' : 'checkbox'} on={on} onPress={onPress}>
    <View style={styles.line}>
      <Tick on={on} round={radio} />
      <Text variant="bodySm" style={styles.text}>
        {tg(line.text)}
      </Text>
      <Text variant="mono" tone="accent">
        {worthOf(line)}
      </Text>
    </View>
  </ChoiceBox>
)

interface CountedLineProps {
  line: PrimaryLine
  count: number
  max: number
  onCount: (count: number) => void
}

function CountedLine({ line, count, max, onCount }: CountedLineProps) {
  const text = tg(line.text)
  return (
    <ChoiceBox on={count > 0}>
      <View style={styles.line}>
        <View style={styles.text}>
          <Text variant="bodySm">{line.cumulative ? `+ ${text}` : text}</Text>
          <Text variant="mono" tone="accent">
            {worthOf(line)}
          </Text>
        </View>
        <Stepper small value={count} min={0} max={max} name={text} onChange={onCount} />
      </View>
    </ChoiceBox>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.one + 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flex: 1, minWidth: 0 },
}))
