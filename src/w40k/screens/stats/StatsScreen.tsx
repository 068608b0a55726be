/*
 * Lays out the statistics page as one list: tiles, filters and view pills in the head, and the
 * rows of the chosen view below. The loaded data and the player's filter choices go through
 * `useFilteredStats`, and the resulting figures feed the tiles, four of the views and the faction
 * sheet; the battle archive brings its own data and filters. Both the view and the filters exist
 * twice, as the immediate value that the controls show and as a deferred value that the heavier
 * content follows. Sheets are opened through their controllers and drawn as overlays beside the
 * list.
 */
import { useCallback, useDeferredValue, useState } from 'react'
import { View } from 'react-native'
import { isBackendMissing } from '@/backend/errors'
import { percent } from '@/basics/percent'
import { tg } from '@/i18n/content'
import { formatNumberLocal, tr, trk, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { prettyDate, rangeLabel } from '@/ui/dates'
import { FieldButton } from '@/ui/FieldButton'
import { Icon } from '@/ui/Icon'
import { ListScreen } from '@/ui/ListScreen'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { usePageEffect } from '@/ui/pageOpening'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { type PressHandlers, useWayToPage } from '@/ui/wayTo'
import { gameClaims, useBattles, useDisputedResults } from '@/w40k/battle/BattlesProvider'
import { type ArchivedListOfPlayer, ArchivedListSheet } from './ArchivedListSheet'
import { ArchiveFilters, battleArchiveItems } from './battleArchiveItems'
import { DateRangeSheet } from './DateRangeSheet'
import { FactionDrillIn } from './FactionDrillIn'
import { eventKindFilterOptions, type FilteredStats, type StatsFilters } from './figures'
import { MatchupView } from './MatchupView'
import { StatTile } from './rows'
import { framedAsPanels, ScrollingPills, type StatsListItem } from './statsListItems'
import { detachmentStatsItems, factionStatsItems, missionStatsItems } from './statsTableItems'
import { useBattleArchive } from './useBattleArchive'
import { useFilteredStats, useStatsData } from './useStatistics'

/**
 * Each member needs an entry in `VIEWS` and a case in `pieces`.
 */
type StatsView = 'factions' | 'matchups' | 'detachments' | 'missions' | 'battles'

/**
 * The order here is the order of the pills. `trk` marks the texts for translation, and `tr`
 * translates them when they are rendered, since this array is built once at module load.
 */
const VIEWS: readonly [view: StatsView, label: string, title: string][] = [
  ['factions', trk('Factions'), trk('Faction Win Rates')],
  ['matchups', trk('Matchups'), trk('Faction vs Faction')],
  ['detachments', trk('Detachments'), trk('Detachment Win Rates')],
  ['missions', trk('Missions'), trk('Primary Mission Win Rates')],
  ['battles', trk('Battles'), trk('Battle Archive')],
]

/**
 * These three stand outside the component so that the list receives the same functions on each
 * render.
 */
const nodeOf = ({ node }: StatsListItem) => node
const keyOf = ({ key }: StatsListItem) => key
const typeOf = ({ type }: StatsListItem) => type

/** Statistics over the games of all players, and an archive of these games. */
export function StatsScreen() {
  const { faction } = useFactionTheme()
  const data = useStatsData()
  const [view, setView] = useState<StatsView>('factions')
  // The filters are held here and not in the views, so they survive a change of view. A mission
  // picked on the missions view goes on narrowing the figures of the others.
  const [choices, setChoices] = useState<StatsFilters>({ source: 'all', range: {}, mission: '' })
  const dates = useSheetController<'range'>()
  // Height of the other views' filters. The archive's filters get as much room, so that the pills below don't move.
  const [filtersHeight, setFiltersHeight] = useState(0)
  // Carries the id of the faction to drill into. The sheet looks its figures up again on each
  // render, so they follow the filters.
  const details = useSheetController<string>()
  const lists = useSheetController<ArchivedListOfPlayer>()
  // A single id, so at most one game of the archive is expanded at a time.
  const [openGame, setOpenGame] = useState<string>()
  // Deferred, so that a tap responds at once and the figures follow.
  const figures = useFilteredStats(data, useDeferredValue(choices))
  // Lags behind `view` while React prepares the new rows. Rows and title both use this value, so a
  // title never stands above the rows of another view.
  const shownView = useDeferredValue(view)
  const archive = useBattleArchive(shownView === 'battles')
  // `void` makes the callback return undefined, so the result of `refresh` isn't handed over as if
  // it were a cleanup function.
  usePageEffect(() => void gameClaims.refresh(), [])

  // Merges into the latest state, so setting one filter keeps the others: `choose({ mission })`
  // leaves the source and the date range as they were.
  const choose = useCallback(
    (more: Partial<StatsFilters>) => setChoices((chosen) => ({ ...chosen, ...more })),
    [],
  )
  // A tap on the open game closes it, and a tap on another game moves the expansion there.
  const toggleGame = useCallback((id: string) => setOpenGame((open) => (open === id ? undefined : id)), [])

  // Builds the rows of the deferred view. The matchups are a single row that lays itself out,
  // while the other views get their rows from item builders. The switch covers each `StatsView`,
  // so it needs no default.
  const pieces = (): StatsListItem[] => {
    switch (shownView) {
      case 'factions':
        return factionStatsItems(figures, data.loaded, details.way)
      case 'matchups':
        return [
          {
            key: 'matchups',
            type: 'matchups',
            node: (
              <MatchupView
                table={figures.factions}
                ownGames={figures.ownGames}
                loaded={data.loaded}
                community={figures.matchups}
                weekends={data.weekends}
              />
            ),
          },
        ]
      case 'detachments':
        return detachmentStatsItems(figures, data.loaded)
      case 'missions':
        // Receives the immediate mission and not the deferred one, so the selection can change at
        // once while the figures are still being worked out.
        return missionStatsItems(figures, data.loaded, choices.mission, (mission) => choose({ mission }))
      case 'battles':
        // The filters in `choices` aren't passed on here. The archive is narrowed by the controls
        // of `ArchiveFilters`, which share the `archive` object with these rows.
        return battleArchiveItems({
          archive,
          recent: data.recent,
          openGame,
          onToggle: toggleGame,
          wayToList: lists.way,
        })
    }
  }
  // The first week is taken as the newest, so this relies on the order of `weeks`. It is undefined
  // when there are none, and the tiles then show the top faction instead.
  const newestWeek = data.weeks[0]?.periodStart
  // The assertion holds because `VIEWS` has an entry for each `StatsView`. Index 2 is the long
  // title; index 1 is the short label of the pill.
  const title = VIEWS.find(([key]) => key === shownView)![2]
  // Framing comes first and the tournaments row is added after it, because that row already brings
  // a `Panel` of its own.
  const rows = framedAsPanels(pieces())
  if (shownView !== 'battles' && data.mirrored)
    rows.push({ key: 'tournaments', type: 'tournaments', node: <TournamentsPanel /> })

  // In the head, the filters and the highlighted pill follow `view` and so answer the tap
  // directly. For a moment they may belong to a different view than the title and the rows, which
  // wait for `shownView`.
  return (
    <ListScreen
      rows={rows}
      renderRow={nodeOf}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          <ScreenHeader title={tr('Statistics')} overline={tr('The living meta')} />
          <Tiles figures={figures} loaded={data.loaded} newestWeek={newestWeek} />
          <Conflicts />
          {view === 'battles' ? (
            <View style={[styles.filters, { minHeight: filtersHeight }]}>
              <ArchiveFilters archive={archive} />
            </View>
          ) : (
            <View onLayout={({ nativeEvent }) => setFiltersHeight(nativeEvent.layout.height)}>
              <Filters
                sources={eventKindFilterOptions(data.games)}
                choices={choices}
                onChoose={choose}
                dates={dates.way('range')}
              />
            </View>
          )}
          <ScrollingPills>
            {VIEWS.map(([key, label]) => (
              <Pill key={key} label={tr(label)} on={key === view} onPress={() => setView(key)} />
            ))}
          </ScrollingPills>
          {data.error !== null && (
            <Panel>
              <Text tone="warning" accessibilityLiveRegion="polite">
                {isBackendMissing(data.error)
                  ? tr('Stats aren’t available yet. Check back shortly.')
                  : tr('Couldn’t load stats: {error}', { error: data.error })}
              </Text>
            </Panel>
          )}
          {/*
           * The header names the mission that the player has chosen on the missions view, as it filters this view too.
           */}
          <Panel
            openBelow
            style={styles.listTitle}
            title={tr(title)}
            headerRight={
              shownView !== 'missions' && shownView !== 'battles' && choices.mission
                ? tg(choices.mission)
                : undefined
            }
          />
        </View>
      }
      overlays={
        <>
          <SheetHost of={dates}>
            {(_, isOpen) => (
              <DateRangeSheet
                visible={isOpen}
                range={choices.range}
                accent={faction.accent}
                onClose={dates.close}
                onApply={(range) => {
                  // Only the range is passed, so the source and the mission stay in force when new
                  // dates are applied.
                  choose({ range })
                  dates.close()
                }}
              />
            )}
          </SheetHost>
          <SheetHost of={details}>
            {(drilled, isOpen) => (
              <FactionDrillIn
                visible={isOpen}
                stats={figures.factions.find(({ factionId }) => factionId === drilled)}
                weeks={figures.weeks}
                onClose={details.close}
              />
            )}
          </SheetHost>
          <SheetHost of={lists}>
            {(list, isOpen) => isOpen && <ArchivedListSheet {...list} onClose={lists.close} />}
          </SheetHost>
        </>
      }
    />
  )
}

