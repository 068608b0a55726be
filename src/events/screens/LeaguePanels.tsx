/*
 * Shows a league's rules, its table and the organizer's point adjustments. League loads the
 * adjustments and computes the standings from them together with the event's players and pairings,
 * so a change in any of these recalculates the table. The table and the adjustments appear only
 * once they have something to show. Whoever runs the event can withdraw an adjustment in the web
 * app.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { useQuery } from '@/community/useQuery'
import {
  adjustmentsNewestFirst,
  computeLeagueStandings,
  escalationAt,
  gameDay,
  type LeagueStanding,
  leagueConfig,
  leagueSummary,
  signedPoints,
} from '@/events/league'
import type { EventAdjustment } from '@/events/records'
import { subscribeEventAdjustments } from '@/events/service/live'
import { removeEventAdjustment } from '@/events/service/organizing'
import { leagueAdjustmentsAvailable, listEventAdjustments } from '@/events/service/reads'
import { joinWithColon, tr, trn, withLocalDecimals } from '@/i18n/tr'
import { isWebApp } from '@/platform/webApp'
import { themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { todayIso } from '@/ui/dates'
import { FormPanel } from '@/ui/FormPanel'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { useEvent, useEventAction } from './EventProvider'
import { eventDateText } from './eventTexts'
import { HighlightableRow } from './GameRow'
import { StandingRow } from './Standings'

/**
 * One shared array instead of a new one for each render, so that the memoized standings aren't
 * recalculated while nothing has loaded.
 */
const NO_ADJUSTMENTS: readonly EventAdjustment[] = []
/** How often to reload the adjustments of a private event: people who only have its code get no change notices. */
const REREAD_MS = 30_000

/** Points that the organizer added or deducted, kept up to date. */
function useAdjustments() {
  // The field is renamed because "private" is a reserved word in strict mode.
  const { id, code, private: hidden } = useEvent().event
  // The code is part of the key and the request only for a private event. For a public one, false
  // takes its place.
  const { data, error, reload } = useQuery(`${id}|${hidden && code}`, async () =>
    (await leagueAdjustmentsAvailable())
      ? listEventAdjustments(id, hidden && code)
      : { data: NO_ADJUSTMENTS, error: null },
  )
  usePageEffect(() => subscribeEventAdjustments(id, reload), [id, reload])
  usePageEffect(() => {
    // A public event relies on the notices above and needs no timer.
    if (!hidden) return
    const timer = setInterval(reload, REREAD_MS)
    return () => clearInterval(timer)
  }, [hidden, reload])
  // Until data arrives, the standings are computed without adjustments. The failure is passed on
  // separately, so that the page can say that points may be missing.
  return { adjustments: data ?? NO_ADJUSTMENTS, failed: error !== undefined }
}

/** The rules of a league, its table and the organizer's point adjustments. */
export function LeaguePanels() {
  // The hooks are in a component of their own, so that other kinds of event don't load adjustments
  // or compute standings.
  return useEvent().event.kind === 'league' ? <League /> : null
}

function League() {
  const { event, players, pairings } = useEvent()
  // Memoized because the settings are a dependency of the standings below, and a new object on
  // each render would recalculate them every time.
  const settings = useMemo(() => leagueConfig(event.league), [event.league])
  const { adjustments, failed } = useAdjustments()
  const rows = useMemo(
    () => computeLeagueStandings(players, pairings, settings, adjustments),
    [players, pairings, settings, adjustments],
  )
  const week = escalationAt(settings, todayIso())
  const ladder = settings.ranking === 'ladder'
  // Hides a table in which nobody has anything yet. Eight players with 0 recorded games and no
  // adjustments give no table, while a single deduction of 5 points is enough to show it.
  const played = rows.some(({ recorded, adjusted }) => recorded > 0 || adjusted !== 0)
  return (
    <>
      <FormPanel title={tr('League')}>
        <Text variant="bodySm" tone="secondary">
          {leagueSummary(settings)}
        </Text>
        {week && <Text>{tr('This week: {points} pts', { points: week.points })}</Text>}
      </FormPanel>
      {played && <Table rows={rows} ladder={ladder} minGames={settings.minGames ?? 0} />}
      {(adjustments.length > 0 || failed) && (
        <Adjustments adjustments={adjustments} failed={failed} ladder={ladder} />
      )}
    </>
  )
}

interface TableProps {
  rows: readonly LeagueStanding[]
  ladder: boolean
  /**
   * Only used in the caption: which rows are provisional is already settled in each row's ranked
   * flag.
   */
  minGames: number
}

/**
 * Relies on the rows arriving in table order, which filtering keeps. If A and C are ranked and B
 * between them is not, A gets rank 1, C gets rank 2, and B follows below the caption without a
 * number.
 */
