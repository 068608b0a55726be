/*
 * A form for entering a finished game by hand and saving it to one of the player's rosters.
 * `LogScreen` waits for an active roster; `Game` keeps the entries in a draft and passes parts of
 * it to the panels. Saving builds a game record, writes it into the chosen roster, discards the
 * draft and leaves the page. The record is marked as `logged`.
 */
import { useRef } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useGameDraft } from '@/account/useDraft'
import { resultFromScores } from '@/basics/gameResult'
import { newId } from '@/basics/ids'
import { tr } from '@/i18n/tr'
import { RosterOrGangPicker } from '@/lists/RosterOrGangPicker'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { recordGame } from '../lists/games'
import type { KTRoster } from '../lists/records'
import { rosters, useKillTeam } from '../lists/rosters'
import { type KTMission, MissionPanel, type Opponent, OpponentPanel, opponentName } from './GameParts'
import { rosterCaption } from './words'

/**
 * The highest score the steppers allow for either side.
 */
const MOST_POINTS = 30

/** Adds a game that was played without the tracker to a roster's record. */
export function LogScreen() {
  // Without an active roster, `loaded` decides between asking the player to build one and saying
  // that loading is still going on.
  const { items, active, loaded } = useKillTeam((state) => ({
    items: state.items,
    active: state.active,
    loaded: state.loaded,
  }))
  return (
    <Screen>
      <ScreenHeader title={tr('Log a Game')} overline={tr('Kill Team')} />
      {active ? (
        <Game items={items} active={active} />
      ) : (
        <Panel accent>
          <Text>
            {loaded ? tr('Build a roster first: a logged game is written into its record.') : tr('Loading…')}
          </Text>
        </Panel>
      )}
    </Screen>
  )
}

/**
 * The part of the page that is kept as a draft. The game's id is not in it and belongs to the
 * visit instead.
 */
interface GameForm {
  rosterId: string
  opponent: Opponent
  mission: KTMission
  us: number
  them: number
}

/**
 * The roster is missing here because it is known only at run time; `Game` adds the active one.
 * Changes build new objects, so this shared start value stays as it is.
 */
const UNPLAYED = { opponent: { name: '' }, mission: {}, us: 0, them: 0 }

function Game({ items, active }: { items: readonly KTRoster[]; active: KTRoster }) {
  const goBack = useGoBack()
  // The same id for the whole visit, so that a second press doesn't log the game twice.
  const id = useRef(newId('game'))
  const draft = useGameDraft<GameForm>('killteam game', { ...UNPLAYED, rosterId: active.id })
  const { change } = draft
  const { rosterId, opponent, mission, us, them } = draft.form
  // The id in the draft may belong to a roster that is no longer in the list. The active one then
  // takes its place, and `save` uses this result, so the game goes to the roster shown as chosen.
  const roster = items.find(({ id }) => id === rosterId) ?? active
  // Serves both as the label of the second score and as the saved opponent, so the record is never
  // left without a name.
  const name = opponentName(opponent)

  const save = () => {
    const { teamId } = opponent
    const { critOp, killzone } = mission
    // The game is added to the roster that the store hands in, not to the one from this render.
    // Unset choices are spread as undefined, which adds no key to the record.
    rosters.editAside(roster.id, (now) =>
      recordGame(now, {
        id: id.current,
        at: new Date().toISOString(),
        opponent: name,
        us,
        them,
        result: resultFromScores(us, them),
        ...(teamId && { opponentTeamId: teamId }),
        ...(critOp && { critOp }),
        ...(killzone && { killzone }),
        logged: true,
      }),
    )
    // Comes after recording, so if that throws, the draft is still there.
    draft.forget()
    goBack()
  }
  return (
    <>
      <DraftNotice of={draft} />
      <RosterOrGangPicker
        title={tr('Roster')}
        items={items}
        captionOf={rosterCaption}
        chosen={roster}
        onChoose={(picked) => change({ rosterId: picked })}
      />
      <OpponentPanel opponent={opponent} onChange={(next) => change({ opponent: next })} />
      <MissionPanel mission={mission} onChange={(next) => change({ mission: next })} />
      <Panel title={tr('Final Score')}>
        <View style={rowStyles.column}>
          <Score
            label={tr('You')}
            value={us}
            onChange={(next) => change((form) => ({ ...form, us: next(form.us) }))}
          />
          <Score
            label={name}
            value={them}
            onChange={(next) => change((form) => ({ ...form, them: next(form.them) }))}
          />
        </View>
      </Panel>
      <AccentButton fullWidth title={tr('Save to Roster')} onPress={save} />
    </>
  )
}

interface ScoreProps {
  label: string
  value: number
  /**
   * Takes a function of the current value instead of a new number, so that quick presses build on
   * each other.
   */
  onChange: (change: (value: number) => number) => void
}

/**
 * A button without a handler marks the end of the range. The limits are applied again inside the
 * change because two presses can come from the same render: at 29, two quick presses on plus give
 * 30 and then min(30, 31) = 30.
 */
const Score = ({ label, value, onChange }: ScoreProps) => (
  <View style={rowStyles.row}>
    <Text numberOfLines={1} style={rowStyles.name}>
      {label}
    </Text>
    <StepControl
      compact
      label={label}
      value={value}
      onMinus={value > 0 ? () => onChange((now) => Math.max(0, now - 1)) : undefined}
      onPlus={value < MOST_POINTS ? () => onChange((now) => Math.min(MOST_POINTS, now + 1)) : undefined}
    />
  </View>
)
