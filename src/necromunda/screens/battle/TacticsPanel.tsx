/*
 * Lists the tactics of the battle, each with a button that marks it as played or takes that back.
 * The press toggles the tactic in the stored battle, and the list comes back as a prop with the
 * round filled in or removed. Without tactics the panel isn't rendered.
 */
import { memo } from 'react'
import { ReminderList } from '@/battle/ReminderList'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Panel } from '@/ui/Panel'
import { toggleTactic } from '../../battle/rounds'
import { gangs } from '../../lists/gangs'
import type { BattleTactic } from '../../lists/records'

/** The tactics that were taken into the battle. */
export const TacticsPanel = memo(function TacticsPanel({ tactics = [] }: { tactics?: BattleTactic[] }) {
  useFactionTheme()
  if (!tactics.length) return null
  return (
    <Panel title={tr('Gang Tactics')}>
      <ReminderList
        empty=""
        rows={tactics.map(({ name, note, played }, at) => ({
          key: String(at),
          name,
          line: note ?? '',
          more: played === undefined ? undefined : tr('Played in round {n}', { n: played }),
          spent: played !== undefined,
          action: {
            label: played === undefined ? tr('PLAYED IT') : tr('UNDO'),
            framed: true,
            // Toggles by name, whereas the row's key is its position, so rows stay distinct even
            // if two tactics share a name.
            onPress: () => gangs.editBattle((battle) => toggleTactic(battle, name)),
          },
        }))}
      />
    </Panel>
  )
})
