/*
 * Fills the place of a page with its title and a short message. Under the routes of another game
 * system, the header's back button gives way to one that leads to the 11th edition.
 */
import { usePathname, useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useBackToEleventh } from './backToEleventh'

/**
 * Matches a whole first segment: `/hh3` and `/hh3/lists` do, `/hh3x` doesn't.
 */
const OTHER_SYSTEM = /^\/(hh3|killteam|necromunda)(\/|$)/

/** The page of a route whose screen is not built yet. */
export function ComingLater({ title }: { title: string }) {
  const router = useRouter()
  const backToEleventh = useBackToEleventh()
  const otherSystem = OTHER_SYSTEM.test(usePathname())
  return (
    <Screen>
      <ScreenHeader title={title} showBack={!otherSystem} />
      <Panel>
        <Text>{tr('This page isn’t part of the app yet.')}</Text>
      </Panel>
      {otherSystem ? (
        <AccentButton
          variant="outline"
          title={tr('Back to 11th Edition')}
          onPress={() => {
            backToEleventh()
            // Replaces this page instead of adding to the history, so going back doesn't return to
            // it.
            router.replace('/(tabs)')
          }}
        />
      ) : null}
    </Screen>
  )
}
