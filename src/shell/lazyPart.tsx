import {
  type ComponentProps,
  type ComponentType,
  createElement,
  Fragment,
  type ReactNode,
  useEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { ActivityIndicator, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useMarkNetworkBusy } from '@/platform/networkIdle'
import { createSignal } from '@/platform/signal'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'

// biome-ignore lint/suspicious/noExplicitAny: each page has its own props
type AnyPage = ComponentType<any>
type Pages = Readonly<Record<string, AnyPage>>
type Frame = ComponentType<{ children: ReactNode }>

/** A group of pages whose code is in a separate script, so that the app can start without loading it. */
export interface LazyPart<P extends Pages = Pages> {
  /**
   * Fetches the script; after a failure, calling it again retries in the background. Never rejects: the pages
   * themselves report a failure.
   */
  fetch(): Promise<void>
  /** Names of the pages in the script; empty until the script has been loaded. */
  names(): string[]
  /** Runs the code of a page in advance, so that it opens faster the first time. */
  read(name: string): void
  /** The page or layout of this name, for its route. */
  page<Name extends keyof P>(name: Name): ComponentType<ComponentProps<P[Name]>>
}

/** Creates a group of pages that `load` fetches together. `Frame` wraps each page. */
export function lazyPart<P extends Pages>(load: () => Promise<P>, Frame: Frame = Fragment): LazyPart<P> {
  let pages: P | undefined
  let coming: Promise<void> | undefined
  let failed = false
  const changed = createSignal()

  function fetch(): Promise<void> {
    coming ??= load().then(
      (found) => {
        pages = found
        changed.emit()
      },
      (error) => {
        console.warn('a part of the app could not be fetched', error)
        coming = undefined
        failed = true
        changed.emit()
      },
    )
    return coming
  }

  /** Fetches the script. After a failure, the page shows again that it is loading. */
  function ask(): void {
    if (failed) {
      failed = false
      changed.emit()
    }
    void fetch()
  }

  const state = () => (pages ? 'there' : failed ? 'failed' : 'coming')

  return {
    fetch,
    names: () => Object.keys(pages ?? {}),
    read: (name) => void pages?.[name],
    page: (name) =>
      // React's `lazy` would wait a moment even if the script is already loaded.
      // biome-ignore lint/correctness/noComponentHookFactories: called only once per route, when its file is loaded
      function LatePage(props) {
        const now = useSyncExternalStore(changed.on, state, state)
        useEffect(ask, [])
        if (pages) return <Frame>{createElement(pages[name] as AnyPage, props)}</Frame>
        return now === 'failed' ? <Failed onRetry={ask} /> : <LoadingPage />
      },
  }
}

const LONG_MS = 1500

/** Shown while something is loading. If that takes long, it says what the player is waiting for. */
export function LoadingPage({ what = tr('Fetching this page…') }: { what?: string }) {
  const [isLong, setIsLong] = useState(false)
  useMarkNetworkBusy()
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), LONG_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <View style={styles.coming}>
      <ActivityIndicator color={Palette.textMuted} />
      <Text tone="muted" accessibilityLiveRegion="polite">
        {isLong && what}
      </Text>
    </View>
  )
}

const Failed = ({ onRetry }: { onRetry: () => void }) => (
  <Screen>
    <ScreenHeader title={tr('Page Not Loaded')} />
    <Panel>
      <Text>{tr('This page could not be loaded. Check your connection and try again.')}</Text>
    </Panel>
    <AccentButton fullWidth title={tr('Try Again')} onPress={onRetry} />
  </Screen>
)

const styles = themedSheet(() => ({
  coming: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.two },
}))
