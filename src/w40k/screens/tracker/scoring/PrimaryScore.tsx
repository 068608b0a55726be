/*
 * Shows a side's primary mission in the viewed round, below a heading with the points of the whole
 * battle. Its numbers come from `usePrimaryMission`, which the entry sheet uses too, so both
 * agree. Pressing the row asks the shared sheet controller for the `primary` sheet of this side.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { SideScoringProps } from '../view'
import { usePrimaryMission } from './PrimarySheet'
import { ScoreRow } from './ScoreRow'
import { useScoringSheets } from './ScoringSheetsProvider'

/** A side's points from its primary mission in the round. */
export function PrimaryScore({ side, view, editable }: SideScoringProps) {
  const sheets = useScoringSheets()
  // `vp` belongs to the viewed round, `total` and `most` to the battle: "+5 VP" can stand below
  // "20 / 45".
  const { name, total, vp, form, most } = usePrimaryMission({ side, round: view.viewed })
  return (
    <View style={styles.part}>
      <View style={styles.head}>
        <Text variant="label" tone="muted">
          {tr('Primary')}
        </Text>
        <Text variant="caption" tone="muted">
          {`${total} / ${most}`}
        </Text>
      </View>
      <ScoreRow
        name={name}
        sub={form && tr('How it scores')}
        vp={vp}
        way={editable ? sheets.way({ kind: 'primary', side }) : undefined}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.one },
  head: { flexDirection: 'row', justifyContent: 'space-between' },
}))
