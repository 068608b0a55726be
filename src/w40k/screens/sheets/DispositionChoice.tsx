import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import type { Disposition } from '@/w40k/data/missions'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import { DispositionChips, dispositionsOf } from '../editor/DispositionChips'

/** The dispositions that the player may choose at the table. */
const battleSheetDispositions = (roster: Roster): Disposition[] =>
  roster.tournament || rosterPatrol(roster) ? [] : dispositionsOf(roster)

export function DispositionChoice({ roster }: { roster: Roster }) {
  const offered = battleSheetDispositions(roster)
  if (!offered.length) return null
  return (
    <Panel title={tr('Force Disposition')}>
      <DispositionChips id={roster.id} offered={offered} />
    </Panel>
  )
}
