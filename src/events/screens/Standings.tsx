/*
 * Shows who has won an event and how its players or teams stand. The tables are computed from the
 * pairings and matches in the event context instead of being read from stored totals, and they
 * stay hidden until something has been played. The kind of event picks the table: individual
 * players, teams, or nothing here for a league. Both tables draw their lines with the same row,
 * which other screens can use too, as they can the team standings and their text.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { championOf } from '@/events/champion'
import { teamFormatFor } from '@/events/kinds'
import type { EventPlayer } from '@/events/records'
import { computeStandings, type SwissStanding } from '@/events/swiss'
import { computeTeamStandings, type TeamStanding, teamRosters } from '@/events/teams'
import { tg } from '@/i18n/content'
import { tr, withLocalDecimals } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FormPanel } from '@/ui/FormPanel'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'
import { HighlightableRow } from './GameRow'

export function ChampionPanel() {
  const { event, players, pairings } = useEvent()
  const { accent } = useFactionTheme().faction
  // Whether the whole event is an elimination has to be passed along, because the pairings alone
  // are handed over without the event's format.
  const id = championOf(pairings, event.pairing === 'elimination')
  const champion = players.find((player) => player.id === id)
  // As long as there is no champion, no player matches and the panel shows nothing.
  if (!champion) return null
  const { name, factionId } = champion
  return (
    <FormPanel accent>
      <View style={styles.champion}>
        <Icon name="laurel" size={22} color={accent} />
        <Text variant="heading" style={styles.texts}>
          {tr('Champion: {name}', { name })}
        </Text>
      </View>
      {factionId && (
        <Text variant="bodySm" tone="secondary">
          {tg(Factions[factionId]?.name ?? factionId)}
        </Text>
      )}
    </FormPanel>
  )
}

/** The standings of every event except a league, which has its own. */
export function Standings() {
  const { kind } = useEvent().event
  if (kind === 'league') return null
  return teamFormatFor(kind) === 'none' ? <SwissStandings /> : <TeamStandings />
}

/** Standings of the players. Knockout games after the Swiss rounds (the "cut") don't count. */
function SwissStandings() {
  const { event, players, pairings, me } = useEvent()
  // In an elimination event the knockout games are the event itself, so all of them count. In
  // other formats, games with the stage "cut" are left out before the standings are computed.
  const elimination = event.pairing === 'elimination'
  const rows = useMemo(
    () => computeStandings(players, elimination ? pairings : pairings.filter(({ stage }) => stage !== 'cut')),
    [players, pairings, elimination],
  )
  // With no game played, every row would be zeros in an arbitrary-looking order, so no table is
  // shown.
  if (!rows.some(({ played }) => played > 0)) return null
  // The computed rows carry only ids. The map finds each row's player without searching the whole
  // list every time.
  const byId = new Map(players.map((player) => [player.id, player]))
  return (
    <Panel title={tr('Standings')}>
      {rows.map((row, at) => (
        <StandingLine
          key={row.playerId}
          rank={at + 1}
          row={row}
          player={byId.get(row.playerId)}
          mine={row.playerId === me?.id}
        />
      ))}
    </Panel>
  )
}

/**
 * An event without teams gives an empty list. Doubles are computed with a flag of their own, and
 * the rosters are built anew from the players whenever the players change.
 */
export function useTeamStandings(): TeamStanding[] {
  const { event, teams, matches, pairings, players } = useEvent()
  const ofPairs = teamFormatFor(event.kind) === 'doubles'
  return useMemo(
    () => (teams.length ? computeTeamStandings(teams, matches, pairings, teamRosters(players), ofPairs) : []),
    [teams, matches, pairings, players, ofPairs],
  )
}

/**
 * Two wins, no draws and one loss with 4 team points and 210 battle points read "2-0-1 · 4 TP ·
 * 210 BP".
 */
export const teamRecordText = ({ wins, draws, losses, teamPoints, battlePoints }: TeamStanding): string =>
  tr('{wins}-{draws}-{losses} · {teamPoints} TP · {battlePoints} BP', {
    wins,
    draws,
    losses,
    teamPoints,
    battlePoints,
  })

function TeamStandings() {
  const { teams, me } = useEvent()
  const rows = useTeamStandings()
  // This return has to stay below the hooks, which must run on every render.
  if (!rows.some(({ played }) => played > 0)) return null
  const byId = new Map(teams.map((team) => [team.id, team]))
  return (
    <Panel title={tr('Standings')}>
      {rows.map((row, at) => {
        // If a row's team isn't among the event's teams, the line still appears, with "n/a" as its
        // name and not faded.
        const team = byId.get(row.teamId)
        return (
          <StandingRow
            key={row.teamId}
            rank={at + 1}
            player={team}
            mine={row.teamId === me?.teamId}
            faded={team?.dropped}
            facts={teamRecordText(row)}
            value={row.teamPoints}
          />
        )
      })}
    </Panel>
  )
}

/**
 * The row knows nothing of how the points were computed: callers pass a finished line of facts and
 * the value to show on the right.
 */
interface StandingRowProps {
  /**
   * If left out, the column stays empty but keeps its width, so names still line up.
   */
  rank?: number
  /** The player or the team. */
  player: { name: string } | undefined
  /**
   * Marks the reader's own player, or the team they belong to.
   */
  mine: boolean
  faded?: boolean
  facts: string
  /** What the table is ordered by. */
  value: string | number
}

export const StandingRow = ({ rank, player, mine, faded, facts, value }: StandingRowProps) => (
  <HighlightableRow mine={mine} faded={faded}>
    <Text variant="mono" tone="muted" style={styles.rank}>
      {rank}
    </Text>
    <View style={styles.texts}>
      <Text numberOfLines={1}>{player?.name ?? tr('n/a')}</Text>
      <Text variant="caption" tone="muted">
        {facts}
      </Text>
    </View>
    <Text variant="mono">{value}</Text>
  </HighlightableRow>
)

interface StandingLineProps {
  rank: number
  row: SwissStanding
  player: EventPlayer | undefined
  mine: boolean
}

/**
 * Rank, player and mine pass through unchanged; only the standing is turned into text here.
 */
function StandingLine({ row, ...line }: StandingLineProps) {
  const { wins, draws, losses, path, sos, vp, matchPoints } = row
  // The path is a string of the letters W, D and L, and each letter is translated by itself. A
  // path of "WWL" is added after the record; an empty path adds nothing, not even the separator. A
  // strength of 0.5 is written with two decimals, as 0.50, before the decimal sign is localized.
  const facts = tr('{wins}-{draws}-{losses}{v} · SoS {toFixed} · {vp} VP', {
    wins,
    draws,
    losses,
    v: path && ` · ${path.replace(/[WDL]/g, (letter) => tr(letter))}`,
    toFixed: withLocalDecimals(sos.toFixed(2)),
    vp,
  })
  return <StandingRow {...line} facts={facts} value={matchPoints} />
}

/**
 * Ranks of one and two digits share a minimum width so that the names start at the same place.
 */
const styles = themedSheet(() => ({
  champion: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  rank: { minWidth: 24 },
  texts: { flex: 1, minWidth: 0 },
}))
