import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { Draft } from './useDraft'

/** Stands over a form that came back with what was left in it. */
export const DraftNotice = ({
  of: { begun, startAnew },
}: {
  of: Pick<Draft<object>, 'begun' | 'startAnew'>
}) =>
  begun && (
    <View style={rowStyles.row}>
      <Text variant="bodySm" tone="secondary" style={rowStyles.name}>
        {tr('Begun earlier, and not saved yet.')}
      </Text>
      <AccentButton size="sm" variant="outline" title={tr('Start Anew')} onPress={startAnew} />
    </View>
  )
