/*
 * Offers the choice of a force disposition for a roster, and draws nothing where there is none to
 * make.
 */
import type { Disposition } from '@/battle/missions'
import { tr } from '@/i18n/tr'
import { rosterPatrol } from '@/rosters/formats/patrolLists'
import type { Roster } from '@/rosters/records'
import { Panel } from '@/ui/Panel'
import { DispositionChips, dispositionsOf } from '../editor/DispositionChips'

/** The dispositions that the player may choose at the table. */
export const battleSheetDispositions = (roster: Roster): Disposition[] =>
  roster.tournament || rosterPatrol(roster) ? [] : dispositionsOf(roster)

export function DispositionChoice({ roster }: { roster: Roster }) {
  const offered = battleSheetDispositions(roster)
  // Tournament and patrol rosters end here with an empty list, so that no panel with a bare title
  // is left.
  if (!offered.length) return null
  return (
    <Panel title={tr('Force Disposition')}>
      <DispositionChips id={roster.id} offered={offered} />
    </Panel>
  )
}
