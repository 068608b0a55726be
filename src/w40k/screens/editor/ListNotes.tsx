import { memo } from 'react'
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { NotesPanel } from '@/ui/NotesPanel'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** The player's notes about the list. */
export const ListNotes = memo(function ListNotes({ id }: { id: string }) {
  const { notes, locked, setNotes } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      notes: roster?.notes,
      locked: roster !== undefined && isLocked(roster),
      setNotes: state.setNotes,
    }
  })
  return (
    <NotesPanel
      title={tr('List Notes')}
      notes={notes}
      owner={id}
      locked={locked}
      lockedEmpty={tr('No notes. Unlock the list to write some.')}
      placeholder={tr('Links, reminders, anything you want to keep with this list.')}
      onSave={(text) => setNotes(id, text ?? '')}
    />
  )
})
