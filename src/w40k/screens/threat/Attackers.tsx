/*
 * Lists the attackers with one figure each, for a metric that the player picks above the rows. The
 * metric is the only state held here; the rows, the selection and the combined result belong to
 * the parent, which is told about taps through callbacks. An extra row for the combined attack
 * appears once there is a result for it, and joins the same radio group, so one choice covers
 * single attackers and the total.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { AttackerRow, AttackerRowButton } from '@/ui/simulator/AttackerRow'
import type { JointAttackResult, ThreatRun } from '@/w40k/threat/run'
import { attackMetricValue, COMPARED_METRICS, type ComparedMetric } from './texts'

/**
 * What one row needs to be drawn; its position in the list serves as its identity.
 */
export interface AttackerView {
  /** Name as in the game data; undefined while no unit is chosen. */
  name?: string
  accent: string
  /**
   * While this is null, the row is muted and shows no figure.
   */
  run: ThreatRun | null
}

interface AttackersProps {
  rows: readonly AttackerView[]
  together: JointAttackResult | null
  /**
   * Index into rows, counted from 0. It isn't highlighted while togetherOn is set, so that just
   * one radio row looks selected.
   */
  editing: number
  /** Whether the page shows the combined result of all attackers. */
  togetherOn: boolean
  /**
   * Gets the index, not the number on show: tapping the row numbered 2 calls onEdit(1). The same
   * holds for onRemove.
   */
  onEdit: (at: number) => void
  onRemove: (at: number) => void
  onTogether: () => void
}

/** Compares several attackers against the same target. */
export function Attackers(props: AttackersProps) {
  const { rows, together, editing, togetherOn, onEdit, onRemove, onTogether } = props
  const { accent } = useFactionTheme().faction
  // Changing the metric recalculates no attack; it only picks another value out of the results
  // already at hand.
  const [metric, setMetric] = useState<ComparedMetric>('damage')
  // Rows are keyed by index, so after a removal the later attackers move up into the elements of
  // those before them.
  return (
    <Panel title={tr('Attackers')}>
      <View style={styles.column}>
        <View accessibilityRole="radiogroup" style={styles.metrics}>
          {COMPARED_METRICS.map(({ key, label }) => (
            <Pill
              key={key}
              role="radio"
              label={tr(label)}
              on={key === metric}
              onPress={() => setMetric(key)}
            />
          ))}
        </View>
        <View accessibilityRole="radiogroup">
          {rows.map((row, at) => {
            // Also names the row in the label of its remove button, so a row without a unit reads
            // "Choose a Unit" there too.
            const label = row.name === undefined ? tr('Choose a Unit') : tg(row.name)
            return (
              <AttackerRow
                key={at}
                number={at + 1}
                label={label}
                accent={row.accent}
                selected={at === editing && !togetherOn}
                muted={!row.run}
                share={0}
                {...(row.run && attackMetricValue(metric, row.run.result))}
                onPress={() => onEdit(at)}
              >
                <AttackerRowButton
                  icon="close"
                  label={tr('Remove {name}', { name: label })}
                  onPress={() => onRemove(at)}
                />
              </AttackerRow>
            )
          })}
          {together && (
            <View style={styles.together}>
              <AttackerRow
                label={tr('All Together')}
                accent={accent}
                selected={togetherOn}
                {...attackMetricValue(metric, together.result)}
                onPress={onTogether}
              />
            </View>
          )}
        </View>
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  metrics: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  together: {
    marginTop: Spacing.one,
    paddingTop: Spacing.one,
    borderTopWidth: 1,
    borderColor: Palette.lineStrong,
  },
}))
