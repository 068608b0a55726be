/*
 * Draws the editor's whole-list dialogs: the leave warning, rename, game size and colour. The
 * parent owns the controller; SheetHost passes `draw` a dialog key with a visible flag, and the
 * dialogs get the controller's own `close`. Renames and colours are written to the rosters store
 * by list id, and the leave prompt hands its decision back to the parent.
 */
import { tr } from '@/i18n/tr'
import { RenameDialog } from '@/lists/RenameDialog'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { type SheetController, SheetHost } from '@/ui/sheetController'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster, ValidationIssue } from '@/w40k/lists/records'
import { GameSizeDialog } from './GameSizeDialog'
import { LeavePrompt } from './LeavePrompt'
import { ListColourSheet } from './ListColourSheet'

export type EditorDialog = 'rename' | 'colour' | 'size' | 'leave'

interface EditorDialogsProps {
  roster: Roster
  of: SheetController<EditorDialog>
  blockers: readonly ValidationIssue[]
  onLeave: () => void
  onUnit: (uid: string) => void
}

/** The dialogs about the list as a whole, one at a time. */
export function EditorDialogs({ roster, of: dialogs, blockers, onLeave, onUnit }: EditorDialogsProps) {
  const { id, name, factionId, factionName, colour } = roster
  const { setFaction } = useFactionTheme()
  const { renameRoster, setRosterColour } = useRosters((state) => ({
    renameRoster: state.renameRoster,
    setRosterColour: state.setRosterColour,
  }))
  const onClose = dialogs.close
  // Has one case for each key of `EditorDialog` and no default, so a key added to the union needs
  // a case here too, or nothing is drawn for it.
  const draw = (dialog: EditorDialog, visible: boolean) => {
    switch (dialog) {
      case 'leave':
        return (
          <LeavePrompt
            visible={visible}
            blockers={blockers}
            onClose={onClose}
            onLeave={() => {
              // The prompt closes before the parent acts, so it isn't left open over whatever the
              // parent shows next.
              onClose()
              onLeave()
            }}
            onUnit={(uid) => {
              onClose()
              onUnit(uid)
            }}
          />
        )
      case 'rename':
        return (
          <RenameDialog
            visible={visible}
            eyebrow={tr('LIST')}
            title={tr('Rename List')}
            label={tr('List name')}
            name={name}
            onClose={onClose}
            onRename={(next) => renameRoster(id, next)}
          />
        )
      case 'size':
        return <GameSizeDialog id={id} visible={visible} onClose={onClose} />
      case 'colour':
        return (
          <ListColourSheet
            visible={visible}
            listName={name}
            factionId={factionId}
            factionName={factionName}
            current={colour}
            onPick={(next) => {
              setRosterColour(id, next)
              // The store call changes only the saved list, so the theme is told as well. Here
              // `next` is undefined when the player goes back to the faction's colour.
              setFaction(factionId, next)
            }}
            onClose={onClose}
          />
        )
    }
  }
  return <SheetHost of={dialogs}>{draw}</SheetHost>
}
