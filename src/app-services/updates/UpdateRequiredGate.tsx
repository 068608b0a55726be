/*
 * Asks the service for the lowest version that still gets updates and opens a dialog leading to
 * the store if the installed build is older. The stored answer of an earlier check fills in until
 * the service replies, or when it can't be reached. Checks run on mount and on each return to the
 * app, at most one per interval.
 */
import { useEffect, useState } from 'react'
import { isRecent } from '@/basics/isRecent'
import { tr } from '@/i18n/tr'
import { appUpdates } from '@/platform/appUpdates'
import { kvGet, kvSet } from '@/platform/kv'
import { webService } from '@/platform/webService'
import { onForeground } from '@/sync/times'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { parseRequired, updateRequired } from './requiredVersion'
import { installedRuntime } from './retiredBuild'
import { openStore } from './store'

const KEY = 'quorvel.update.required'
const CHECK_EVERY_MS = 15 * 60_000

async function fetchRequired(): Promise<string | undefined> {
  try {
    // The changing query and “no-store” both keep a cached answer from hiding a raised version.
    const answer = await fetch(`${webService}/app-version.json?t=${Date.now()}`, { cache: 'no-store' })
    // Only the Android version is used, but parseRequired gives nothing unless the iOS version is
    // valid as well.
    return answer.ok ? parseRequired(await answer.json())?.android : undefined
  } catch {
    return undefined
  }
}

/** The lowest version that still gets updates, as the service last reported it. */
function useRequiredVersion(asked: boolean): string | undefined {
  const [required, setRequired] = useState<string>()
  useEffect(() => {
    if (!asked) return
    let isMounted = true
    let lastCheck = Number.NEGATIVE_INFINITY
    const check = async () => {
      if (isRecent(lastCheck, CHECK_EVERY_MS)) return
      // Set before the request, so a return to the app while it is running doesn't start a second
      // one. A failed check also uses up the interval.
      lastCheck = Date.now()
      const found = await fetchRequired()
      // A failed check leaves the last known version in place, both on screen and in storage.
      if (!found || !isMounted) return
      setRequired(found)
      void kvSet(KEY, found)
    }
    // The stored version must not replace a newer answer from the service.
    void kvGet(KEY).then((stored) => isMounted && stored && setRequired((now) => now ?? stored))
    void check()
    const end = onForeground(() => void check())
    return () => {
      isMounted = false
      end()
    }
  }, [asked])
  return required
}

/** Leads to the store when updates no longer reach the installed build. */
export function UpdateRequiredGate() {
  const installed = installedRuntime()
  // Without update support or an installed runtime, as in a browser, there is nothing to compare,
  // so neither storage nor the service is asked.
  const required = useRequiredVersion(appUpdates.enabled && installed !== null)
  // Keeps the version that was dismissed instead of a flag: after “Not now” for 1.2, a later
  // answer of 1.3 opens the dialog again. It isn't stored, so a new start of the app asks again.
  const [dismissed, setDismissed] = useState<string>()
  const dismiss = () => setDismissed(required)
  const store = tr('Google Play')
  // Versions are compared part by part as numbers: an installed 1.9 is older than a required 1.10,
  // as 9 − 10 is below 0. Until a version is known, both sides of the first test are undefined and
  // the dialog stays closed.
  return (
    <Dialog visible={required !== dismissed && updateRequired(installed, required)} onClose={dismiss}>
      <SheetHeader
        eyebrow={tr('UPDATE AVAILABLE')}
        title={tr('Update Quorvel')}
        caption={tr(
          'Quorvel {required} is on {store}. This phone runs {installed}. Army data, fixes and new features only reach the newest version.',
          { required, store, installed },
        )}
      />
      <AccentButton fullWidth title={tr('Update')} onPress={() => void openStore()} />
      <AccentButton fullWidth variant="ghost" title={tr('Not now')} onPress={dismiss} />
      <Text variant="caption" tone="muted" style={CENTRED}>
        {tr('Your lists, collection and battles stay on the phone.')}
      </Text>
    </Dialog>
  )
}

const CENTRED = { textAlign: 'center' } as const
