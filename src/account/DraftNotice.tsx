import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { Draft } from './useDraft'

const askFirst = (startAnew: () => void) =>
  confirm({
    title: tr('Start Over?'),
    message: tr('This clears what you entered.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Start Over'), style: 'destructive', onPress: startAnew },
    ],
  })

/** Shown above a form that was restored with unsaved entries. */
export const DraftNotice = ({
  of: { begun, startAnew },
}: {
  of: Pick<Draft<object>, 'begun' | 'startAnew'>
}) =>
  begun && (
    <View style={rowStyles.row}>
      <Text variant="bodySm" tone="secondary" style={rowStyles.name}>
        {tr('You filled this in earlier, but didn’t finish.')}
      </Text>
      <AccentButton
        size="sm"
        variant="outline"
        title={tr('Start Over')}
        onPress={() => askFirst(startAnew)}
      />
    </View>
  )
