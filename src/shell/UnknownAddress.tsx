import { Redirect, usePathname } from 'expo-router'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { redirectSystemPath } from './redirectSystemPath'

/** Where a link ends that names no page of the app; its header leads home. */
export function UnknownAddress() {
  const path = usePathname()
  // On a phone the router has asked for this already; a browser opens every address as it is.
  const meant = redirectSystemPath({ path })
  if (meant !== path) return <Redirect href={meant} />
  return (
    <Screen>
      <ScreenHeader title={tr('Page Not Found')} />
      <Panel>
        <Text>{tr('This link leads to no page of the app.')}</Text>
      </Panel>
    </Screen>
  )
}
