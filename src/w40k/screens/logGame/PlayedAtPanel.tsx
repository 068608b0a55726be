import { useState } from 'react'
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

export function PlayedAtPanel() {
  const { form, change } = useForm()
  return (
    <FormPanel title={tr('Played At')}>
      <PlayedAtField value={form.place} onChange={(place) => change({ place })} />
    </FormPanel>
  )
}

interface PlayedAtFieldProps {
  value: PlayedAt
  onChange: (value: PlayedAt) => void
}

/** Where a game was played. */
export function PlayedAtField({ value, onChange }: PlayedAtFieldProps) {
  const [typed, setTyped] = useState('')
  const choose = (venueName: string | undefined) => {
    setTyped('')
    onChange({ ...value, venueName })
  }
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
        onChangeText={setTyped}
        // What was typed counts, also when the player goes on without a word.
        onBlur={() => place && choose(place)}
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
