/*
 * Lets the organizer of a running event draw a round, look at it, and save or discard it, with the
 * results of all rounds below. A drawn round is only local state until it is saved: drawing
 * computes a plan from the current event data, and saving writes the pairings first and the
 * event's round number after them. While a plan is open, it is kept in step with the data by
 * comparing a key of its inputs. The same list of contests feeds the drawing part and the results,
 * so both speak of the same games.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { activePlayerCount } from '@/events/entryRules'
import { roundNumbersOf } from '@/events/league'
import {
  canStartCut,
  nextRoundObstacle,
  plannedRounds,
  planRound,
  type RoundPlan,
  roundPlanInputsKey,
} from '@/events/nextRound'
import { updateEvent } from '@/events/service/organizing'
import { createRoundPairings, createTeamMatches } from '@/events/service/rounds'
import { cutRoundLabel } from '@/events/swiss'
import { captainOf } from '@/events/teams'
import { tr, trc, trn } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { type Contest, contestsOf } from '../contests'
import { type EventAction, type EventActionRunner, type EventView, useEvent } from '../EventProvider'
import { RoundResults } from './RoundResults'

/** Lets organizers pair the next round, and enter the results of earlier rounds. */
export function RoundsTab(action: EventAction) {
  const view = useEvent()
  const { event } = view
  const contests = contestsOf(view)
  return (
    <>
      {event.status === 'active' ? (
        <NextRound contests={contests} {...action} />
      ) : (
        <Text tone="secondary">
          {event.status === 'setup'
            ? tr('Start the event, then draw its first round here.')
            : tr('The event is over. Results can still be corrected.')}
        </Text>
      )}
      {awaitsOrganizer(view) && (
        <Text variant="bodySm" tone="secondary">
          {tr('Some captains have no account. Open their match to choose for them.')}
        </Text>
      )}
      <RoundResults contests={contests} {...action} />
    </>
  )
}

/** Whether the organizer has to make a team's pairing choices, since that team has no captain with an account. */
const awaitsOrganizer = ({ event, teams, matches, players, pairings }: EventView): boolean =>
  event.kind === 'teams' &&
  event.status === 'active' &&
  matches.some(
    ({ id, t1, t2, result }) =>
      t2 !== null &&
      !result &&
      !pairings.some(({ matchId }) => matchId === id) &&
      teams.some((team) => [t1, t2].includes(team.id) && !captainOf(team, players)?.userId),
  )

/**
 * Offered after an undefined entry, labelled ANY, which is the default and means that no layout
 * was chosen.
 */
const LAYOUTS = ['A', 'B', 'C'] as const
/**
 * Only sizes that the active players can fill are offered: with 10 of them, that is 2, 4 and 8.
 */
const CUTS = [2, 4, 8, 16, 32] as const

/**
 * Shows one of three things: why no round can be drawn, the buttons for drawing one, or the plan
 * that was drawn.
 */
