/*
 * Compares a roster's operatives with the composition limits of its team and shows the result as a
 * panel. The team's limits are first adjusted for the roster's equipment, then `composition`
 * counts the operatives against them. Its result feeds the tag in the header, one row per limit
 * with a note where the limit was changed, and a list of problems in words.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { limitName, limitWords } from '../../data/game'
import type { KTTeam } from '../../data/records'
import {
  composition,
  type KTComposition,
  type KTCompositionLine,
  withEquipmentLimits,
} from '../../lists/composition'
import type { KTRosterOp } from '../../lists/records'

/** The ways in which a roster breaks the limits, as text. */
function problemsOf({ overOperative, overOption, underOperative, checks }: KTComposition): string[] {
  // Shared by operatives, options and failed checks with a maximum: a count of 3 with a maximum of
  // 2 gives "3 taken, 2 allowed" after the name.
  const over = ({ name, count, max }: { name: string; count: number; max: number }) =>
    tr('{name}: {n} taken, {max} allowed.', { name, n: count, max })
  // Excesses come first, then shortages, then failed checks. A check without a maximum is a
  // requirement, so its text says which operative needs what instead of giving numbers.
  return [
    ...[...overOperative, ...overOption].map(over),
    ...underOperative.map(({ name, count, min }) =>
      tr('{name}: {n} taken, at least {min} needed.', { name, n: count, min }),
    ),
    ...checks
      .filter(({ ok }) => !ok)
      .map(({ label, count, max, op = '' }) =>
        max === undefined
          ? tr('{op} needs {name} in the team.', { op, name: label })
          : over({ name: label, count, max }),
      ),
  ]
}

/** Explains why a limit differs from the one on the team's page. */
const Change = ({ usual, changedBy = [], ...line }: KTCompositionLine) =>
  usual && (
    <Text variant="caption" tone="muted">
      {tr('{limit} instead of {usual} with {names}', {
        limit: limitWords(line),
        usual: limitWords(usual),
        names: changedBy.map(limitName).join(' + '),
      })}
    </Text>
  )

interface CompositionPanelProps {
  team: KTTeam
  ops: KTRosterOp[]
  equipment: readonly string[]
}

/** Shows whether the operatives make up a team that the rules allow. */
export const CompositionPanel = memo(function CompositionPanel(props: CompositionPanelProps) {
  // The result isn't used. As `memo` skips renders with equal props, the hook is what lets a theme
  // change reach the panel.
  useFactionTheme()
  const { team, ops, equipment } = props
  // The equipment has to be applied before counting, because it can change the limits that the
  // operatives are measured against.
  const state = composition(withEquipmentLimits(team, equipment), ops)
  // If the limits aren't known, a sentence replaces the rows and the header has no tag, since `ok`
  // would say nothing then. Problems are listed in either case.
  const { known, ok, lines } = state
  return (
    <Panel
      title={tr('Composition')}
      headerRight={
        known && (
          <Tag small label={ok ? tr('READY') : tr('CHECK')} color={ok ? Palette.success : Palette.warning} />
        )
      }
    >
      <View style={styles.column}>
        {known ? (
          lines.map((line) => (
            <View key={line.label}>
              <View style={styles.line}>
                <Text numberOfLines={1} style={styles.name}>
                  {limitName(line.label)}
                </Text>
                <Text tone={line.ok ? 'muted' : 'warning'}>
                  {tr('{n} of {limit}', { n: line.count, limit: limitWords(line) })}
                </Text>
              </View>
              <Change {...line} />
            </View>
          ))
        ) : (
          <Text variant="bodySm" tone="secondary">
            {tr(
              'Quorvel has no composition limits for this team: its rules say how many of each operative it takes.',
            )}
          </Text>
        )}
        {problemsOf(state).map((problem) => (
          <Text key={problem} variant="bodySm" tone="warning">
            {problem}
          </Text>
        ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
}))
