import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { PromptCard } from './PromptCard'

/** Says which lists were changed on two devices independently, so that there are now two versions of each. */
export function ListConflictNotice() {
  const names = useRosters((state) => state.rostersSetApart)
  const acknowledge = useRosters((state) => state.ackRostersSetApart)
  return (
    <PromptCard visible={names.length > 0} onRequestClose={acknowledge}>
      <SheetHeader
        eyebrow={tr('YOUR DEVICES')}
        title={tr('Changed On Two Devices')}
        caption={trn(
          names.length,
          'Two of your devices changed the same list, or one of them deleted it. The newest change counts, unless the list was handed in to an event: then it stays as it was. The other version is kept as a list of its own:',
          'Two of your devices changed the same lists, or one of them deleted them. The newest changes count, except for lists handed in to an event, which stay as they were. The other versions are kept as lists of their own:',
        )}
      />
      <View style={styles.names}>
        {names.map((name, index) => (
          <Text key={index}>{name}</Text>
        ))}
      </View>
      <AccentButton fullWidth title={tr('Got It')} onPress={acknowledge} />
    </PromptCard>
  )
}

const styles = themedSheet(() => ({
  names: { gap: Spacing.one },
}))
