import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tallyOf, tallyText } from '@/battle/tally'
import { tr, trn } from '@/i18n/tr'
import { StoreTrouble } from '@/lists/StoreTrouble'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { HQBrandRow } from '@/ui/home/BrandRow'
import { HQFigure } from '@/ui/home/HQFigure'
import { QuickActions } from '@/ui/home/QuickActions'
import { SimulatorPanel } from '@/ui/home/SimulatorPanel'
import { SystemsPanel } from '@/ui/home/SystemsPanel'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useLayout } from '@/ui/windowLayout'
import { ktTeams } from '../../data/teams'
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
      <SimulatorPanel path="/killteam/threat" />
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

function Tiles() {
  const turningPoint = useKillTeam(({ battle }) => battle?.tp)
  const teams = ktTeams().length
  return (
    <QuickActions
      tiles={[
        {
          title: tr('Rosters'),
          sub: trn(teams, '{n} kill team', '{n} kill teams', { n: teams }),
          icon: 'rosters',
          path: '/killteam/rosters',
        },
        {
          title: turningPoint ? tr('Resume Battle') : tr('Start Battle'),
          sub: turningPoint ? tr('Turning Point {n}', { n: turningPoint }) : tr('Track a game'),
          icon: 'battle',
          path: '/killteam/battle',
        },
        { title: tr('Statistics'), sub: tr('Results & win rates'), icon: 'star', path: '/killteam/stats' },
        { title: tr('Rules'), sub: tr('Look up a rule'), icon: 'patch-notes', path: '/killteam/rules' },
      ]}
    />
  )
}

const styles = themedSheet(() => ({ column: { gap: Spacing.three } }))