function NextRound({ contests, busy, run }: EventActionRunner & { contests: readonly Contest[] }) {
  const view = useEvent()
  const { event, players, pairings } = view
  // The round on display but not yet stored. Undefined means that nothing has been drawn.
  const [plan, setPlan] = useState<RoundPlan>()
  // The key of the data that the plan was computed from. It must be set whenever the plan is, or
  // the effect below would take the plan for outdated.
  const [basis, setBasis] = useState<string>()
  // Set only while a bracket is being started. It outlives the draw, because drawing again and
  // saving both need it.
  const [cutSize, setCutSize] = useState<number>()
  const [layout, setLayout] = useState<string>()

  // Falls back to 0 before the first round, so that the progress text reads 0 of the planned
  // rounds.
  const [latest = 0] = roundNumbersOf(contests)
  const planned = plannedRounds(event, pairings)
  const obstacle = nextRoundObstacle(event, view)

  // Without an argument it reuses the chosen cut size, so drawing a TOP 8 bracket again still
  // gives a TOP 8. The buttons call it through an arrow function, as the press event would
  // otherwise arrive as the size.
  const draw = (size = cutSize) => {
    setPlan(planRound(event, view, size))
    setBasis(roundPlanInputsKey(view))
  }
  // The cut size has to go along with the plan. If it stayed, the next ordinary draw would pick it
  // up as its default and plan a bracket.
  const discard = () => {
    setPlan(undefined)
    setCutSize(undefined)
    setLayout(undefined)
  }
  // Pair the planned round again if results or players have changed: who plays whom depends on both.
  usePageEffect(() => {
    // While a save is running, its own new rows may arrive, and pairing again then would replace
    // the round being stored. Once drawn again, the basis equals the current key, so this stops
    // after one pass instead of looping.
    if (!plan || busy || obstacle || basis === roundPlanInputsKey(view)) return
    // The round is stored already: by somebody else, or by this device if the answer was lost.
    if (contests.some(({ logged, round }) => !logged && round === plan.round)) discard()
    else draw()
  })

  // These returns come after all hooks, and they leave the plan in state. If a result becomes
  // disputed while a plan is open, the plan is hidden, and checked against the new data when the
  // dispute is settled.
  if (obstacle === 'champion')
    return <Text tone="success">{tr('The event has its champion. Finish it when everybody is done.')}</Text>
  if (obstacle === 'unfinished')
    return <Text tone="secondary">{tr('You can draw the next round once every game has a winner.')}</Text>

  if (obstacle === 'disputed')
    return (
      <Text tone="secondary">
        {tr('You can draw the next round once you’ve settled the disputed results.')}
      </Text>
    )

  // Two writes in a fixed order under one `run`. The plan is discarded only if both went through;
  // after a failure it stays on screen, so the organizer can try again.
  const store = async ({ round, teams, tables, stage, pairs }: RoundPlan) => {
    const stored = await run(async () => {
      const made = teams
        ? await createTeamMatches(event.id, round, pairs, { withRoomCode: event.kind === 'doubles', tables })
        : await createRoundPairings(event.id, round, pairs, { stage, layout })
      // Stops before the event is touched, so that its current round never points to pairings that
      // were refused.
      if (made.error !== null) return made
      // Spreading false or undefined adds no key, so the cut size is sent only for a cut round for
      // which one was chosen here. In later bracket rounds the stored size is left alone.
      return updateEvent(event.id, { currentRound: round, ...(stage === 'cut' && cutSize && { cutSize }) })
    })
    if (stored) discard()
  }
  if (!plan)
    return (
      <>
        <MissingResults contests={contests} />
        {planned > 0 && (
          <Text variant="bodySm" tone="secondary">
            {tr('Rounds drawn: {n} of {m}', { n: latest, m: planned })}
          </Text>
        )}
        <AccentButton
          fullWidth
          title={planned > 0 && latest >= planned ? tr('Draw an Extra Round') : tr('Draw the Next Round')}
          disabled={busy}
          onPress={() => draw()}
        />
        {canStartCut(event, pairings) && (
          <Labelled tone="muted" label={tr('OR START AN ELIMINATION BRACKET')}>
            <View style={rowStyles.pills}>
              {CUTS.filter((size) => size <= activePlayerCount(players)).map((size) => (
                <Chip
                  key={size}
                  small
                  on={false}
                  label={tr('TOP {v}', { v: size })}
                  disabled={busy}
                  onPress={() => {
                    // The state is needed for later draws and for saving, but it changes only with
                    // the next render. The size is therefore also passed to `draw` directly, whose
                    // default would still be the old value.
                    setCutSize(size)
                    draw(size)
                  }}
                />
              ))}
            </View>
          </Labelled>
        )}
      </>
    )
  // The layout choice is left out for teams, because only the pairing of single players passes a
  // layout on. Saving is disabled for a plan without pairs, and drawing again is offered only if
  // the plan is marked as drawn.
  return (
    <View style={rowStyles.column} testID="plan">
      <Text variant="subheading">
        {plan.stage === 'cut' ? cutRoundLabel(plan.pairs.length) : tr('Round {round}', { round: plan.round })}
      </Text>
      <Pairs plan={plan} />
      {!plan.teams && plan.pairs.length > 0 && (
        <Labelled tone="muted" label={tr('TERRAIN LAYOUT')}>
          <View accessibilityRole="radiogroup" style={rowStyles.pills}>
            {[undefined, ...LAYOUTS].map((each) => (
              <Chip
                key={each ?? ''}
                small
                role="radio"
                label={each ?? tr('ANY')}
                on={each === layout}
                onPress={() => setLayout(each)}
              />
            ))}
          </View>
        </Labelled>
      )}
      <MissingResults contests={contests} />
      <AccentButton
        fullWidth
        title={tr('Save This Round')}
        disabled={busy || !plan.pairs.length}
        onPress={() => void store(plan)}
      />
      <View style={rowStyles.buttons}>
        {plan.drawn && (
          <AccentButton
            variant="outline"
            title={tr('Draw Again')}
            disabled={busy}
            onPress={() => draw()}
            style={rowStyles.half}
          />
        )}
        <AccentButton
          variant="ghost"
          title={trc('round', 'Discard')}
          disabled={busy}
          onPress={discard}
          style={rowStyles.half}
        />
      </View>
    </View>
  )
}

