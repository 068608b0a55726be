import { tr } from '@/i18n/tr'
import { themedSheet } from '@/theme/tokens'
import { type HoldHandlers, Panel } from './Panel'
import { Text } from './Text'
import { TextField } from './TextField'
import { useSaveOnLeaving, useTypedText } from './typedText'

interface NotesPanelProps {
  /** “Unit Notes” by default. */
  title?: string
  notes?: string
  /** Identifies what the notes belong to. */
  owner: string
  locked: boolean
  /** Shown if there are no notes and none can be written. */
  lockedEmpty: string
  placeholder: string
  /** Called without a text to remove the notes. */
  onSave: (notes: string | undefined) => void
  hold?: HoldHandlers
}

/**
 * A player's own notes. Each owner has its own field, which saves the typed text before another owner's field replaces
 * it.
 */
export const NotesPanel = (props: NotesPanelProps) => <OwnersNotes key={props.owner} {...props} />

function OwnersNotes(props: NotesPanelProps) {
  const { title = tr('Unit Notes'), notes, locked, lockedEmpty, placeholder, onSave, hold } = props
  const { typed, setTyped, latest, held } = useTypedText(notes)

  const save = (pausing = false) => {
    if (latest.current === held.current) return
    const text = latest.current.trim()
    if (!pausing) setTyped(text)
    if (text !== held.current) onSave(text || undefined)
  }
  useSaveOnLeaving(save, typed)

  return (
    <Panel title={title} hold={hold}>
      {locked ? (
        <Text variant="bodySm" tone={notes ? 'secondary' : 'muted'}>
          {notes || lockedEmpty}
        </Text>
      ) : (
        <TextField
          accessibilityLabel={title}
          placeholder={placeholder}
          multiline
          textAlignVertical="top"
          value={typed}
          onChangeText={setTyped}
          onBlur={() => save()}
          style={styles.notes}
        />
      )}
    </Panel>
  )
}

const styles = themedSheet(() => ({ notes: { minHeight: 96, fontSize: 14, lineHeight: 20 } }))
