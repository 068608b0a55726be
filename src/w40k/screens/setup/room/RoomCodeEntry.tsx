import { useState } from 'react'
import { View } from 'react-native'
import { ROOM_CODE_LENGTH, tidyRoomCode } from '@/battle/roomCode'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { TextField } from '@/ui/TextField'
import { useRoomSheet } from './RoomProvider'

/**
 * Field for the code that another phone shows. `own` is this phone's code, which isn't accepted: nobody else would be
 * in that room.
 */
export function RoomCodeEntry({ own }: { own?: string }) {
  const { join } = useRoomSheet()
  const [typed, setTyped] = useState('')
  const isCode = typed.length === ROOM_CODE_LENGTH && typed !== own
  const enter = () => {
    if (isCode) join(typed)
  }
  return (
    <View style={styles.entry}>
      <View style={styles.field}>
        <TextField
          accessibilityLabel={tr('ROOM CODE')}
          placeholder={tr('ROOM CODE')}
          autoCapitalize="characters"
          autoCorrect={false}
          // No `maxLength`, since a pasted code may have spaces around it.
          value={typed}
          onChangeText={(text) => setTyped(tidyRoomCode(text).slice(0, ROOM_CODE_LENGTH))}
          returnKeyType="go"
          onSubmitEditing={enter}
        />
      </View>
      <AccentButton title={tr('Join')} disabled={!isCode} onPress={enter} />
    </View>
  )
}

const styles = themedSheet(() => ({
  entry: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  field: { flex: 1 },
}))