/** Warns of missing results, which the draw of the next round ignores. */
function MissingResults({ contests }: { contests: readonly Contest[] }) {
  const { event } = useEvent()
  // Games inside a match are skipped, so that an open team match counts once and not once per
  // table. Contests without a second side need no result, and logged games belong to no round of
  // the organizer.
  const open = contests.filter(
    ({ result, second, logged, inMatch }) => !logged && !inMatch && second !== null && !result,
  )
  // Gives one line per round that has gaps. With three open games in round 2 and one in round 1,
  // it shows two lines, counting 3 and 1.
  return roundNumbersOf(open).map((round) => {
    const games = open.filter((contest) => contest.round === round).length
    return (
      <Text key={round} variant="bodySm" tone="warning">
        {event.kind === 'teams'
          ? trn(
              games,
              '{n} match of round {round} has no result yet.',
              '{n} matches of round {round} have no result yet.',
              { round },
            )
          : trn(
              games,
              '{n} game of round {round} has no result yet.',
              '{n} games of round {round} have no result yet.',
              { round },
            )}
      </Text>
    )
  })
}

/**
 * The plan's `teams` is a flag and gets another name here, because the event's own list of teams
 * is needed too.
 */
function Pairs({ plan: { pairs, teams: ofTeams, sitsOut } }: { plan: RoundPlan }) {
  const { nameOf, teams } = useEvent()
  // In a team plan the ids are those of teams, and a team deleted since the draw shows as n/a. A
  // null id, for a side without an opponent, goes to `nameOf` in both cases.
  const name = (id: string | null) =>
    ofTeams && id !== null ? (teams.find((team) => team.id === id)?.name ?? tr('n/a')) : nameOf(id)
  if (!pairs.length)
    return (
      <Text tone="secondary">
        {ofTeams ? tr('Name at least two teams first.') : tr('At least two players are needed.')}
      </Text>
    )
  // The first side's id serves as the key, which relies on nobody being paired twice in a round.
  return (
    <>
      {pairs.map(({ p1, p2, rematch }, at) => (
        <Text key={p1} variant="bodySm">
          {`${at + 1}.  ${name(p1)} ${tr('vs')} ${name(p2)}`}
          {rematch && `  ·  ${tr('again')}`}
        </Text>
      ))}
      {sitsOut && (
        <Text variant="bodySm" tone="muted">
          {tr('{name} sits out.', { name: name(sitsOut) })}
        </Text>
      )}
    </>
  )
}
