/*
 * Renders the panel for the reader's own team or pair, and nothing if the event's kind has no
 * teams or the reader is in none. TeamPanel picks the team, its members and its current match from
 * the event context and hands them down as props. The nested components read the same context
 * again for entries, pairings and the reader's own entry. The current match goes on to the line
 * about the reader's game, to the pairing view and to the report button, which turns it into a
 * contest for the result sheet.
 */
import { View } from 'react-native'
import { isNotOver } from '@/events/entryRules'
import { teamFormatFor } from '@/events/kinds'
import type { EventPlayer, EventTeam, TeamMatch } from '@/events/records'
import { PAIRING_ROLE_LABEL } from '@/events/ritual'
import { bySeat, captainOf, currentMatchOf } from '@/events/teams'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { ColourBar } from './ColourBar'
import { contestOfTeamMatch } from './contests'
import { useEvent, useEventAction } from './EventProvider'
import { HighlightableRow } from './GameRow'
import { ResultSheet, useEntrantNames } from './ResultSheet'
import { teamRecordText, useTeamStandings } from './Standings'
import { TeamPairing } from './TeamPairing'

/** The reader's own team or pair: its record, its members and its current match. */
export function TeamPanel() {
  const { event, teams, matches, players, me } = useEvent()
  const standings = useTeamStandings()
  const format = teamFormatFor(event.kind)
  // A reader without an entry or a team gives undefined here, which equals no team's id, so the
  // panel stays hidden.
  const team = format === 'none' ? undefined : teams.find(({ id }) => id === me?.teamId)
  // This return has to stay below the hooks, so that they run in the same order on every render.
  if (!team) return null
  const standing = standings.find(({ teamId }) => teamId === team.id)
  // `filter` makes a new array, so sorting by seat doesn't reorder the `players` array that other
  // components share.
  const members = players.filter(({ teamId }) => teamId === team.id).sort(bySeat)
  const match = currentMatchOf(matches, team.id)
  return (
    <FormPanel accent title={format === 'doubles' ? tr('YOUR PAIR') : tr('YOUR TEAM')}>
      <Text variant="heading">
        {team.name}
        {team.dropped && ` · ${tr('DROPPED')}`}
      </Text>
      {standing && standing.played > 0 && (
        <Text variant="mono" tone="secondary">
          {teamRecordText(standing)}
        </Text>
      )}
      <View>
        {members.map((member) => (
          <MemberRow key={member.id} member={member} team={team} />
        ))}
      </View>
      {match ? (
        <Match match={match} team={team} doubles={format === 'doubles'} />
      ) : (
        isNotOver(event) &&
        !team.dropped && (
          <Text tone="secondary">
            {tr('No match yet. The organizer pairs the round when everyone is ready.')}
          </Text>
        )
      )}
    </FormPanel>
  )
}

function MemberRow({ member, team }: { member: EventPlayer; team: EventTeam }) {
  const { me } = useEvent()
  const { id, name, factionId, disposition, dropped } = member
  // An id that `Factions` doesn't know leaves this undefined. The row then has no accent, and its
  // caption shows the id itself.
  const faction = factionId ? Factions[factionId] : undefined
  const mine = id === me?.id
  return (
    <HighlightableRow mine={mine} faded={dropped}>
      <ColourBar accent={faction?.accent} />
      <View style={styles.texts}>
        <Text numberOfLines={1}>
          {name}
          {mine && `  ${tr('(you)')}`}
          {team.captainId === id && `  ${tr('· CAPTAIN')}`}
        </Text>
        <Text variant="caption" tone="muted">
          {[factionId ? tg(faction?.name ?? factionId) : tr('Faction TBD'), disposition && tg(disposition)]
            .filter(Boolean)
            .join(' · ')}
        </Text>
      </View>
    </HighlightableRow>
  )
}

/**
 * `team` is the reader's side of `match`. `doubles` hides the team points and the line about the
 * reader's own game.
 */
interface MatchProps {
  match: TeamMatch
  team: EventTeam
  doubles: boolean
}

/**
 * A dispute takes precedence over a stored result, so no final score is shown while the two
 * reports differ. A bye has neither a line for the reader's game nor a report button.
 */
