/*
 * Shows an organizer the games of one round at a time, with the disputed games of all rounds above
 * them, and opens a sheet to enter or correct a result. The contests come in as a prop and are
 * sorted into lists on each render; the only state kept here is the chosen group and what the
 * sheet controller holds. Pressing a row hands the game's id to that controller, and the sheet
 * finds the game again among the current contests. The `busy` flag and the `run` function are
 * passed on to whatever changes data.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { roundNumbersOf } from '@/events/league'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { Contest } from '../contests'
import type { EventAction } from '../EventProvider'
import { GameOpponents, HighlightableRow } from '../GameRow'
import { type EntrantNameLookup, ResultSheet, useEntrantNames } from '../ResultSheet'
import { TakeBackButton } from './TakeBackButton'

/**
 * Shares the type of the round numbers, so it must never equal the number of a real round.
 */
const LOGGED_GROUP = 0

/** The games of one round, with a button on each to enter its result. */
export function RoundResults({ contests, ...action }: EventAction & { contests: readonly Contest[] }) {
  // The action also stays whole, because the result sheet takes all of it.
  const { busy, run } = action
  // Keeps the group together with the group that was latest when it was tapped. With rounds 1 to
  // 3, tapping round 2 stores group 2 and latest 3. Once round 4 is paired, latest is 4, the
  // stored 3 no longer matches and round 4 is shown.
  const [chosen, setChosen] = useState<{ group: number; latest: number }>()
  // Holds only the id of the chosen game, so that the sheet shows reports that arrive while it is open.
  const sheet = useSheetController<string>()
  const nameOf = useEntrantNames()
  // Logged games are left out, since they form a group of their own whatever their round. The code
  // below takes the first number as the latest round, so the order of this list matters.
  const rounds = roundNumbersOf(contests.filter(({ logged }) => !logged))
  // The logged group goes last, so it is the default only when there are no other rounds.
  const groups = contests.some(({ logged }) => logged) ? [...rounds, LOGGED_GROUP] : rounds
  const disputed = contests.filter((contest) => contest.disputed)
  // Without contests there is no group, and nothing is rendered. The hooks have to stay above that
  // return, so that they run in the same order on each render.
  const [latest] = groups
  if (latest === undefined) return null
  // Show the latest round, unless the user has chosen another one since it was paired.
  const shown = chosen?.latest === latest && groups.includes(chosen.group) ? chosen.group : latest
  // Disputed games are listed above; shown again here, one would look like a second game between the same players.
  const rows = contests.filter(
    ({ logged, round, second, disputed }) =>
      second !== null && !disputed && (shown === LOGGED_GROUP ? logged : !logged && round === shown),
  )
  // Games inside a match get their own list, apart from the results of the round. Contests without
  // a second side were already filtered out, as there is no result to enter for them.
  const games = rows.filter(({ inMatch }) => inMatch)
  const results = rows.filter(({ inMatch }) => !inMatch)
  // Builds the rows of all three lists, so that disputed games open the same sheet as the others.
  const row = (contest: Contest) => (
    <ContestRow key={contest.id} contest={contest} nameOf={nameOf} busy={busy} way={sheet.way(contest.id)} />
  )
  return (
    <>
      {disputed.length > 0 && (
        <Labelled tone="muted" label={tr('NOT AGREED')}>
          {disputed.map(row)}
        </Labelled>
      )}
      {(results.length > 0 || groups.length > 1) && (
        <Labelled tone="muted" label={tr('RESULTS')}>
          {groups.length > 1 && (
            <View accessibilityRole="radiogroup" style={rowStyles.pills}>
              {groups.map((group) => (
                <Chip
                  key={group}
                  small
                  role="radio"
                  label={group === LOGGED_GROUP ? tr('LOGGED') : tr('ROUND {round}', { round: group })}
                  on={group === shown}
                  onPress={() => setChosen({ group, latest })}
                />
              ))}
            </View>
          )}
          {results.map(row)}
        </Labelled>
      )}
      {games.length > 0 && (
        <Labelled tone="muted" label={tr('GAMES')}>
          {games.map(row)}
        </Labelled>
      )}
      {shown !== LOGGED_GROUP && <TakeBackButton round={shown} busy={busy} run={run} />}
      <SheetHost of={sheet}>
        {(id, isOpen) => {
          // Looked up on each render. If the game has been deleted meanwhile, nothing is found and
          // the sheet is not rendered.
          const contest = contests.find((each) => each.id === id)
          return (
            contest && (
              <ResultSheet
                {...action}
                contest={contest}
                nameOf={nameOf}
                visible={isOpen}
                onClose={sheet.close}
              />
            )
          )
        }}
      </SheetHost>
    </>
  )
}

interface ContestRowProps {
  contest: Contest
  nameOf: EntrantNameLookup
  busy: boolean
  /**
   * Handlers that open the result sheet for this game; they are spread onto the pressable row.
   */
  way: PressHandlers
}

/**
 * A row shows its scores only when it has both a result and scores, for example 60 - 70, and
 * otherwise reads ENTER. A dispute takes precedence over a result in the colour of that text, and
 * also highlights the row.
 */
function ContestRow({ contest, nameOf, busy, way }: ContestRowProps) {
  const { first, second, scores, result, disputed, tableNo } = contest
  const names = `${nameOf(first)} ${tr('vs')} ${nameOf(second)}`
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Result of {names}', { names })}
      disabled={busy}
      {...way}
    >
      <HighlightableRow mine={disputed}>
        <Text variant="caption" tone="muted">
          {tableNo !== undefined && tr('T{table}', { table: tableNo })}
        </Text>
        <View style={rowStyles.name}>
          <GameOpponents game={{ p1: first, p2: second, result }} nameOf={nameOf} />
        </View>
        <Text variant="label" tone={disputed ? 'danger' : result ? 'primary' : 'accent'}>
          {result && scores ? scores.join(' - ') : tr('ENTER')}
        </Text>
      </HighlightableRow>
    </Pressable>
  )
}