// ---- The head ----

interface TilesProps {
  figures: FilteredStats
  /** Whether the games have loaded. Before that, their number isn't known. */
  loaded: boolean
  /**
   * Picks the middle tile: with a week it shows how far the community data reaches, without one
   * the top faction and its win rate.
   */
  newestWeek?: string
}

/**
 * A dash stands for a number that isn't known yet, and "n/a" for one that doesn't exist after
 * loading. The middle tile shows its date or win rate as soon as it has one, without waiting for
 * `loaded`.
 */
function Tiles({ figures, loaded, newestWeek }: TilesProps) {
  const { faction } = useFactionTheme()
  const accent = accentOnPage(faction.accent)
  // The games tile adds both sources: 40 own games and 1200 mirrored ones are shown as 1240.
  const { ownGames, mirroredGames, factions, topFaction } = figures
  // Can be undefined in two ways: there is no top faction, or its id has no entry in `Factions`.
  // In the second case the win rate is still shown, with "n/a" as the name and the player's own
  // accent colour.
  const top = topFaction && Factions[topFaction.factionId]
  return (
    <Panel accent>
      <View style={styles.tiles}>
        <StatTile
          label={tr('Games')}
          num={loaded ? formatNumberLocal(ownGames + mirroredGames) : '–'}
          accent={accent}
        />
        {newestWeek !== undefined && (
          <StatTile label={tr('Community To')} num={prettyDate(newestWeek, false)} accent={accent} />
        )}
        {newestWeek === undefined && (
          <StatTile
            label={topFaction ? tr('Top · {v}', { v: top?.short ?? tr('n/a') }) : tr('Top Faction')}
            num={topFaction ? percent(topFaction.winRate) : loaded ? tr('n/a') : '–'}
            accent={top ? accentOnPage(top.accentBright) : accent}
          />
        )}
        <StatTile label={tr('Factions')} num={loaded ? String(factions.length) : '–'} accent={accent} />
      </View>
    </Panel>
  )
}

