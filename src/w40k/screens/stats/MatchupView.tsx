/*
 * Shows how one faction has fared against its opponents, from two sources: the community matchups
 * and the games logged in the app. The pills offer the factions found in either source, and the
 * chosen one selects rows from both. Community rows lead when there are any: they then supply the
 * game total and the footnote, and the logged games follow under a caption of their own. Without
 * them the logged games stand alone, with a footnote to match.
 */
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { formatNumberLocal, tr, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { Spacing, themedSheet } from '@/theme/tokens'
import { prettyDate } from '@/ui/dates'
import { Pill } from '@/ui/Pill'
import { SideScroll } from '@/ui/SideScroll'
import { Text } from '@/ui/Text'
import type { FactionStats } from '@/w40k/battle/log/publicStats'
import {
  type FactionMatchup,
  LH_ATTRIBUTION,
  LOW_MATCHUP_GAMES,
  MIN_GOING_FIRST_GAMES,
  marginLabel,
  matchupFactions,
  matchupGameCount,
  matchupSpread,
} from '@/w40k/battle/public/mirror'
import { MIN_MATCHUP_GAMES, OwnGamesRow } from './FactionDrillIn'
import { EmptyNote, MiniRow, NameStrip } from './rows'
import { factionTitle, winLossRecordText } from './texts'

interface MatchupViewProps {
  table: readonly FactionStats[]
  /** How many of the filtered games were logged in this app, by any player. */
  ownGames: number
  /**
   * Decides what an empty view renders: nothing until this is true, then a text that explains the
   * lack of matchups.
   */
  loaded: boolean
  community: readonly FactionMatchup[]
  weekends: readonly string[]
}

/** The results of one faction against each of the others. */
export function MatchupView({ table, ownGames, loaded, community, weekends }: MatchupViewProps) {
  // Starts as an id that matches no pill, so the first choice is shown until the player taps one.
  const [chosen, choose] = useState('')
  const choices = useMemo(() => {
    const own = table.filter(({ matchups }) => matchups.length > 0).map(({ factionId }) => factionId)
    // A Set keeps the order of first insertion, so the community's factions come first and
    // factions known just from logged games are appended. A faction in both sources gets one pill.
    return [...new Set([...matchupFactions(community), ...own])]
  }, [table, community])
  // Worked out on each render instead of being reset in state. If new filters remove the chosen
  // faction, the first choice takes its place, and the player's choice returns once the faction
  // does.
  const shown = choices.includes(chosen) ? chosen : choices[0]
  // An empty `choices` gives undefined here. The return has to stay below the hooks, since React
  // needs the same hooks to run on each render.
  if (shown === undefined) return loaded ? <EmptyNote text={emptyText(ownGames)} /> : null

  const spread = matchupSpread(community, shown)
  const own = table.find(({ factionId }) => factionId === shown)?.matchups ?? []
  // One source is summed, never both together. Community rows of 12 and 5 games give 17, even if
  // the logged rows hold 3 more.
  const headToHead = (spread.length ? spread : own).reduce((sum, { games }) => sum + games, 0)
  return (
    <View style={styles.rows}>
      <SideScroll contentContainerStyle={styles.choices} accessibilityRole="radiogroup">
        {choices.map((id) => (
          <Pill
            key={id}
            role="radio"
            label={Factions[id]?.short ?? id}
            on={id === shown}
            onPress={() => choose(id)}
          />
        ))}
      </SideScroll>
      <NameStrip
        factionId={shown}
        title={factionTitle(shown)}
        record={tr('{headToHead}g head to head', { headToHead })}
      />
      <View>
        {spread.map((row) => (
          <MiniRow
            key={row.opponentId}
            title={factionTitle(row.opponentId)}
            record={communityRecord(row)}
            winRate={row.winRate}
            dim={row.games < LOW_MATCHUP_GAMES}
          />
        ))}
      </View>
      {own.length > 0 && (
        <View>
          {spread.length > 0 && (
            <Text variant="caption" tone="muted">
              {tr('From games logged in Quorvel')}
            </Text>
          )}
          {own.map((row) => (
            <OwnGamesRow key={row.key} row={row} title={factionTitle(row.key)} fewest={MIN_MATCHUP_GAMES} />
          ))}
        </View>
      )}
      <Text variant="caption" tone="muted">
        {spread.length
          ? communityNote(community, weekends)
          : tr(
              'How {v} fares against each faction it has met, from games logged in Quorvel. Under 3 games is dimmed.',
              { v: factionTitle(shown) },
            )}
      </Text>
    </View>
  )
}

/**
 * A count above zero means that games exist but none gave a matchup, so the text asks for both
 * sides to be recorded. Zero leads to the advice to log a first game.
 */
const emptyText = (ownGames: number): string =>
  ownGames
    ? tr('No head-to-head games yet. Matchups need both sides recorded.')
    : tr(
        'Matchups come from games logged in Quorvel. Finish a battle in Battle Mode, or log one played elsewhere, and the spread starts here.',
      )

function communityRecord(row: FactionMatchup): string {
  const { games, winRate } = row.goingFirst
  // Becomes `false` when too few games were played with the first turn, and the `filter(Boolean)`
  // below then drops it, along with any other empty part, so that no stray separator is left.
  const first = games >= MIN_GOING_FIRST_GAMES && tr('1st {winRate}', { winRate: percent(winRate) })
  return [winLossRecordText(row), marginLabel(row.avgDiff), first].filter(Boolean).join(' · ')
}

function communityNote(community: readonly FactionMatchup[], [first, ...more]: readonly string[]): string {
  // The first weekend in the list is taken as the start of the period, so the order of `weekends`
  // matters. An empty list leaves this undefined, and the note then omits the whole phrase about
  // weekends. With three weekends `more` holds two, and adding 1 restores the count of 3.
  const since = first && { weekendLabel: prettyDate(first) }
  return tr(
    '{toLocaleString} games from every player at qualifying tournaments{v}. The margin is the average victory-point difference; "1st" is the win rate with the first turn, over {MIN_GOING_FIRST_GAMES} or more such games. Under {LOW_MATCHUP_GAMES} games is dimmed. {LH_ATTRIBUTION}.',
    {
      toLocaleString: formatNumberLocal(matchupGameCount(community)),
      v: since
        ? trn(
            more.length + 1,
            ', {n} weekend since {weekendLabel}',
            ', {n} weekends since {weekendLabel}',
            since,
          )
        : '',
      MIN_GOING_FIRST_GAMES,
      LOW_MATCHUP_GAMES,
      LH_ATTRIBUTION,
    },
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  choices: { gap: Spacing.two },
}))
