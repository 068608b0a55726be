/*
 * Shows a card with the way to the store version when the installed runtime is on the retired
 * list, and renders nothing otherwise. The version comes from the update service, or from the list
 * itself when `force` is set. The store button appears only if a store address is configured, and
 * the id of the running update only on a card that wasn't forced.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { appUpdates } from '@/platform/appUpdates'
import { openLink } from '@/platform/openLink'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { installedRuntime, isRetiredRuntime, RETIRED_RUNTIMES } from './retiredBuild'
import { STORE_URL } from './store'

interface RetiredBuildProps {
  /** Shows the notice on any installation. */
  force?: boolean
}

/** Tells players how to get the version from the app store if their build is too old to receive updates. */
export function RetiredBuildNotice({ force = false }: RetiredBuildProps) {
  // A forced card borrows the first retired version, 1.0.4, so it passes the same check below and
  // has a number for its text.
  const version = force ? RETIRED_RUNTIMES[0] : installedRuntime()
  // In a browser the runtime is null, which counts as not retired, so no card appears there.
  if (!isRetiredRuntime(version)) return null
  const { runningId } = appUpdates
  return (
    <Panel accent title={tr('Update needed')}>
      <View style={rowStyles.roomy}>
        <Text>
          {tr(
            'This install is Quorvel {version}, from before the app reached the stores. New army data, fixes and features stopped reaching it on 28 August and cannot reach it: they ship to the store version.',
            { version },
          )}
        </Text>
        <Text variant="bodySm" tone="secondary">
          {tr(
            'Installed from Google Play: the update is waiting there. Installed from a download link: sign in first so your lists, collection and battles sync to your account, then install from Google Play. Your data comes back with the sign in.',
          )}
        </Text>
        {STORE_URL !== '' && (
          <AccentButton
            fullWidth
            title={tr('Open {store}', { store: tr('Google Play') })}
            onPress={() => void openLink(STORE_URL)}
          />
        )}
        {!force && runningId && (
          <Text variant="caption" tone="muted">
            {tr('Running update {id}', { id: runningId.slice(0, 8) })}
          </Text>
        )}
      </View>
    </Panel>
  )
}
