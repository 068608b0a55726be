/*
 * Turns an attack result into text with two decimals, once as three headline figures for the
 * sticky summary and once as a full table with notes. Both follow the same `vehicle` flag, which
 * swaps wounds, damage and slain models for glances, penetrations and hull points. Callers must
 * pass the same flag to both, or the bar and the table will describe different outcomes.
 */
import { View } from 'react-native'
import { tr, trc, withLocalDecimals } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { HH3AttackResult } from '../../threat/resolver'

/**
 * Rounds before localising, so 1.6667 becomes 1.67 and a whole 2 is shown as 2.00, with the
 * decimal sign left to the language.
 */
export const twoDecimals = (value: number) => withLocalDecimals(value.toFixed(2))

export function summaryOf(result: HH3AttackResult, vehicle: boolean) {
  const figures: [string, number][] = vehicle
    ? [
        [tr('Glances'), result.glances],
        [tr('Pens'), result.penetrations],
        [tr('Hull Points'), result.hullPoints],
      ]
    : [
        [tr('Unsaved'), result.unsaved],
        [tr('Damage'), result.damage],
        [tr('Slain'), result.slain],
      ]
  return figures.map(([label, value]) => ({ label, value: twoDecimals(value) }))
}

interface ResultPanelProps {
  result: HH3AttackResult
  vehicle: boolean
  title: string
}

/** The attack step by step; the last row shows the outcome. */
export function ResultPanel({ result, vehicle, title }: ResultPanelProps) {
  // The order carries meaning: each row follows the previous step of the attack, and the last one
  // is emphasised as the outcome. The labels double as React keys, so they must differ within the
  // table. The cast is needed because TypeScript widens the nested literals to arrays of mixed
  // values rather than pairs.
  const rows: [string, number][] = [
    [tr('Attacks'), result.attacks],
    [tr('Hits'), result.hits],
    ...((vehicle
      ? [
          [tr('Glancing Hits'), result.glances],
          [tr('Penetrating Hits'), result.penetrations],
          [tr('Hull Points'), result.hullPoints],
        ]
      : [
          [trc('result', 'Wounds'), result.wounds],
          [tr('Unsaved'), result.unsaved],
          [tr('Damage'), result.damage],
          [tr('Models Slain'), result.slain],
        ]) as [string, number][]),
  ]
  return (
    <Panel accent elevated>
      <View style={rowStyles.column}>
        <Text variant="subheading">{title}</Text>
        <View>
          {rows.map(([label, value], at) => {
            const last = at === rows.length - 1
            return (
              <View key={label} style={rowStyles.row}>
                <Text tone={last ? 'primary' : 'secondary'} style={rowStyles.name}>
                  {label}
                </Text>
                <Text variant={last ? 'stat' : 'mono'} tone={last ? 'primary' : 'secondary'}>
                  {twoDecimals(value)}
                </Text>
              </View>
            )
          })}
        </View>
        {result.notes.map((note) => (
          <Text key={note} variant="caption" tone="muted">
            {`· ${note}`}
          </Text>
        ))}
      </View>
    </Panel>
  )
}
