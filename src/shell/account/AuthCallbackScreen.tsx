import { useRouter } from 'expo-router'
import { useRef } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { isSignInWindow } from '@/account/socialSignIn'
import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import { linkThatOpenedApp } from '@/platform/browserSignIn'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'

async function completeSignIn(): Promise<void> {
  if ((await backend.auth.getSession()).data.session) return
  const link = await linkThatOpenedApp()
  const code = link && new URL(link).searchParams.get('code')
  if (code) await backend.auth.exchangeCodeForSession(code)
}

/** Completes a browser sign-in whose link has opened the app, and goes on to the account. */
export function AuthCallbackScreen() {
  const router = useRouter()
  const begun = useRef(false)
  const open = useRef(true)
  usePageEffect(() => {
    open.current = true
    if (!begun.current && !isSignInWindow) {
      begun.current = true
      void completeSignIn()
        .catch(() => {})
        .then(() => {
          if (open.current) router.dismissTo('/account')
        })
    }
    return () => {
      open.current = false
    }
  }, [router])
  return (
    <Screen scroll={false}>
      <View style={styles.centre}>
        <ActivityIndicator color={Palette.textSecondary} />
        <Text variant="bodySm" tone="secondary" style={styles.caption}>
          {tr('Signing you in…')}
        </Text>
      </View>
    </Screen>
  )
}

const styles = themedSheet(() => ({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.three },
  caption: { textAlign: 'center' },
}))
