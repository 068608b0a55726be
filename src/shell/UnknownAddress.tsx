import { Redirect, usePathname } from 'expo-router'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { redirectSystemPath } from './redirectSystemPath'

/** Shown for a link that names no page of the app; its header leads home. */
export function UnknownAddress() {
  const path = usePathname()
  // Finds the page that a link from outside the app means. Only browsers need this here: on a phone, the router has
  // already redirected the link.
  const meant = redirectSystemPath({ path })
  if (meant !== path) return <Redirect href={meant} />
  return (
    <Screen>
      <ScreenHeader title={tr('Page Not Found')} />
      <Panel>
        <Text>{tr('The app has no page for this link.')}</Text>
      </Panel>
    </Screen>
  )
}
