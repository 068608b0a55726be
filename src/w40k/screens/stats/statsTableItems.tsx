import { tg } from '@/i18n/content'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { EDITION_NAMES } from '@/prefs/editions'
import { Pill } from '@/ui/Pill'
import type { PressHandlers } from '@/ui/wayTo'
import { MIN_RANKED_GAMES, type StatsRow } from '@/w40k/battle/log/stats'
import { META_ATTRIBUTION } from '@/w40k/battle/public/mirror'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { FilteredStats } from './figures'
import { FactionRow, StatRow } from './rows'
import { noteListItem, rowsOrNote, ScrollingPills, type StatsListItem, titleListItem } from './statsListItems'
import { factionTitle } from './texts'

// The tables of the statistics page, row by row.

export function factionStatsItems(
  figures: FilteredStats,
  loaded: boolean,
  wayTo: (id: string) => PressHandlers,
): StatsListItem[] {
  const { factions, mirroredGames, leavesOutTeams, leavesOutEditions, leavesOutPatrols } = figures
  const leftOut = [
    leavesOutTeams &&
      tr(' Doubles and team games are left out of faction figures, because a side there fields two armies.'),
    leavesOutPatrols &&
      tr(' Combat Patrol games are left out of faction figures too: a box is a game of its own.'),
  ]
  const credit =
    mirroredGames > 0 &&
    tr(' Includes {toLocaleString} mirrored tournament games. {META_ATTRIBUTION}.', {
      toLocaleString: formatNumberLocal(mirroredGames),
      META_ATTRIBUTION,
    })
  const note = tr(
    'Ranked by win rate. The bar is anchored at 50%: right over-performs, left under-performs. Draws count half, and under {LOW_DATA} games is dimmed and ranks last, since one lucky game should not top the table. Tap a faction for its matchups, missions and detachments.{v}{v2}',
    { LOW_DATA: MIN_RANKED_GAMES, v: leftOut.filter(Boolean).join(''), v2: credit || '' },
  )
  const rows = factions.map(
    (stats, at): StatsListItem => ({
      key: stats.factionId,
      type: 'faction',
      node: <FactionRow rank={at + 1} stats={stats} wayTo={wayTo} />,
    }),
  )
  const empty = () => {
    if (leavesOutPatrols) return tr('Combat Patrol is a game of its own. Choose it above to see its figures.')
    if (leavesOutEditions)
      return tr('Only one edition counts here: {edition}. Other editions’ games are under Battles.', {
        edition: tr(EDITION_NAMES[EDITION_IF_UNNAMED]),
      })
    return tr(
      'No games match these filters yet. Every battle finished in the app lands here automatically, except for King of the Colosseum.',
    )
  }
  return [...rowsOrNote(rows, loaded, empty()), noteListItem('note', note)]
}

const statPieces = (rows: readonly StatsRow[], type: string): StatsListItem[] =>
  rows.map(({ key, factionId, name, games, wins, draws, losses, winRate }, at) => ({
    key,
    type,
    node: (
      <StatRow
        rank={at + 1}
        factionId={factionId}
        title={tg(name)}
        subtitle={factionId && factionTitle(factionId)}
        games={games}
        wins={wins}
        draws={draws}
        losses={losses}
        winRate={winRate}
      />
    ),
  }))

export function detachmentStatsItems(figures: FilteredStats, loaded: boolean): StatsListItem[] {
  const rows = statPieces(figures.detachments(), 'detachment')
  const dispositions = figures.dispositions()
  const empty = tr('No detachment data yet. Detachments come from games logged in Quorvel.')
  const note = tr(
    'From games logged in Quorvel. Ranked by win rate; under {LOW_DATA} games is dimmed and ranks last.',
    { LOW_DATA: MIN_RANKED_GAMES },
  )
  const own = [...rowsOrNote(rows, loaded, empty), noteListItem('note', note)]
  if (!dispositions.length) return own
  return [
    ...own,
    titleListItem('dispositions', tr('Force Disposition Win Rates, Community')),
    ...dispositions.map(
      ({ name, ...played }, at): StatsListItem => ({
        key: `disposition ${name}`,
        type: 'disposition',
        node: <StatRow rank={at + 1} title={tg(name)} {...played} />,
      }),
    ),
    noteListItem(
      'disposition note',
      tr(
        'Every player at qualifying tournaments, pooled across all factions. The source publishes no draws, so a game that is not a win counts as a loss. Tap a faction on the Factions view for its own split. {META_ATTRIBUTION}.',
        { META_ATTRIBUTION },
      ),
    ),
  ]
}

export function missionStatsItems(
  figures: FilteredStats,
  loaded: boolean,
  chosen: string,
  onChoose: (mission: string) => void,
): StatsListItem[] {
  const missions = figures.missionChoices()
  const rows = statPieces(figures.missions(), 'mission')
  const empty = tr('No mission data yet. Missions come from games logged in Quorvel.')
  const choices: StatsListItem = {
    key: 'choices',
    type: 'choices',
    node: (
      <ScrollingPills>
        {[
          <Pill key="" label={tr('All missions')} on={!chosen} onPress={() => onChoose('')} />,
          ...missions.map(({ name, games }) => (
            <Pill
              key={name}
              label={`${tg(name)} · ${games}`}
              on={name === chosen}
              onPress={() => onChoose(name)}
            />
          )),
        ]}
      </ScrollingPills>
    ),
  }
  const note = tr('The win rate on each primary mission, counting only the side that actually played it.')
  return [
    ...(missions.length ? [choices] : []),
    ...rowsOrNote(rows, loaded, empty),
    noteListItem('note', note),
  ]
}
