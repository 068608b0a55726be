import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { type GameNotes, gameNotesPatch } from './notesPatch'
import { Panel, type PanelProps } from './Panel'
import { TextField } from './TextField'
import { useSaveOnLeaving, useTypedText } from './typedText'

const NAME_MAX = 60

interface BattleNotesPanelProps extends GameNotes, Pick<PanelProps, 'accentColor' | 'style'> {
  /** Called with the changed fields only; a field without a value is to be removed. */
  onSave: (patch: GameNotes) => void
}

/** The name and the notes of a logged game, saved when the player leaves a field, the page or the app. */
export function BattleNotesPanel({ title, notes, onSave, ...panel }: BattleNotesPanelProps) {
  const name = useTypedText(title)
  const text = useTypedText(notes)

  const save = (pausing = false) => {
    const typed = { title: name.latest.current, notes: text.latest.current }
    const patch = gameNotesPatch(typed, { title: name.held.current, notes: text.held.current })
    for (const field of [name, text]) {
      const last = field.latest.current.trim()
      if (patch) field.held.current = last
      if (!pausing) field.setTyped(last)
    }
    if (patch) onSave(patch)
  }
  useSaveOnLeaving(save, text.typed)

  return (
    <Panel title={tr('Name and Notes')} {...panel}>
      <View style={styles.fields}>
        <TextField
          accessibilityLabel={tr('Name this game')}
          placeholder={tr('Name this game')}
          maxLength={NAME_MAX}
          value={name.typed}
          onChangeText={name.setTyped}
          onBlur={() => save()}
        />
        <TextField
          accessibilityLabel={tr('Game notes')}
          placeholder={tr('What happened, what to try next time.')}
          multiline
          textAlignVertical="top"
          value={text.typed}
          onChangeText={text.setTyped}
          onBlur={() => save()}
          style={styles.notes}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  fields: { gap: Spacing.two },
  notes: { minHeight: 96, fontSize: 14, lineHeight: 20 },
}))