/** The player's own games that aren't counted, because the other phone reports a different result. */
function Conflicts() {
  const wayTo = useWayToPage()
  const pending = useDisputedResults()
  const battles = useBattles((state) => state.battles)
  // A battle needs a room code to count as linked. After that either sign is enough: a dispute
  // that is pending now, or one that the player has dismissed. Dismissing therefore doesn't remove
  // a battle from this notice.
  const disputed = battles.filter(
    ({ id, roomCode, disputeDismissedAt }) =>
      roomCode && (disputeDismissedAt || pending.some(({ battleId }) => battleId === id)),
  )
  // Takes the first match as the newest, which relies on the order in which the provider keeps its
  // battles.
  const [newest] = disputed
  // Past this point there is at least one disputed battle, so the count given to `trn` is never
  // zero and the link has an id to open.
  if (!newest) return null
  return (
    <Pressable
      accessibilityRole="button"
      {...wayTo({ pathname: '/battle/[id]', params: { id: newest.id } })}
      style={({ pressed }) => [styles.conflicts, pressed && styles.pressed]}
    >
      <Text variant="bodySm" style={styles.grow}>
        {trn(
          disputed.length,
          'One of your linked games has two different reported results, so it is not counted here. Open it to review both accounts.',
          '{n} of your linked games have conflicting reported results, so they are not counted here. Open the newest to review.',
        )}
      </Text>
      <Icon name="chevron-right" size={16} color={Palette.warning} />
    </Pressable>
  )
}

interface FiltersProps {
  sources: ReturnType<typeof eventKindFilterOptions>
  choices: StatsFilters
  /**
   * Receives just the filter that changed; the owner of the state merges it with the rest.
   */
  onChoose: (choices: Partial<StatsFilters>) => void
  /** Opens the date range picker. */
  dates: PressHandlers
}

function Filters({ sources, choices, onChoose, dates }: FiltersProps) {
  // The same text is the visible label and part of the spoken one, so a screen reader announces
  // the range that is on display.
  const range = rangeLabel(choices.range)
  return (
    <View style={styles.filters}>
      <ScrollingPills>
        {sources.map(([source, label]) => (
          <Pill
            key={source}
            label={tr(label)}
            on={source === choices.source}
            onPress={() => onChoose({ source })}
          />
        ))}
      </ScrollingPills>
      <FieldButton
        label={range}
        sub={tr('DATES')}
        accessibilityLabel={tr('Date range: {range}. Change', { range })}
        {...dates}
      />
    </View>
  )
}

/**
 * Leads from the statistics to the separate tournaments page. It appears below the rows when the
 * data is mirrored, on every view but the battle archive.
 */
function TournamentsPanel() {
  const wayTo = useWayToPage()
  return (
    <Panel title={tr('Tournament Lists')} style={styles.title}>
      <View style={styles.filters}>
        <Text variant="bodySm" tone="secondary">
          {tr('Top 4 lists from recent Grand Tournaments. Read them, or copy one into your lists.')}
        </Text>
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Browse Tournaments')}
          {...wayTo('/tournaments')}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  tiles: { flexDirection: 'row', gap: Spacing.two },
  filters: { gap: Spacing.two },
  conflicts: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.three,
    borderWidth: 1,
    borderColor: Palette.warning,
    borderRadius: Radius.md,
  },
  grow: { flex: 1, minWidth: 0 },
  pressed: { opacity: 0.7 },
  title: { marginTop: Spacing.three },
  // Cancels the gap that the list leaves below its head.
  listTitle: { marginBottom: -Spacing.three },
}))
