/*
 * Shows the notes of a unit in a list and hands edits to the roster store.
 */
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { NotesPanel } from '@/ui/NotesPanel'
import type { HoldHandlers } from '@/ui/Panel'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { RosterUnit } from '@/w40k/lists/records'
import type { SectionProps } from './sheet'

/**
 * Notes are kept on the list's unit, so a sheet without a list or unit shows no panel.
 */
export const NotesSection = ({ sheet: { list, listUnit }, hold }: SectionProps) =>
  list && listUnit ? (
    <UnitNotesPanel rosterId={list.id} unit={listUnit} locked={isLocked(list)} hold={hold} />
  ) : null

interface UnitNotesPanelProps {
  rosterId: string
  unit: RosterUnit
  locked: boolean
  hold?: HoldHandlers
}

/** The player's notes about one unit of a list. */
export function UnitNotesPanel({ rosterId, unit, locked, hold }: UnitNotesPanelProps) {
  // Saving sends the notes field alone, and the list's id and the unit's uid decide which unit
  // receives it.
  const updateUnit = useRosters((state) => state.updateUnit)
  return (
    <NotesPanel
      notes={unit.notes}
      owner={unit.uid}
      locked={locked}
      lockedEmpty={tr('No notes. Unlock the list to write some.')}
      placeholder={tr('Crusade honours, battle scars, reminders for this unit.')}
      onSave={(notes) => updateUnit(rosterId, unit.uid, { notes })}
      hold={hold}
    />
  )
}
