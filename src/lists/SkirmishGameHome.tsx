import { type Href, useRouter } from 'expo-router'
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useSignedIn } from '@/account/AuthProvider'
import { joinWithColon } from '@/i18n/tr'
import type { GameSystemId } from '@/prefs/gameSystems'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { HQBrandRow } from '@/ui/home/HQBrandRow'
import { HQFigure } from '@/ui/home/HQFigure'
import { QuickActions, type QuickActionTile } from '@/ui/home/QuickActions'
import { SimulatorPanel } from '@/ui/home/SimulatorPanel'
import { SystemsPanel } from '@/ui/home/SystemsPanel'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import { UnreadableListsNotice } from './UnreadableListsNotice'

/** A button that opens a page. */
interface Way {
  title: string
  path: Href
}

interface ItemInUse {
  name: string
  caption: string
  figures: readonly { label: string; value: string }[]
  open: Way
}

interface SystemHomeProps {
  system: GameSystemId
  simulator: Href & string
  /** Heading above the roster or gang in use. */
  title: string
  loaded: boolean
  trouble: 'unread' | 'unsaved' | null
  inUse: ItemInUse | undefined
  /** Shown in place of `inUse` if the player has no roster or gang. */
  none: { title: string; make: Way }
  battle: Way
  /** Name of the roster or gang in the running battle, if it isn't the one in use. */
  otherPlayed: string | undefined
  /** Shown at the top. */
  notices?: ReactNode
  tiles: readonly QuickActionTile[]
}

/**
 * The start page of a skirmish game, called HQ: the roster or gang in use, the running battle, and buttons to the other
 * pages and games.
 */
export function SkirmishGameHome({ system, simulator, tiles, loaded, notices, ...active }: SystemHomeProps) {
  const signedIn = useSignedIn()
  const { accent } = useFactionTheme().faction
  return (
    <Screen>
      <HQBrandRow accent={accent} isNarrow={useLayout().isNarrow} signedIn={signedIn} />
      {/* Wait for the stored rosters or gangs: otherwise, the page would first say that there are none. */}
      {loaded && (
        <>
          {notices}
          <ActivePanel {...active} />
          <SimulatorPanel path={simulator} />
          <QuickActions tiles={tiles} />
          <SystemsPanel isCurrent={({ id }) => id === system} />
        </>
      )}
    </Screen>
  )
}

type ActivePanelProps = Omit<SystemHomeProps, 'system' | 'simulator' | 'tiles' | 'loaded' | 'notices'>

function ActivePanel({ title, trouble, inUse, none, battle, otherPlayed }: ActivePanelProps) {
  const router = useRouter()
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  return (
    <Panel accent title={title}>
      <View style={rowStyles.roomy}>
        <UnreadableListsNotice trouble={trouble} />
        {inUse ? (
          <>
            <View>
              <Text variant="title" numberOfLines={2}>
                {inUse.name}
              </Text>
              <Text variant="bodySm" tone="secondary">
                {inUse.caption}
              </Text>
            </View>
            {inUse.figures.length > 0 && (
              <View style={styles.figures}>
                {inUse.figures.map((figure) => (
                  <HQFigure key={figure.label} {...figure} />
                ))}
              </View>
            )}
            <AccentButton
              fullWidth
              title={inUse.open.title}
              left={<Icon name="chevron-right" size={16} color={inkOn(accent)} />}
              {...wayTo(inUse.open.path)}
            />
            <AccentButton
              fullWidth
              variant="outline"
              title={otherPlayed === undefined ? battle.title : joinWithColon(battle.title, otherPlayed)}
              {...wayTo(battle.path)}
            />
          </>
        ) : (
          <>
            <Text variant="title">{none.title}</Text>
            <AccentButton fullWidth title={none.make.title} onPress={() => router.navigate(none.make.path)} />
          </>
        )}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  figures: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.three, rowGap: Spacing.two },
}))
