/*
 * Lets a player type both scores of a game that wasn't tracked and sends them to the event. The
 * typed text is the only source: each render derives from it the numbers, the game they belong to
 * and the effect that the report would have. That effect decides the button's title, the hint and
 * whether anything can be sent. After a successful answer the game adapter and the parent hear
 * about it first, and then the sheet closes itself. The form takes its initial values once, when
 * the sheet is mounted.
 */
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { genId } from '@/basics/ids'
import {
  awaitsConfirmation,
  gameToReport,
  HAND_SCORE_MAX,
  handReportDone,
  opponentIn,
  readScore,
  reportBy,
  reportEffect,
  reportHint,
} from '@/events/handReports'
import type { EventPlayer, Pairing } from '@/events/records'
import { reportGameByHand } from '@/events/service/sendReport'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'
import { useEventGameAdapter } from './game'

/**
 * A pairing fixes the opponent beforehand, while 'new' makes the sheet ask who was played.
 */
export type ReportTarget = Pairing | 'new'

interface HandReportSheetProps extends SheetProps {
  me: EventPlayer
  target: ReportTarget
  /** Called with a message for the player once the report has been sent. */
  onSent: (text: string) => void
}

/**
 * The scores stay as typed text, so that unfinished or invalid input remains in the field while
 * the numbers are derived separately. The opponent is null until one is chosen.
 */
interface ReportForm {
  opponent: string | null
  mine: string
  theirs: string
  /** Stays the same for all tries, so that a report whose answer was lost isn't counted twice. */
  key: string
}

/**
 * Whether the player corrects an existing result, rather than entering the first one or answering the opponent's
 * report.
 */
const isCorrection = (target: ReportTarget, player: string): boolean =>
  target !== 'new' &&
  !awaitsConfirmation(target, player) &&
  (target.result !== undefined || reportBy(target, player, 'mine') !== undefined)

/** The form's initial values: what the player reported before, else the recorded result, else empty. */
function initialForm(target: ReportTarget, player: string): ReportForm {
  const form = { opponent: null, mine: '', theirs: '', key: `hand-${genId()}` }
  if (target === 'new') return form
  const { p1, p1Score, p2Score } = target
  // Puts the player's own score first, whichever side they are on. With p1Score 70 and p2Score 85,
  // a player who is p2 gets [85, 70].
  const recorded = p1 === player ? [p1Score, p2Score] : [p2Score, p1Score]
  const own = reportBy(target, player, 'mine')
  const [mine, theirs] = own ? [own.mine, own.theirs] : recorded
  // Fills in both scores or neither. Without this check, a missing score would appear in the field
  // as the text "undefined".
  const known = mine !== undefined && theirs !== undefined
  return {
    ...form,
    opponent: opponentIn(target, player),
    ...(known && { mine: String(mine), theirs: String(theirs) }),
  }
}

/**
 * An empty field is not flagged, so no warning shows before the player has typed something.
 */
const isInvalidScore = (typed: string): boolean => typed.trim() !== '' && readScore(typed) === undefined

