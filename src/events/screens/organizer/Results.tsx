/*
 * Shows the games of an event by round and lets an organizer enter or settle their results.
 * Disputed games come first, whatever their round, followed by those of the chosen round or the
 * logged ones. A press on a row opens a sheet, which finds its contest by id, starts from the
 * recorded scores and saves to either a team match or a pairing. The winner follows from the
 * scores until the organizer picks one.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { HAND_SCORE_MAX, readScore } from '@/events/handReports'
import { roundNumbers } from '@/events/league'
import type { SeatResult } from '@/events/records'
import { seatResult } from '@/events/seatResult'
import { updatePairing, updateTeamMatch } from '@/events/service/results'
import { MOST_MATCH_POINTS, TEAM_POINTS, teamMatchOutcome } from '@/events/teams'
import { tr, trc } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Chip } from '@/ui/Chip'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import type { PickerProps } from '@/ui/PickerSheet'
import type { Way } from '@/ui/preparedPage'
import { rowStyles } from '@/ui/rowStyles'
import { Segments } from '@/ui/Segments'
import { SheetHost, useSheetOf } from '@/ui/SheetOf'
import { Text } from '@/ui/Text'
import { type Telling, useEvent } from '../EventProvider'
import { GameNames, MarkedRow } from '../GameRow'
import type { Contest } from './contests'
import { TakeBackButton } from './TakeBackButton'

/**
 * The sides of a contest can be teams or players. An id that belongs to no team, and null as well,
 * is passed on to `nameOf`.
 */
function useNames() {
  const { teams, nameOf } = useEvent()
  const names = new Map(teams.map(({ id, name }) => [id, name]))
  return (id: string | null) => (id && names.get(id)) ?? nameOf(id)
}

/**
 * Stands among the round numbers as the group of logged games, so no round may be numbered 0.
 */
const LOGGED = 0

