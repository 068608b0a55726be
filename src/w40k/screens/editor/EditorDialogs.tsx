import { tr } from '@/i18n/tr'
import { RenameDialog } from '@/lists/RenameDialog'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster, ValidationIssue } from '@/w40k/lists/records'
import type { ShareDialog } from '../share/ShareDialogs'
import { GameSizeDialog } from './GameSizeDialog'
import { LeavePrompt } from './LeavePrompt'
import { ListColourSheet } from './ListColourSheet'

export type EditorDialog = 'rename' | 'colour' | 'size' | 'leave' | ShareDialog

interface EditorDialogsProps {
  roster: Roster
  open: EditorDialog | undefined
  blockers: readonly ValidationIssue[]
  onClose: () => void
  onLeave: () => void
  onUnit: (uid: string) => void
}

/** What the editor asks about the list as a whole; one at a time. */
export function EditorDialogs({ roster, open, blockers, onClose, onLeave, onUnit }: EditorDialogsProps) {
  const { id, name, factionId, factionName, colour } = roster
  const { setFaction } = useFactionTheme()
  const { renameRoster, setRosterColour } = useRosters((state) => ({
    renameRoster: state.renameRoster,
    setRosterColour: state.setRosterColour,
  }))
  return (
    <>
      <LeavePrompt
        visible={open === 'leave'}
        blockers={blockers}
        onClose={onClose}
        onLeave={() => {
          onClose()
          onLeave()
        }}
        onUnit={(uid) => {
          onClose()
          onUnit(uid)
        }}
      />
      <RenameDialog
        visible={open === 'rename'}
        eyebrow={tr('LIST')}
        title={tr('Rename List')}
        label={tr('List name')}
        name={name}
        onClose={onClose}
        onRename={(next) => renameRoster(id, next)}
      />
      <GameSizeDialog id={id} visible={open === 'size'} onClose={onClose} />
      <ListColourSheet
        visible={open === 'colour'}
        listName={name}
        factionId={factionId}
        factionName={factionName}
        current={colour}
        onPick={(next) => {
          setRosterColour(id, next)
          setFaction(factionId, next)
        }}
        onClose={onClose}
      />
    </>
  )
}