/** Reports a game that was not tracked, or corrects what was reported. */
export function HandReportSheet({ me, target, visible, onClose, onSent }: HandReportSheetProps) {
  const { event, players, pairings, nameOf } = useEvent()
  const { followReport } = useEventGameAdapter()
  const given = target === 'new' ? undefined : target
  // Judged by the target as it was passed in, not by the live game below.
  const corrected = isCorrection(target, me.id)
  // The function form runs initialForm only on the first render, which keeps the key and the typed
  // scores through later renders.
  const [form, setForm] = useState(() => initialForm(target, me.id))
  const [sending, setSending] = useState(false)
  const [problem, setProblem] = useState<string>()
  /** Whether this sheet is still open. If not, a late answer must not close the next one. */
  const isOpen = useRef(visible)
  // Set during each render, because send still holds the values of the render it started in when
  // its answer arrives.
  isOpen.current = visible
  const change = (patch: Partial<ReportForm>) => setForm((before) => ({ ...before, ...patch }))

  const { opponent, key } = form
  const [mine, theirs] = [readScore(form.mine), readScore(form.theirs)]
  const scores = mine !== undefined && theirs !== undefined ? { mine, theirs } : undefined
  // Prefers the live pairing over the one passed in, so that an opponent's report that arrives
  // while the sheet is open changes the effect and the hint. For a new report the game depends on
  // the chosen opponent, and there may be none.
  const game = given
    ? (pairings.find(({ id }) => id === given.id) ?? given)
    : opponent
      ? gameToReport(pairings, me.id, opponent)
      : undefined
  // Stays undefined until there is an opponent and both scores can be read, which also keeps the
  // button disabled.
  const effect = opponent && scores ? reportEffect(game, me.id, scores) : undefined
  const name = opponent ? nameOf(opponent) : ''

  const send = async () => {
    // Repeats the button's conditions and narrows the types, so that the call below has an
    // opponent and two numbers.
    if (!opponent || !scores || effect === 'ruled' || sending) return
    setSending(true)
    setProblem(undefined)
    // The target is passed only if the sheet was opened for a certain game. For a new report it is
    // undefined, even if a matching game was found above. A second try after an error sends the
    // same key again.
    const answer = await reportGameByHand({
      eventId: event.id,
      player: me.id,
      opponent,
      scores,
      pairings,
      target: given && game,
      key,
    })
    if (answer.error === null) {
      if (game) followReport(game, me.id, scores)
      onSent(handReportDone(answer.effect, name))
    }
    // The parent has already received its success message at this point, even if the player closed
    // the sheet in the meantime. Only the sheet's own state and the closing are skipped.
    if (!isOpen.current) return
    setSending(false)
    if (answer.error === null) onClose()
    else setProblem(answer.error)
  }
  // A correction keeps its own title, even if the new scores happen to confirm the opponent's
  // report.
  const firstWord = effect === 'confirms' ? tr('Confirm') : tr('Report Result')
  const title = corrected ? tr('Send Correction') : firstWord
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('EVENT')}
      icon="laurel"
      title={corrected ? tr('Correct Your Result') : tr('Report a Result')}
      caption={given && tr('Against {name}', { name })}
      primary={{
        title: sending ? tr('Sending…') : title,
        disabled: effect === undefined || effect === 'ruled' || sending,
        onPress: () => void send(),
      }}
      footer={
        <View>
          {(isInvalidScore(form.mine) || isInvalidScore(form.theirs)) && (
            <Text variant="caption" tone="warning">
              {tr('A score is a whole number from 0 to {max}.', { max: HAND_SCORE_MAX })}
            </Text>
          )}
          <Text variant="caption" tone={effect === 'disputes' || effect === 'ruled' ? 'warning' : 'muted'}>
            {reportHint(effect, name, game && reportBy(game, me.id, 'theirs'))}
          </Text>
          <Notice tone="danger" text={problem} />
        </View>
      }
    >
      {!given && (
        <Opponents
          players={players.filter(({ id, dropped }) => !dropped && id !== me.id)}
          chosen={opponent}
          onChoose={(id) => change({ opponent: id })}
        />
      )}
      <Labelled tone="muted" label={tr('Scores')}>
        <View style={styles.scores}>
          <ScoreField
            name={tr('You')}
            label={tr('Your score')}
            value={form.mine}
            onChange={(text) => change({ mine: text })}
          />
          <ScoreField
            name={name || tr('Opponent')}
            label={tr('Their score')}
            value={form.theirs}
            onChange={(text) => change({ theirs: text })}
          />
        </View>
      </Labelled>
    </CrusadeSheet>
  )
}

interface OpponentsProps {
  players: readonly EventPlayer[]
  chosen: string | null
  onChoose: (id: string) => void
}

/**
 * The parent has already left out dropped players and the reader, so an empty list means that
 * there is nobody to choose.
 */
const Opponents = ({ players, chosen, onChoose }: OpponentsProps) => (
  <Labelled tone="muted" label={tr('Who You Played')}>
    {players.map(({ id, name }) => (
      <ChoiceRow key={id} radio selected={id === chosen} onPress={() => onChoose(id)}>
        <Text numberOfLines={1} style={styles.field}>
          {name}
        </Text>
        <ChoiceCheck on={id === chosen} />
      </ChoiceRow>
    ))}
    {!players.length && (
      <Text variant="caption" tone="muted">
        {tr('Nobody else is in this event yet.')}
      </Text>
    )}
  </Labelled>
)

interface ScoreFieldProps {
  name: string
  /**
   * Goes to the input itself, while the name is the visible text above it.
   */
  label: string
  value: string
  onChange: (text: string) => void
}

const ScoreField = ({ name, label, value, onChange }: ScoreFieldProps) => (
  <View style={styles.field}>
    <Text variant="caption" tone="muted" numberOfLines={1}>
      {name}
    </Text>
    <Field numeric maxLength={3} placeholder={tr('VP')} label={label} value={value} onChangeText={onChange} />
  </View>
)

/**
 * With flex 1 and minWidth 0, both score columns get the same width and a long name is cut off
 * instead of pushing the other column aside.
 */
const styles = themedSheet(() => ({
  scores: { flexDirection: 'row', gap: Spacing.two },
  field: { flex: 1, minWidth: 0, gap: Spacing.half },
}))
