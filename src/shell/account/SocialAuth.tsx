/*
 * Shows a divider and one outlined button for each outside sign-in provider that the backend
 * offers. When the page effect runs, the backend's answer filters the provider table into
 * `offered`, which decides what is drawn. Pressing a button runs that provider's `signIn` and
 * passes the error in its result, if there is one, to the notice below. While `connecting` holds
 * an id, the buttons of both providers are disabled, so a second sign-in can't be started from
 * here.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { signInWithGoogle, signInWithProvider } from '@/account/socialSignIn'
import { fetchProviderAvailability } from '@/backend/client'
import { tr, trk } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'

const PROVIDERS = [
  { id: 'google', label: trk('Continue with Google'), colour: '#4285F4', signIn: signInWithGoogle },
  {
    id: 'discord',
    label: trk('Continue with Discord'),
    colour: '#5865F2',
    signIn: () => signInWithProvider('discord'),
  },
]

export function SocialAuth() {
  const [connecting, setConnecting] = useState<string>()
  const [error, setError] = useState<string>()
  const [offered, setOffered] = useState<typeof PROVIDERS>([])
  usePageEffect(() => {
    fetchProviderAvailability().then(
      (isOffered) => setOffered(PROVIDERS.filter(({ id }) => isOffered(id))),
      // If there is no answer, show all providers: when pressed, they report that the server can't be reached.
      () => setOffered(PROVIDERS),
    )
  }, [])
  // Until the answer arrives the list is empty, so neither the divider nor the notice appears
  // without a button to go with it.
  if (!offered.length) return null
  return (
    <View style={styles.block}>
      <View style={styles.divider}>
        <View style={styles.line} />
        <Text variant="caption" tone="muted">
          {tr('or continue with')}
        </Text>
        <View style={styles.line} />
      </View>
      {offered.map(({ id, label, colour, signIn }) => (
        <AccentButton
          key={id}
          title={connecting === id ? tr('Connecting…') : tr(label)}
          variant="outline"
          accentColor={colour}
          fullWidth
          disabled={connecting !== undefined}
          onPress={async () => {
            setConnecting(id)
            // Clears the message of an earlier attempt, so that it doesn't stay visible while this
            // one is running.
            setError(undefined)
            const result = await signIn()
            setConnecting(undefined)
            setError(result.error)
          }}
        />
      ))}
      <Notice text={error} tone="danger" />
    </View>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.three },
  divider: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  line: { flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: Palette.lineStrong },
}))