/** The games of one round, each of which takes a result. */
export function Results({ contests, ...action }: Telling & { contests: readonly Contest[] }) {
  const { busy, run } = action
  // Undefined until a chip is pressed.
  const [chosen, setChosen] = useState<number>()
  // By its id: reports go on coming in while the sheet is open.
  const sheet = useSheetOf<string>()
  const nameOf = useNames()
  // Logged games are left out, so that their round numbers don't add chips; together they form one
  // group at the end.
  const rounds = roundNumbers(contests.filter(({ logged }) => !logged))
  const groups = contests.some(({ logged }) => logged) ? [...rounds, LOGGED] : rounds
  const disputed = contests.filter((contest) => contest.disputed)
  // Falls back to the first group if nothing was chosen or the chosen round no longer has games.
  const shown = chosen !== undefined && groups.includes(chosen) ? chosen : groups[0]
  if (shown === undefined) return null
  // Twice on the page, one game would look like two of the same players.
  const rows = contests.filter(
    ({ logged, round, second, disputed }) =>
      second !== null && !disputed && (shown === LOGGED ? logged : !logged && round === shown),
  )
  // Used for both lists, so disputed and other games open the same sheet.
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
      {(rows.length > 0 || groups.length > 1) && (
        <Labelled tone="muted" label={tr('RESULTS')}>
          {groups.length > 1 && (
            <View accessibilityRole="radiogroup" style={rowStyles.pills}>
              {groups.map((group) => (
                <Chip
                  key={group}
                  small
                  role="radio"
                  label={group === LOGGED ? tr('LOGGED') : tr('ROUND {round}', { round: group })}
                  on={group === shown}
                  onPress={() => setChosen(group)}
                />
              ))}
            </View>
          )}
          {rows.map(row)}
        </Labelled>
      )}
      {shown !== LOGGED && <TakeBackButton round={shown} busy={busy} run={run} />}
      <SheetHost of={sheet}>
        {(id, isOpen) => {
          // Looked up on each render, so that new reports reach the open sheet. If the contest is
          // gone, nothing is rendered.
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

type NameOf = (id: string | null) => string

interface ContestRowProps {
  contest: Contest
  nameOf: NameOf
  busy: boolean
  way: Way
}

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
      <MarkedRow mine={disputed}>
        <Text variant="caption" tone="muted">
          {tableNo}
        </Text>
        <View style={rowStyles.name}>
          <GameNames game={{ p1: first, p2: second, result }} nameOf={nameOf} />
        </View>
        <Text variant="label" tone={disputed ? 'danger' : result ? 'primary' : 'accent'}>
          {result && scores ? scores.join(' - ') : tr('ENTER')}
        </Text>
      </MarkedRow>
    </Pressable>
  )
}

interface ResultSheetProps extends Telling, PickerProps {
  contest: Contest
  nameOf: NameOf
}

/** What the organizer has changed; until then the sheet shows what is recorded. */
interface ResultForm {
  /**
   * The two scores in the order of the contest's sides, as text, so that a field can be empty.
   */
  typed: string[]
  /** Whoever concedes can lose with the higher score. */
  ruled?: SeatResult
}

function ResultSheet({ contest, nameOf, busy, problem, run, visible, onClose }: ResultSheetProps) {
  const { event, players } = useEvent()
  const { id, first, second, scores, reports, disputed, match } = contest
  // As long as this is undefined, scores and winner follow the contest, even when it changes while
  // the sheet is open. From the first edit on, the organizer's input stands.
  const [changed, setChanged] = useState<ResultForm>()
  const { typed, ruled } = changed ?? {
    typed: [scores?.[0] ?? '', scores?.[1] ?? ''].map(String),
    ruled: contest.result,
  }
  const [sent, setSent] = useState(false)
  // A match in an event of another kind is scored like a single game, but is still saved as a
  // match.
  const ofTeams = match !== undefined && event.kind === 'teams'
  const most = ofTeams ? MOST_MATCH_POINTS : HAND_SCORE_MAX
  const [a, b] = typed.map((text) => readScore(text, most))
  // An empty field isn't called wrong, although it does keep the result from being saved.
  const isWrong = typed.some((text) => text.trim() !== '' && readScore(text, most) === undefined)
  const names = [nameOf(first), nameOf(second)] as const
  // The number of players in the first team, which `teamMatchOutcome` needs besides the scores.
  const size = players.filter(({ teamId }) => teamId === first).length
  // The winner by the scores, or undefined while one of them is missing or can't be read.
  const followed = () => {
    if (a === undefined || b === undefined) return undefined
    return ofTeams ? teamMatchOutcome(a, b, size).result : seatResult(a, b)
  }
  // A winner who was picked or recorded comes before the one that the scores give.
  const result = ruled ?? followed()
  // Leaves out `ruled`, so a changed score decides the winner anew. With 60-45 ruled for the
  // second side, correcting 45 to 50 drops that ruling, and it has to be picked again.
  const type = (at: number, text: string) =>
    setChanged({ typed: typed.map((before, each) => (each === at ? text : before)) })
  const save = async () => {
    if (a === undefined || b === undefined || !result) return
    setSent(true)
    // The team points depend on the result, not on the scores. Outside team events the empty array
    // leaves both undefined.
    const [t1Tp, t2Tp] = ofTeams ? TEAM_POINTS[result] : []
    const saved = await run(() =>
      match
        ? updateTeamMatch(id, { t1Score: a, t2Score: b, t1Tp, t2Tp, result, status: 'complete' })
        : updatePairing(id, { p1Score: a, p2Score: b, result, status: 'complete' }),
    )
    // After a failure the sheet stays open with what was entered, and shows the error because
    // `sent` is set.
    if (saved) onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      icon="laurel"
      eyebrow={tr('RESULT')}
      title={`${names[0]} ${tr('vs')} ${names[1]}`}
      caption={ofTeams ? tr('In battle points of the teams.') : undefined}
      primary={{
        title: disputed ? trc('verb', 'Rule') : tr('Save'),
        disabled: busy || a === undefined || b === undefined,
        onPress: () => void save(),
      }}
    >
      {reports.map(
        (report, at) =>
          report && (
            <Text key={names[at]} variant="bodySm" tone={disputed ? 'warning' : 'muted'}>
              {tr('{name} reported {v}-{v2}.', { name: names[at], v: report[0], v2: report[1] })}
            </Text>
          ),
      )}
      <View style={rowStyles.row}>
        {names.map((name, at) => (
          <View key={at} style={rowStyles.name}>
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {name}
            </Text>
            <Field
              numeric
              maxLength={3}
              label={tr('Score of {name}', { name })}
              placeholder="0"
              value={typed[at]!}
              onChangeText={(text) => type(at, text)}
            />
          </View>
        ))}
      </View>
      {isWrong && (
        <Text variant="caption" tone="warning">
          {tr('A score is a whole number from 0 to {max}.', { max: most })}
        </Text>
      )}
      {result && (
        <Labelled tone="muted" label={tr('WINNER')}>
          <Segments<SeatResult>
            value={result}
            onChange={(winner) => setChanged({ typed, ruled: winner })}
            options={[
              { value: 'p1', label: names[0] },
              { value: 'draw', label: tr('DRAW') },
              { value: 'p2', label: names[1] },
            ]}
          />
        </Labelled>
      )}
      <Notice tone="danger" text={sent ? problem : undefined} />
    </CrusadeSheet>
  )
}
