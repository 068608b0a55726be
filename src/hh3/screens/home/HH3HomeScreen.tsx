import { View } from 'react-native'
import { useSignedIn } from '@/account/AuthProvider'
import { DataLossWarning } from '@/app-services/install/Deletion'
import { tr, trk } from '@/i18n/tr'
import { getHH3HeroBannerB } from '@/theme/hh3Banners'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { HQBanner } from '@/ui/home/HQBanner'
import { HQBrandRow } from '@/ui/home/HQBrandRow'
import { QuickAction } from '@/ui/home/QuickAction'
import { SystemsPanel } from '@/ui/home/SystemsPanel'
import type { IconName } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { useWayToPage } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import { useHH3Battle } from '../../battle/useHH3Battle'
import type { HH3Data } from '../../data/records'
import { useHH3Rosters } from '../../lists/useHH3Rosters'
import { BattleUnderway } from '../BattleUnderway'
import { ActiveForce } from './ActiveForce'
import { DownloadPanel } from './DownloadPanel'
import { useHH3DataDownload } from './useHH3DataDownload'

/** The home page of the Horus Heresy: the active force, and links to the other pages and games. */
export function HH3HomeScreen() {
  const signedIn = useSignedIn()
  const { accent } = useFactionTheme().faction
  const download = useHH3DataDownload()
  const { data, progress, error } = download
  const { isUnderway, hydrated } = useHH3Battle(({ session, hydrated }) => ({
    isUnderway: session !== null,
    hydrated,
  }))
  const ready = useHH3Rosters((state) => state.ready) && hydrated
  const wayTo = useWayToPage()
  return (
    <Screen>
      <HQBrandRow accent={accent} isNarrow={useLayout().isNarrow} signedIn={signedIn} />
      {data && ready && (
        <>
          {isUnderway && <BattleUnderway {...wayTo('/hh3/battle/round')} />}
          <DataLossWarning keeper="device" />
          <ActiveForce data={data} />
          <Simulator />
          <Tiles data={data} />
        </>
      )}
      {!data && (progress || error) && <DownloadPanel {...download} />}
      {/* Wait for the panels above, or this one would move down under the player's finger. */}
      {((data && ready) || progress || error) && <SystemsPanel isCurrent={({ id }) => id === 'hh3'} />}
    </Screen>
  )
}

function Simulator() {
  const wayTo = useWayToPage()
  const { accent, accentBright } = useFactionTheme().faction
  return (
    <Panel accent padded={false} title={tr('Combat Simulator')}>
      <HQBanner
        title={tr('Threat Range')}
        sub={tr('Expected hits, wounds and hull points')}
        art={getHH3HeroBannerB()}
        tint={accent}
        tintBright={accentBright}
        {...wayTo('/hh3/threat')}
      />
    </Panel>
  )
}

interface Tile {
  title: string
  sub: (facts: { rostersCount: number; factionsCount: number }) => string
  icon: IconName
  path: string
}

const TILES: readonly Tile[] = [
  {
    title: trk('My Forces'),
    sub: ({ rostersCount }) => tr('{rostersCount} saved', { rostersCount }),
    icon: 'rosters',
    path: '/hh3/rosters',
  },
  {
    title: trk('Collection'),
    sub: () => tr('The models you own'),
    icon: 'datasheets',
    path: '/hh3/collection',
  },
  {
    title: trk('Browse Forces'),
    sub: ({ factionsCount }) => tr('{factionsCount} army lists', { factionsCount }),
    icon: 'forces',
    path: '/hh3/browse',
  },
  {
    title: trk('Start Battle'),
    sub: ({ rostersCount }) => (rostersCount >= 2 ? tr('Track a game') : tr('Or join a linked game')),
    icon: 'battle',
    path: '/hh3/battle/setup',
  },
  { title: trk('Statistics'), sub: () => tr('Results & win rates'), icon: 'star', path: '/hh3/stats' },
]

function Tiles({ data }: { data: HH3Data }) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { columnsFor, gridCellWidth } = useLayout()
  const rostersCount = useHH3Rosters(({ rosters }) => rosters.length)
  const columns = columnsFor(170, { min: 2, max: 4 })
  const width = gridCellWidth(columns === 3 ? 2 : columns)
  const facts = { rostersCount, factionsCount: data.factions.length }
  return (
    <View style={styles.tiles}>
      {TILES.map(({ title, sub, icon, path }) => (
        <QuickAction
          key={path}
          title={tr(title)}
          sub={sub(facts)}
          icon={icon}
          accent={accent}
          width={width}
          {...wayTo(path)}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({ tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
