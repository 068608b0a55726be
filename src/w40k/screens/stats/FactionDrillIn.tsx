/*
 * Shows a sheet with one faction's record, broken down by opponent, mission and detachment. The
 * numbers come from two sources that are kept apart: games logged in the app arrive ready in
 * `stats`, while the outside tournament rows are summed up here by disposition. Sections for
 * logged games show a note when they are empty, but the one for tournaments is left out.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { tg } from '@/i18n/content'
import { formatNumberLocal, tr, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Overlay } from '@/ui/Overlay'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import type { FactionStats } from '@/w40k/battle/log/publicStats'
import { MIN_RANKED_GAMES, type StatsRow } from '@/w40k/battle/log/stats'
import { dispositionStats, META_ATTRIBUTION, type MetaFactionRow } from '@/w40k/battle/public/mirror'
import { MiniRow } from './rows'
import { factionTitle, winLossRecordText } from './texts'

/** Matchups with fewer games are dimmed. The limit is lower than for factions, which have more games. */
export const MIN_MATCHUP_GAMES = 3
/**
 * The rows are cut, not sorted, so which ones appear depends on the order in which the statistics
 * deliver them.
 */
const MOST_ROWS = 5
const MOST_DETACHMENTS = 6

interface FactionDrillInProps {
  visible: boolean
  /** Undefined if the filters leave the faction no games. */
  stats: FactionStats | undefined
  /** Weekly tournament results from outside sources that match the filters. */
  weeks: readonly MetaFactionRow[]
  /**
   * Used both by the sheet itself and by the "Done" button. The button stands outside the check
   * for `stats`, so the sheet can be left even when there is nothing to show.
   */
  onClose: () => void
}

/** The results of one faction by opponent, mission and detachment. */
export const FactionDrillIn = ({ visible, stats, weeks, onClose }: FactionDrillInProps) => (
  <Overlay visible={visible} onRequestClose={onClose}>
    <BottomSheet onClose={onClose} testID="faction-detail">
      {stats && <Faction stats={stats} weeks={weeks} />}
      <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={onClose} />
    </BottomSheet>
  </Overlay>
)

/**
 * Only rendered when there are statistics, so nothing in here has to deal with missing ones.
 */
function Faction({ stats, weeks }: { stats: FactionStats; weeks: readonly MetaFactionRow[] }) {
  const { factionId, games, wins, draws, losses, winRate } = stats
  // Undefined for a faction without a theme. The header then uses the normal text colour.
  const accent = Factions[factionId]?.accent
  // The weekly rows are passed in unfiltered by faction, so the id is needed to pick out this one.
  // An empty result hides the whole section, including the note on its source.
  const dispositions = dispositionStats(weeks, factionId)
  return (
    <>
      <SheetHeader
        eyebrow={tr('FACTION DETAIL')}
        title={factionTitle(factionId)}
        accent={accent ? accentOnPage(accent) : Palette.text}
        caption={trn(
          games,
          '{toLocaleString} game · {wins}-{draws}-{losses} · {winRate} win rate',
          '{toLocaleString} games · {wins}-{draws}-{losses} · {winRate} win rate',
          { toLocaleString: formatNumberLocal(games), wins, draws, losses, winRate: percent(winRate) },
        )}
      />
      <SheetScrollView contentContainerStyle={styles.content}>
        <Points stats={stats} />
        <DrillSection title={tr('Matchups')} empty={tr('No recorded games against another faction yet.')}>
          {stats.matchups.slice(0, MOST_ROWS).map((row) => (
            <OwnGamesRow key={row.key} row={row} title={factionTitle(row.key)} fewest={MIN_MATCHUP_GAMES} />
          ))}
        </DrillSection>
        <DrillSection title={tr('Missions')} empty={tr('No primary missions recorded yet.')}>
          {stats.missions.slice(0, MOST_ROWS).map((row) => (
            <OwnGamesRow key={row.key} row={row} title={tg(row.name)} />
          ))}
        </DrillSection>
        <DrillSection title={tr('Detachments')} empty={tr('No detachments recorded yet.')}>
          {stats.detachments.slice(0, MOST_DETACHMENTS).map((row) => (
            <OwnGamesRow key={row.key} row={row} title={tg(row.name)} />
          ))}
        </DrillSection>
        {dispositions.length > 0 && (
          <DrillSection title={tr('Force Dispositions, Community')}>
            {dispositions.map((row) => (
              <MiniRow
                key={row.name}
                title={tg(row.name)}
                record={winLossRecordText(row)}
                winRate={row.winRate}
              />
            ))}
            <Text variant="caption" tone="muted">
              {tr(
                'Full-field tournament records by Force Disposition. The source publishes no draws, so a game that is not a win counts as a loss. {META_ATTRIBUTION}.',
                { META_ATTRIBUTION },
              )}
            </Text>
          </DrillSection>
        )}
      </SheetScrollView>
    </>
  )
}

function Points({ stats: { scoredGames, avgScore, avgAgainst } }: { stats: FactionStats }) {
  // The limit applies to the games with a recorded score, not to all games. A faction with many
  // games can therefore still get this note instead of an average.
  if (scoredGames < MIN_RANKED_GAMES)
    return (
      <Text variant="caption" tone="muted">
        {tr('No victory-point average yet: {scoredGames} of these games recorded a score.', { scoredGames })}
      </Text>
    )
  // Both averages are rounded to whole points, so 71.5 scored is shown as 72.
  return (
    <Text variant="bodySm" tone="secondary">
      {tr(
        'Averages {toFixed} VP and concedes {toFixed2}, over {toLocaleString} games that recorded a score.',
        {
          toFixed: Math.round(avgScore),
          toFixed2: Math.round(avgAgainst),
          toLocaleString: formatNumberLocal(scoredGames),
        },
      )}
    </Text>
  )
}

/**
 * With `fewest` at 3, a row with 2 games is dimmed and one with 3 is not. Callers that leave it
 * out get the stricter limit used for ranking.
 */
interface OwnRowProps {
  row: StatsRow
  title: string
  /** The row is dimmed if it has fewer games than this. */
  fewest?: number
}

/** Row for games logged in the app. */
export const OwnGamesRow = ({ row, title, fewest = MIN_RANKED_GAMES }: OwnRowProps) => (
  <MiniRow title={title} record={winLossRecordText(row)} winRate={row.winRate} dim={row.games < fewest} />
)

interface DrillSectionProps {
  title: string
  /**
   * Can be left out if the caller only renders the section when it has rows, as the one for
   * dispositions does.
   */
  empty?: string
  /**
   * Must be an array, because its length decides whether the note appears. A single mapped list is
   * passed on as that very array, so no rows means length 0. If something else stands beside the
   * list, React wraps the two into an array of length 2, and the section never counts as empty.
   */
  children: ReactNode[]
}

/**
 * The title is put into capitals after translation, so callers pass it in normal spelling.
 */
function DrillSection({ title, empty, children }: DrillSectionProps) {
  return (
    <View>
      <Text variant="label" tone="muted" accessibilityRole="header">
        {title.toUpperCase()}
      </Text>
      {children.length > 0 ? (
        children
      ) : (
        <Text variant="caption" tone="muted" style={styles.empty}>
          {empty}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  content: { gap: Spacing.three, paddingTop: Spacing.two },
  empty: { paddingTop: Spacing.one },
}))
