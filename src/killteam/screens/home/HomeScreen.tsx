/*
 * Builds the Kill Team start page by reading a few values from the roster store and handing them,
 * as texts and paths, to the shared home component. Whether there is a turning point decides if
 * the battle entries say resume or start. Without an active roster the page offers to build one,
 * and the battle tally appears once a game has been played.
 */
import { DataLossWarning } from '@/app-services/install/Deletion'
import { tallyOf, tallyText } from '@/battle/tally'
import { tr, trn } from '@/i18n/tr'
import { SkirmishGameHome } from '@/lists/SkirmishGameHome'
import { ktTeams } from '../../data/teams'
import { useKillTeam } from '../../lists/rosters'
import { UnfinishedBattles } from '../UnfinishedBattles'
import { rosterCaption } from '../words'

/** Start page of the Kill Team section: the active roster, and the battle to start or resume. */
export function HomeScreen() {
  // Picks just the values that the page shows. The turning point is undefined while there is no
  // battle, and the texts below test that instead of the battle itself.
  const { roster, played, loaded, trouble, turningPoint } = useKillTeam((state) => ({
    roster: state.active,
    played: state.played,
    loaded: state.loaded,
    trouble: state.trouble,
    turningPoint: state.battle?.tp,
  }))
  const teams = ktTeams().length
  const tally = tallyOf(roster?.games)
  // Used for both the `battle` prop and the battle tile, so that the two show the same title and
  // lead to the same page. `as const` keeps the path a literal type.
  const battle = {
    title: turningPoint ? tr('Resume Battle') : tr('Start Battle'),
    path: '/killteam/battle',
  } as const
  return (
    <SkirmishGameHome
      system="killteam"
      simulator="/killteam/threat"
      title={tr('Active Roster')}
      loaded={loaded}
      trouble={trouble}
      inUse={
        roster && {
          name: roster.name,
          caption: rosterCaption(roster),
          figures: tally.played ? [{ label: tr('Battles'), value: tallyText(tally) }] : [],
          open: {
            title: tr('Open Roster'),
            path: { pathname: '/killteam/roster/[id]', params: { id: roster.id } },
          },
        }
      }
      none={{
        title: tr('No Roster Yet'),
        make: { title: tr('Build a Roster'), path: { pathname: '/killteam/rosters', params: { pick: '1' } } },
      }}
      battle={battle}
      otherPlayed={played === roster ? undefined : played?.name}
      notices={
        <>
          <UnfinishedBattles />
          <DataLossWarning keeper="account" />
        </>
      }
      tiles={[
        {
          title: tr('Rosters'),
          sub: trn(teams, '{n} kill team', '{n} kill teams', { n: teams }),
          icon: 'rosters',
          path: '/killteam/rosters',
        },
        {
          ...battle,
          sub: turningPoint ? tr('Turning Point {n}', { n: turningPoint }) : tr('Track a game'),
          icon: 'battle',
        },
        { title: tr('Statistics'), sub: tr('Results & win rates'), icon: 'star', path: '/killteam/stats' },
        { title: tr('Rules'), sub: tr('Look up a rule'), icon: 'patch-notes', path: '/killteam/rules' },
      ]}
    />
  )
}
