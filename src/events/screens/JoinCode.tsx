import { View } from 'react-native'
import { eventJoinUrl } from '@/events/codes'
import { Spacing, themedSheet } from '@/theme/tokens'
import { SafeQRCode } from '@/ui/QrCode'
import { Text } from '@/ui/Text'

const CODE_SIZE = 232

/** The event's code, to be read out, scanned or sent to players. */
export function JoinCode({ code }: { code: string }) {
  const link = eventJoinUrl(code)
  return (
    <View style={styles.code}>
      <Text variant="hero" selectable>
        {code}
      </Text>
      <SafeQRCode value={link} size={CODE_SIZE} tooLong={link} />
      <Text variant="bodySm" tone="muted" selectable style={styles.link}>
        {link}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  code: { alignItems: 'center', gap: Spacing.three, paddingVertical: Spacing.two },
  // Makes a long address wrap.
  link: { maxWidth: '100%', textAlign: 'center' },
}))
