import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { pageExists } from '@/basics/pages'
import { tr, trn } from '@/i18n/tr'
import { StoreTrouble } from '@/lists/StoreTrouble'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { HQBrandRow } from '@/ui/home/BrandRow'
import { HQBanner } from '@/ui/home/HQBanner'
import { HQFigure } from '@/ui/home/HQFigure'
import { QuickAction } from '@/ui/home/QuickAction'
import { quickActionGrid } from '@/ui/home/quickActionGrid'
import { SystemsPanel } from '@/ui/home/SystemsPanel'
import { Icon, type IconName } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useLayout } from '@/ui/windowLayout'
import { ktTeams } from '../../data/teams'
import { tallyOf, tallyText } from '../../lists/games'
import type { KTRoster } from '../../lists/records'
import { useKillTeam } from '../../lists/rosters'
import { rosterCaption } from '../words'

/** The HQ of the section: the roster in use, the running battle, the ways to the other pages, and the way out. */
export function HomeScreen() {
  const router = useRouter()
  const { user } = useAuth()
  const { accent } = useFactionTheme().faction
  return (
    <Screen>
      <HQBrandRow
        accent={accent}
        isNarrow={useLayout().isNarrow}
        signedIn={user !== null}
        onPress={(path) => router.push(path)}
      />
      <ActiveRoster />
      <Simulator />
      <Tiles />
      <SystemsPanel isCurrent={({ id }) => id === 'killteam'} />
    </Screen>
  )
}

function ActiveRoster() {
  const router = useRouter()
  const { roster, loaded, trouble } = useKillTeam((state) => ({
    roster: state.active,
    loaded: state.loaded,
    trouble: state.trouble,
  }))
  return (
    <Panel accent title={tr('Active Roster')}>
      <View style={styles.column}>
        <StoreTrouble trouble={trouble} />
        {roster ? (
          <RosterInUse roster={roster} />
        ) : loaded ? (
          <>
            <Text variant="title">{tr('No Roster Yet')}</Text>
            <AccentButton
              fullWidth
              title={tr('Build a Roster')}
              onPress={() => router.navigate({ pathname: '/killteam/rosters', params: { pick: '1' } })}
            />
          </>
        ) : (
          <Text tone="muted">{tr('Loading…')}</Text>
        )}
      </View>
    </Panel>
  )
}

function RosterInUse({ roster }: { roster: KTRoster }) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const playing = useKillTeam(({ battle }) => battle !== null)
  const tally = tallyOf(roster.games)
  return (
    <>
      <View>
        <Text variant="title" numberOfLines={2}>
          {roster.name}
        </Text>
        <Text variant="bodySm" tone="secondary">
          {rosterCaption(roster)}
        </Text>
      </View>
      {tally.played > 0 && <HQFigure label={tr('Battles')} value={tallyText(tally)} />}
      <AccentButton
        fullWidth
        title={tr('Open Roster')}
        left={<Icon name="chevron-right" size={16} color={inkOn(accent)} />}
        onPress={() => router.push({ pathname: '/killteam/roster/[id]', params: { id: roster.id } })}
      />
      <AccentButton
        fullWidth
        variant="outline"
        title={playing ? tr('Resume Battle') : tr('Start Battle')}
        onPress={() => router.navigate('/killteam/battle')}
      />
    </>
  )
}

function Simulator() {
  const router = useRouter()
  const { accent, accentBright } = useFactionTheme().faction
  if (!pageExists('/killteam/threat')) return null
  return (
    <Panel accent padded={false} title={tr('Combat Simulator')}>
      <HQBanner
        title={tr('Threat Range')}
        sub={tr('Combat Simulator')}
        tint={accent}
        tintBright={accentBright}
        onPress={() => router.push('/killteam/threat')}
      />
    </Panel>
  )
}

interface Tile {
  title: (tp: number | undefined) => string
  sub: (tp: number | undefined) => string
  icon: IconName
  path: '/killteam/rosters' | '/killteam/battle' | '/killteam/stats' | '/killteam/rules'
}

const TILES: readonly Tile[] = [
  {
    title: () => tr('Rosters'),
    sub: () => trn(ktTeams().length, '{n} kill team', '{n} kill teams', { n: ktTeams().length }),
    icon: 'rosters',
    path: '/killteam/rosters',
  },
  {
    title: (tp) => (tp ? tr('Resume Battle') : tr('Start Battle')),
    sub: (tp) => (tp ? tr('Turning Point {n}', { n: tp }) : tr('Track a game')),
    icon: 'battle',
    path: '/killteam/battle',
  },
  {
    title: () => tr('Statistics'),
    sub: () => tr('Results & win rates'),
    icon: 'star',
    path: '/killteam/stats',
  },
  { title: () => tr('Rules'), sub: () => tr('Look up a rule'), icon: 'patch-notes', path: '/killteam/rules' },
]

function Tiles() {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { columnsFor, gridCellWidth } = useLayout()
  const turningPoint = useKillTeam(({ battle }) => battle?.tp)
  const width = gridCellWidth(quickActionGrid(columnsFor(170, { min: 2, max: 4 }), TILES.length).cols)
  return (
    <View style={styles.tiles}>
      {TILES.map(({ title, sub, icon, path }) => (
        <QuickAction
          key={path}
          title={title(turningPoint)}
          sub={sub(turningPoint)}
          icon={icon}
          accent={accent}
          width={width}
          onPress={() => router.navigate(path)}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
