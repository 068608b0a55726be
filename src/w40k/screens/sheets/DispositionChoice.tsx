import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { useWayToPage } from '@/ui/wayTo'
import type { Disposition } from '@/w40k/data/missions'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import { DispositionChips, dispositionsOf } from '../editor/DispositionChips'

/** The dispositions that the player may choose at the table. */
const battleSheetDispositions = (roster: Roster): Disposition[] =>
  roster.tournament || rosterPatrol(roster) ? [] : dispositionsOf(roster)

export function DispositionChoice({ roster }: { roster: Roster }) {
  const wayTo = useWayToPage()
  const offered = battleSheetDispositions(roster)
  if (!offered.length) return null
  return (
    <Panel title={tr('Force Disposition')}>
      <View style={styles.choice}>
        <DispositionChips id={roster.id} offered={offered} />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Primary Missions')}
          {...wayTo('roster/missions', { id: roster.id })}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ choice: { gap: Spacing.three } }))