function Match({ match, team, doubles }: MatchProps) {
  const { teams, pairings } = useEvent()
  // A missing score counts as 0, but team points get no default for `t1Tp`, since undefined is
  // what hides them. With 60 and no second score the text reads 60-0. The order is t1 before t2,
  // even if the reader's team is t2.
  const { round, tableNo, t1, t2, result, disputed, t1Score = 0, t2Score = 0, t1Tp, t2Tp } = match
  // Null means a bye: with t1 as the reader's team and t2 null, there is no opponent.
  const opponent = t1 === team.id ? t2 : t1
  // Show the match's first table only until its games are paired, since each game has a table of its own.
  const isPaired = pairings.some(({ matchId }) => matchId === match.id)
  // Compared with undefined rather than tested for truth, so a table numbered 0 would still show.
  // Round 2 at table 4 gives "ROUND 2 · TABLE 4" before pairing and "ROUND 2" after it.
  const table = tableNo === undefined || isPaired ? '' : ` · ${tr('TABLE {tableNo}', { tableNo })}`
  return (
    <>
      <Text variant="label" tone="accent">
        {tr('ROUND {round}{v}', { round, v: table })}
      </Text>
      <Text variant="subheading">
        {opponent === null
          ? tr('You have the bye this round. It scores as a win.')
          : tr('vs {v}', { v: teams.find(({ id }) => id === opponent)?.name ?? tr('n/a') })}
      </Text>
      {disputed ? (
        <Text tone="danger">
          {tr('The two teams reported different results. The organizer will rule on it.')}
        </Text>
      ) : (
        result && (
          <Text>
            {tr('Final: {v}-{v2}{v3}', {
              v: t1Score,
              v2: t2Score,
              v3: doubles || t1Tp === undefined ? '' : ` · ${tr('{v}-{v2} TP', { v: t1Tp, v2: t2Tp ?? 0 })}`,
            })}
          </Text>
        )
      )}
      {!doubles && opponent !== null && <MyGame match={match} />}
      <TeamPairing match={match} />
      {opponent !== null && <ReportButton match={match} team={team} />}
    </>
  )
}

/**
 * Finds the reader's game by match and by either seat, since the reader may be p1 or p2.
 */
function MyGame({ match }: { match: TeamMatch }) {
  const { pairings, players, me } = useEvent()
  const game = pairings.find(
    ({ matchId, p1, p2 }) => matchId === match.id && (p1 === me?.id || p2 === me?.id),
  )
  // Without a game, the hint about pairing appears only while it can still come true: not once the
  // match has a result, nor for a reader who has dropped.
  if (!game)
    return match.result || me?.dropped ? null : (
      <Text variant="caption" tone="muted">
        {tr('Your game is set once both captains finish pairing.')}
      </Text>
    )
  const { p1, p2, layout, role } = game
  // The opponent sits in the seat that isn't the reader's. If no entry has that id, the name falls
  // back to "n/a".
  const opponent = players.find(({ id }) => id === (p1 === me?.id ? p2 : p1))
  return (
    <Text>
      {tr('Your game: vs {v}{v2}{v3}', {
        v: opponent?.name ?? tr('n/a'),
        v2: layout ? `  ·  ${tr('Layout {layout}', { layout })}` : '',
        v3: role ? `  ·  ${tr(PAIRING_ROLE_LABEL[role])}` : '',
      })}
    </Text>
  )
}

/** The captain reports for the team, or any member if the captain has left or has no account. */
function ReportButton({ match, team }: Omit<MatchProps, 'doubles'>) {
  const { event, players, pairings, me } = useEvent()
  const action = useEventAction()
  const sheet = useSheetController<'report'>()
  const nameOf = useEntrantNames()
  // Compares accounts, not entries. If no captain is found or the captain has no `userId`, the
  // reader's own id takes its place and the comparison holds, so a member who hasn't dropped may
  // report.
  const speaks = !me?.dropped && (captainOf(team, players)?.userId ?? me?.userId) === me?.userId
  // Once the organizer has ruled on the match, or while the event isn't active, even the captain
  // gets no button.
  if (event.status !== 'active' || match.organizerRuled || !speaks) return null
  // The side also forms the key of the team's own report: 't1' reads `t1Report`, and an existing
  // report changes the button to a correction.
  const side = match.t1 === team.id ? 't1' : 't2'
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={match[`${side}Report`] ? tr('Correct Your Result') : tr('Report a Result')}
        {...sheet.way('report')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <ResultSheet
            {...action}
            captainOf={side}
            contest={contestOfTeamMatch(match, pairings)}
            nameOf={nameOf}
            visible={isOpen}
            onClose={sheet.close}
          />
        )}
      </SheetHost>
    </>
  )
}

/**
 * `minWidth: 0` lets the column shrink below the width of its text, so a long name is cut off
 * within the row.
 */
const styles = themedSheet(() => ({ texts: { flex: 1, minWidth: 0 } }))
