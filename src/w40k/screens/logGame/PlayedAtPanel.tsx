/*
 * Asks where the game was played, with a chip for a virtual game and a field for any other name.
 * The form holds the chosen place and, apart from it, the text typed so far. Typing changes only
 * the text; confirming it or pressing a chip sets the place and empties the text. Once the place
 * has a name, the field gives way to that name and a chip that clears it.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import type { PlayedAt } from '@/w40k/battle/log/gameForm'
import { FormPanel } from '../shared/FormPanel'
import { useForm } from './useForm'

const LONGEST_PLACE = 80

/**
 * Place and typed text change together, so old text doesn't reappear in the field when the place
 * is cleared.
 */
export function PlayedAtPanel() {
  const { form, change } = useForm()
  return (
    <FormPanel title={tr('Played At')}>
      <PlayedAtField
        value={form.place}
        onChange={(place) => change({ place, typedPlace: '' })}
        typed={form.typedPlace}
        onType={(typedPlace) => change({ typedPlace })}
      />
    </FormPanel>
  )
}

interface PlayedAtFieldProps {
  value: PlayedAt
  onChange: (value: PlayedAt) => void
  /** The form keeps it, since it can be saved while the field is still being typed in. */
  typed: string
  onType: (typed: string) => void
}

/** Where a game was played. */
function PlayedAtField({ value, onChange, typed, onType }: PlayedAtFieldProps) {
  // Replaces the name and keeps the other parts of `value`. Passing `undefined` brings the text
  // field back.
  const choose = (venueName: string | undefined) => onChange({ ...value, venueName })
  // Trimmed, so that spaces alone count as nothing and pressing Done on them chooses no place.
  const place = typed.trim()
  if (value.venueName !== undefined)
    return (
      <View style={styles.chips}>
        <Chip small on label={value.venueName.toUpperCase()} onPress={() => {}} />
        <Chip small on={false} label={tr('CLEAR')} onPress={() => choose(undefined)} />
      </View>
    )
  return (
    <>
      <View style={styles.chips}>
        <Chip small on={false} label={tr('VIRTUAL')} onPress={() => choose(tr('Virtual'))} />
      </View>
      <TextField
        accessibilityLabel={tr('Store, club or table (optional)')}
        placeholder={tr('Store, club or table (optional)')}
        maxLength={LONGEST_PLACE}
        returnKeyType="done"
        value={typed}
        onChangeText={onType}
        onSubmitEditing={() => place && choose(place)}
      />
      {place.length > 1 && (
        <Text variant="caption" color={Palette.textMuted}>
          {tr('Done keeps the name as typed.')}
        </Text>
      )}
    </>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
