import { View } from 'react-native'
import { tallyOf, tallyText, winRate } from '@/battle/tally'
import { tr, trn } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { HQFigure } from '@/ui/home/HQFigure'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { ktTeam } from '../data/teams'
import { useKillTeam } from '../lists/rosters'
import { type GameGroup, groupGames, meanPoints, type PlayedGame, playedGames } from '../lists/statistics'
import { RemoveGame } from './RemoveGame'

const tallied = (games: readonly PlayedGame[]) => tallyOf(games.map(({ game }) => game))
const recordOf = (games: readonly PlayedGame[]) => tallyText(tallied(games))
const rateOf = (games: readonly PlayedGame[]) => `${winRate(tallied(games))}%`
const teamFaced = ({ game }: PlayedGame) => ktTeam(game.opponentTeamId)?.name
const critOpOf = ({ game }: PlayedGame) => game.critOp && tr(game.critOp)

/** All games of all rosters: results, opponents and a list of the games. */
export function StatsScreen() {
  const games = playedGames(useKillTeam(({ items }) => items))
  return (
    <Screen>
      <ScreenHeader title={tr('Statistics')} overline={tr('Kill Team')} />
      <Summary games={games} />
      <Groups title={tr('By Roster')} groups={groupGames(games, ({ roster }) => roster)} />
      <Groups title={tr('By Kill Team Faced')} groups={groupGames(games, teamFaced)} />
      <Groups title={tr('By Crit Op')} groups={groupGames(games, critOpOf)} />
      {games.length > 0 && <Log games={games} />}
    </Screen>
  )
}

function Summary({ games }: { games: readonly PlayedGame[] }) {
  const wayTo = useWayToPage()
  const loaded = useKillTeam((state) => state.loaded)
  return (
    <Panel accent>
      <View style={rowStyles.roomy}>
        {games.length > 0 ? (
          <View style={styles.figures}>
            <HQFigure label={tr('Battles')} value={recordOf(games)} />
            <HQFigure label={tr('Win Rate')} value={rateOf(games)} />
            <HQFigure label={tr('VP For')} value={meanPoints(games, 'us')} />
            <HQFigure label={tr('VP Against')} value={meanPoints(games, 'them')} />
          </View>
        ) : loaded ? (
          <View>
            <Text variant="heading">{tr('No Games Yet')}</Text>
            <Text variant="bodySm" tone="secondary">
              {tr('Games tracked in Battle Mode, or logged here, are counted on this page.')}
            </Text>
          </View>
        ) : (
          <Text tone="muted">{tr('Loading…')}</Text>
        )}
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Log a Game Played Elsewhere')}
          {...wayTo('/killteam/log')}
        />
      </View>
    </Panel>
  )
}

const Groups = ({ title, groups }: { title: string; groups: readonly GameGroup[] }) =>
  groups.length > 0 && (
    <Panel title={title}>
      <View style={rowStyles.column}>
        {groups.map(({ label, games }) => (
          <View key={label} style={rowStyles.row}>
            <Text numberOfLines={1} style={rowStyles.name}>
              {label}
            </Text>
            <Text tone="muted">{recordOf(games)}</Text>
            <Text tone="accent" style={styles.rate}>
              {rateOf(games)}
            </Text>
          </View>
        ))}
      </View>
    </Panel>
  )

const Log = ({ games }: { games: readonly PlayedGame[] }) => (
  <Panel title={tr('Battle Log')} headerRight={trn(games.length, '{n} game', '{n} games')}>
    <View style={rowStyles.column}>
      {games.map((each) => {
        const { id, at, opponent, us, them, result } = each.game
        const facts = [prettyDate(dayOfTime(at)), each.roster, teamFaced(each), critOpOf(each)]
        const { label, color } = resultTag(result)
        return (
          <View key={`${each.rosterId}/${id}`} style={rowStyles.row}>
            <View style={rowStyles.name}>
              <Text numberOfLines={1}>{tr('vs {name}', { name: opponent })}</Text>
              <Text variant="caption" tone="muted">
                {facts.filter(Boolean).join(' · ')}
              </Text>
            </View>
            <Text variant="stat">{`${us}-${them}`}</Text>
            <View>
              <Tag small label={label} color={color} accent={result === 'win'} />
            </View>
            <RemoveGame rosterId={each.rosterId} game={each.game} />
          </View>
        )
      })}
    </View>
  </Panel>
)

function resultTag(result: PlayedGame['game']['result']): { label: string; color?: string } {
  if (result === 'win') return { label: tr('WIN') }
  return result === 'loss'
    ? { label: tr('LOSS'), color: Palette.danger }
    : { label: tr('DRAW'), color: Palette.textMuted }
}

const styles = themedSheet(() => ({
  figures: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.three },
  rate: { minWidth: 48, textAlign: 'right' },
}))
