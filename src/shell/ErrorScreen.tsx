import { type ErrorBoundaryProps, router } from 'expo-router'
import { useEffect } from 'react'
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native'
import { recordCrash } from '@/app-services/crashLog'
import { tr } from '@/i18n/tr'
import { updateId } from '@/platform/environment'
import { homeOf, lastSystem, resetLaunchDecision } from '@/prefs/gameSystems'

function describe(error: unknown): { message: string; stack: string } {
  const thrown = error as { message?: unknown; stack?: unknown } | null | undefined
  const stack = typeof thrown?.stack === 'string' ? thrown.stack.split('\n').slice(1, 9).join('\n') : ''
  return { message: String(thrown?.message ?? error ?? 'unknown error'), stack }
}

/**
 * Shown in place of the whole app when rendering fails. It is outside every provider, so its colours and sizes are
 * fixed and it uses no font of ours.
 */
export function ErrorScreen({ error, retry }: ErrorBoundaryProps) {
  useEffect(() => recordCrash('root-boundary', error), [error])
  const { message, stack } = describe(error)
  const update = updateId()

  const tryAgain = () => {
    resetLaunchDecision()
    void retry()
  }
  const backToHq = () => {
    try {
      // Leave the route that failed before the app renders again.
      router.replace(homeOf(lastSystem()))
    } catch {}
    tryAgain()
  }

  return (
    <View style={styles.page}>
      <Text style={styles.title}>{tr('Something went wrong')}</Text>
      <Text style={styles.text}>
        {tr(
          'The screen hit an unexpected error, but your lists and battle log are safe. Try again, or head back to HQ. If you can, screenshot this screen.',
        )}
      </Text>
      <ScrollView style={styles.box} contentContainerStyle={styles.boxContent}>
        <Text style={styles.message}>{message}</Text>
        {stack ? <Text style={styles.stack}>{stack}</Text> : null}
        <Text style={styles.build}>{update ? `update ${update.slice(0, 8)}` : 'dev / embedded build'}</Text>
      </ScrollView>
      <Pressable accessibilityRole="button" onPress={tryAgain} style={styles.button}>
        <Text style={styles.buttonLabel}>{tr('Try again')}</Text>
      </Pressable>
      <Pressable accessibilityRole="link" onPress={backToHq} hitSlop={12}>
        <Text style={styles.link}>{tr('Back to HQ')}</Text>
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: '#0b0e12',
  },
  title: { color: '#E8EEF6', fontSize: 20, fontWeight: 'bold' },
  text: { color: '#9aa4b0', fontSize: 14, textAlign: 'center', maxWidth: 460 },
  box: { maxHeight: 180, flexGrow: 0, alignSelf: 'stretch', backgroundColor: '#11161d', borderRadius: 8 },
  boxContent: { padding: 12, gap: 8 },
  message: { color: '#e0707a', fontSize: 13, fontFamily: 'monospace' },
  stack: { color: '#7d8794', fontSize: 11, fontFamily: 'monospace' },
  build: { color: '#9aa4b0', fontSize: 11 },
  button: { backgroundColor: '#37C6E8', borderRadius: 8, paddingHorizontal: 24, paddingVertical: 12 },
  buttonLabel: { color: '#04121a', fontWeight: 'bold' },
  link: { color: '#9aa4b0', fontSize: 15 },
})
