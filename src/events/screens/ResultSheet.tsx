/*
 * Lets an organizer set the result of a game or team match, or a captain report one, from two
 * typed scores. Until the user edits something, the sheet mirrors the recorded contest; after that
 * its own copy of the scores and winner takes over. The winner follows from the scores unless one
 * is recorded or chosen. Saving goes through the caller's run, and the sheet closes only if that
 * succeeds.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { HAND_SCORE_MAX, readScore, reportedText } from '@/events/handReports'
import type { SeatResult } from '@/events/records'
import { seatResultFromScores } from '@/events/seatResult'
import { reportTeamMatch, updatePairing, updateTeamMatch } from '@/events/service/results'
import { MOST_MATCH_POINTS, TEAM_POINTS, teamMatchOutcome } from '@/events/teams'
import { tr } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import type { Contest } from './contests'
import { type EventAction, useEvent } from './EventProvider'
import { TeamPairing } from './TeamPairing'

export type EntrantNameLookup = (id: string | null) => string

/** Names of teams and entries by id. */
export function useEntrantNames(): EntrantNameLookup {
  const { teams, nameOf } = useEvent()
  const names = new Map(teams.map(({ id, name }) => [id, name]))
  // Team names come first. An id that belongs to no team, or a null id, goes to the event's own
  // lookup.
  return (id) => (id && names.get(id)) ?? nameOf(id)
}

interface ResultSheetProps extends EventAction, SheetProps {
  contest: Contest
  nameOf: EntrantNameLookup
  /** The team whose captain reports. If missing, the organizer sets the result. */
  captainOf?: 't1' | 't2'
}

/** The result as the user has changed it. The sheet shows the recorded result until they change anything. */
interface ResultForm {
  typed: string[]
  /** The winner, if the organizer has chosen one: a player who concedes can lose with the higher score. */
  ruled?: SeatResult
}

export function ResultSheet(props: ResultSheetProps) {
  const { contest, nameOf, captainOf, busy, problem, run, visible, onClose } = props
  const { event, players, pairings } = useEvent()
  const { id, first, second, scores, reports, disputed, match } = contest
  // Stays undefined until the first edit, so a result that arrives while the sheet is untouched
  // still shows up.
  const [changed, setChanged] = useState<ResultForm>()
  // A missing score becomes an empty box, while a recorded 0 stays "0".
  const { typed, ruled } = changed ?? {
    typed: [scores?.[0] ?? '', scores?.[1] ?? ''].map(String),
    ruled: contest.result,
  }
  // The problem comes from the caller and may be there before this sheet has sent anything, so it
  // is shown only after an attempt to save.
  const [sent, setSent] = useState(false)
  // Team battle points apply only in events of the kind "teams". A team match in another kind of
  // event uses the limit and the winner rule of a single game.
  const ofTeams = match !== undefined && event.kind === 'teams'
  const most = ofTeams ? MOST_MATCH_POINTS : HAND_SCORE_MAX
  const [a, b] = typed.map((text) => readScore(text, most))
  // An empty box isn't wrong, just unfinished: it keeps the button disabled but shows no warning.
  const isWrong = typed.some((text) => text.trim() !== '' && readScore(text, most) === undefined)
  const names = [nameOf(first), nameOf(second)] as const
  // Once the games are paired, their number is the team size, even if players have left since.
  const size =
    pairings.filter(({ matchId }) => matchId === id).length ||
    players.filter(({ teamId, dropped }) => teamId === first && !dropped).length
  // Until both scores can be read there is no winner to derive, and the winner control stays
  // hidden unless one is recorded or chosen.
  const followed = () => {
    if (a === undefined || b === undefined) return undefined
    return ofTeams ? teamMatchOutcome(a, b, size).result : seatResultFromScores(a, b)
  }
  const result = ruled ?? followed()
  /**
   * Emptying both scores removes a result that was entered for a game still being played, so that its players can
   * report it.
   */
  const takesBack =
    !captainOf &&
    !!contest.result &&
    !contest.logged &&
    !reports.some(Boolean) &&
    !!changed &&
    typed.every((text) => !text.trim())
  // Typing leaves out the chosen winner on purpose, so the result follows the new scores again. A
  // winner picked afterwards lasts until the next keystroke.
  const type = (at: number, text: string) =>
    setChanged({ typed: typed.map((before, each) => (each === at ? text : before)) })
  // Scores and result go back to null together with the status, so that nothing of the old result
  // stays behind on a pending game.
  const takeBack = () => {
    const none = { result: null, status: 'pending' } as const
    return match
      ? updateTeamMatch(id, { t1Score: null, t2Score: null, t1Tp: null, t2Tp: null, ...none })
      : updatePairing(id, { p1Score: null, p2Score: null, ...none })
  }
  const save = async () => {
    // This must come before the check below, which would stop here because both boxes are empty.
    if (takesBack) {
      setSent(true)
      if (await run(takeBack)) onClose()
      return
    }
    if (a === undefined || b === undefined || !result) return
    setSent(true)
    // Team points are stored for both teams along with the result. In other events both values are
    // undefined.
    const [t1Tp, t2Tp] = ofTeams ? TEAM_POINTS[result] : []
    // A captain's report takes the own team's score first. If the boxes read 70 and 50, the
    // captain of t1 sends 70, 50 and the captain of t2 sends 50, 70. Captains send no result; the
    // organizer's save writes scores, result and status in one update.
    const saved = await run(() => {
      if (captainOf) return captainOf === 't1' ? reportTeamMatch(id, a, b) : reportTeamMatch(id, b, a)
      return match
        ? updateTeamMatch(id, { t1Score: a, t2Score: b, t1Tp, t2Tp, result, status: 'complete' })
        : updatePairing(id, { p1Score: a, p2Score: b, result, status: 'complete' })
    })
    // After a failure the sheet stays open with the typed scores and shows the problem.
    if (saved) onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      icon="laurel"
      eyebrow={tr('RESULT')}
      title={`${names[0]} ${tr('vs')} ${names[1]}`}
      caption={ofTeams ? tr('Enter team battle points.') : undefined}
      primary={{
        title: captainOf ? tr('Report Result') : disputed ? tr('Settle Result') : tr('Save'),
        disabled: busy || !(takesBack || (a !== undefined && b !== undefined)),
        onPress: () => void save(),
      }}
    >
      {reports.map(
        (report, at) =>
          report && (
            <Text key={names[at]} variant="bodySm" tone={disputed ? 'warning' : 'muted'}>
              {reportedText(names[at]!, [names[0], report[0]], [names[1], report[1]])}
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
      {result && !captainOf && (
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
      {match && !captainOf && <TeamPairing match={match} />}
    </CrusadeSheet>
  )
}