function Table({ rows, ladder, minGames }: TableProps) {
  const ranked = rows.filter((row) => row.ranked)
  const provisional = rows.filter((row) => !row.ranked)
  return (
    <Panel title={tr('Standings')}>
      {ranked.map((row, at) => (
        <LeagueLine key={row.playerId} rank={at + 1} row={row} ladder={ladder} />
      ))}
      {provisional.length > 0 && (
        <Text variant="caption" tone="muted">
          {trn(
            minGames,
            'Provisional: fewer than {n} game played',
            'Provisional: fewer than {n} games played',
          )}
        </Text>
      )}
      {provisional.map((row) => (
        <LeagueLine key={row.playerId} row={row} ladder={ladder} />
      ))}
    </Panel>
  )
}

/**
 * The rank is left out for provisional players.
 */
function LeagueLine({ rank, row, ladder }: { rank?: number; row: LeagueStanding; ladder: boolean }) {
  const { players, me } = useEvent()
  const { playerId, wins, draws, losses, played, recorded, vp, adjusted, winRate, points } = row
  const player = players.find(({ id }) => id === playerId)
  // For 3 wins, 1 draw and no losses with 4 of 6 recorded games counted, the line starts "3-1-0 ·
  // 4/6 counted". Without an adjustment the last entry is false and is filtered out before
  // joining.
  const facts = [
    `${wins}-${draws}-${losses}`,
    tr('{played}/{recorded} counted', { played, recorded }),
    tr('{vp} VP', { vp }),
    adjusted !== 0 && tr('{points} adjusted', { points: signedPoints(adjusted) }),
  ]
  // A player without counted games has no meaningful rate, so text replaces it. Otherwise two wins
  // in three games, as a rate of 2/3, would read 0.667, with the decimal sign of the player's
  // language.
  const rate = played ? withLocalDecimals(winRate.toFixed(3)) : tr('n/a')
  return (
    <StandingRow
      rank={rank}
      player={player}
      mine={playerId === me?.id}
      faded={player?.dropped}
      facts={facts.filter(Boolean).join(' · ')}
      value={ladder ? rate : points}
    />
  )
}

interface AdjustmentsProps {
  adjustments: readonly EventAdjustment[]
  failed: boolean
  ladder: boolean
}

function Adjustments({ adjustments, failed, ladder }: AdjustmentsProps) {
  const { players, me, runs } = useEvent()
  // One action serves all rows, so while a withdrawal is running, every Withdraw button is
  // disabled.
  const { busy, problem, run } = useEventAction()
  // Takes the name from the row, so that the question shows the same fallback name if the player
  // can't be found.
  const askToWithdraw = ({ id, points, reason }: EventAdjustment, name: string) =>
    confirm({
      title: tr('Withdraw this adjustment?'),
      message: `${name}: ${signedPoints(points)} · ${reason}`,
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Withdraw'),
          style: 'destructive',
          // Nothing is removed until the organizer presses this button in the dialog.
          onPress: () => void run(() => removeEventAdjustment(id)),
        },
      ],
    })
  return (
    <Panel title={tr('Adjustments')}>
      {failed && (
        <Text variant="bodySm" tone="warning">
          {tr('The adjustments could not be loaded. The standings may be missing some points.')}
        </Text>
      )}
      {adjustmentsNewestFirst(adjustments).map((adjustment) => {
        const { id, playerId, points, reason } = adjustment
        const player = players.find((each) => each.id === playerId)
        const day = eventDateText(gameDay(adjustment))
        // An adjustment whose player isn't in the list still gets a row, so that the organizer can
        // see and withdraw it.
        const name = player?.name ?? tr('a player')
        return (
          <HighlightableRow key={id} mine={playerId === me?.id} faded={player?.dropped}>
            <View style={styles.texts}>
              <Text numberOfLines={1}>{name}</Text>
              <Text variant="caption" tone="muted">
                {day ? `${reason} · ${day}` : reason}
              </Text>
            </View>
            <Text variant="mono" tone={points > 0 ? 'success' : 'danger'}>
              {signedPoints(points)}
            </Text>
            {runs && isWebApp && (
              <LinkButton
                small
                label={tr('WITHDRAW')}
                accessibilityLabel={joinWithColon(tr('Withdraw'), name)}
                disabled={busy}
                onPress={() => askToWithdraw(adjustment, name)}
              />
            )}
          </HighlightableRow>
        )
      })}
      {ladder && adjustments.length > 0 && (
        <Text variant="caption" tone="muted">
          {tr('Not counted: this league ranks on win rate.')}
        </Text>
      )}
      <Notice tone="danger" text={problem} />
    </Panel>
  )
}

const styles = themedSheet(() => ({ texts: { flex: 1, minWidth: 0 } }))
