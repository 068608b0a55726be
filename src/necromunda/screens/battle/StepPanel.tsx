/*
 * Leads the player through setup, priority, action and end, with one component for each step. The
 * battle in the props is only read: buttons pass a function to gangs.editBattle, or to reach if
 * the press also enters a moment that has reminders. The edited battle comes back as props and
 * stepOf picks the component again. Within the action step a second choice is made between our
 * active fighter, the finished phase, their turn and ours.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { shallow } from 'zustand/shallow'
import { theirActivatedCount } from '@/battle/activations'
import { ReminderList } from '@/battle/ReminderList'
import { ActivatingModel, BattleStep, OurTurn, StepCaption, TheirTurn, UndoLast } from '@/battle/StepParts'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { type FightersById, fallenThisRound } from '../../battle/crew'
import { type NecroBattleMoment, remindersAt } from '../../battle/reminders'
import {
  actionDone,
  activeFighter,
  beginAction,
  endActivation,
  nextRound,
  ourToActivate,
  setPriority,
  setStep,
  stepOf,
  theirActivationTotal,
  theirToActivate,
  theyActivated,
  turnOf,
  undoLastStep,
} from '../../battle/rounds'
import { fighterName } from '../../lists/gang'
import { gangs } from '../../lists/gangs'
import type { NecroBattle, NecroFighter } from '../../lists/records'
import { BottleCallout, BottleOutNote } from './Bottle'
import { reminderRows } from './reminderRows'
import type { ReachMoment } from './useNecroReminderSheet'

interface StepPanelProps {
  battle: NecroBattle
  fighters: FightersById
  reach: ReachMoment
  wayToEnd: PressHandlers
}

/**
 * What the panel shows of the battle. While the player picks a fighter, all it shows of the crew is how many can still
 * activate.
 */
function shownOf({ battle, fighters }: StepPanelProps) {
  // All three must hold: the action step, nobody of ours active, and our turn.
  const isPicking =
    stepOf(battle) === 'action' && !activeFighter(battle, fighters) && turnOf(battle, fighters) === 'us'
  // Used only for comparing, never for rendering. The crew list gives way to a number, so a change
  // to a fighter's entry that leaves, say, 3 still to activate doesn't render the panel. If the
  // number drops to 2, or the picking ends and the full battle is returned, the comparison fails
  // and the panel renders.
  return isPicking ? { ...battle, crew: ourToActivate(battle, fighters).length } : battle
}

/** Guides the player through a round, one step at a time. */
export const StepPanel = memo(
  function StepPanel(props: StepPanelProps) {
    useThemeRepaint()
    // Any step other than the three named ones ends up at End.
    switch (stepOf(props.battle)) {
      case 'setup':
        return <Preparation {...props} />
      case 'priority':
        return <Priority {...props} />
      case 'action':
        return <Action {...props} />
      default:
        return <End {...props} />
    }
  },
  // The other props stay the same while the page is mounted.
  (before, now) => before.fighters === now.fighters && shallow(shownOf(before), shownOf(now)),
)

interface StepRemindersProps extends Pick<StepPanelProps, 'battle' | 'fighters'> {
  /** Moments whose reminders are shown. A reminder that belongs to several of these moments is shown once. */
  moments: readonly NecroBattleMoment[]
  /**
   * Id of the one fighter whose reminders are wanted. Left out, remindersAt gets undefined in its
   * place.
   */
  only?: string
  /** Heading above the reminders. */
  label?: string
  /**
   * Text for a list without reminders. If it is left out, the component renders nothing in that
   * case, not even the heading.
   */
  empty?: string
}

/** The reminders for the current step. */
function StepReminders({ battle, fighters, moments, only, label, empty }: StepRemindersProps) {
  const found = moments.flatMap((moment) => remindersAt(moment, battle, fighters, only))
  // The Map keeps one row per key. If the keys a, b, a are found, the result is a, b: a stays
  // where it first appeared but holds the row that came last. Quiet reminders are removed
  // beforehand, so they can't replace a row with the same key.
  const rows = [...new Map(found.filter(({ quiet }) => !quiet).map((row) => [row.key, row])).values()]
  if (!rows.length && empty === undefined) return null
  const list = <ReminderList rows={reminderRows(rows)} empty={empty ?? ''} />
  return label ? (
    <Labelled tone="muted" label={label}>
      {list}
    </Labelled>
  ) : (
    list
  )
}

/** Undoes the last step or activation; undefined if there is nothing to undo. */
const undoOf = (battle: NecroBattle) =>
  undoLastStep(battle) === battle ? undefined : () => gangs.editBattle(undoLastStep)

/**
 * The start button goes through reach, so entering the priority step counts as a moment. This is
 * the only step that offers no undo.
 */
const Preparation = ({ battle, fighters, reach }: StepPanelProps) => (
  <BattleStep title={tr('Before the Battle')}>
    <StepReminders
      battle={battle}
      fighters={fighters}
      moments={['setup']}
      empty={tr('Nothing of your crew’s comes into play before the battle.')}
    />
    <AccentButton
      fullWidth
      title={tr('Start Round 1')}
      {...reach('priority', (now) => setStep(now, 'priority'))}
    />
  </BattleStep>
)

/**
 * A pill only records which side has priority and stays in this step. The button that begins the
 * action step is disabled until a side is set, so beginAction isn't called from here without one.
 * undoOf passes no handler if there is nothing to take back.
 */
const Priority = ({ battle }: StepPanelProps) => (
  <BattleStep title={tr('Priority Phase')}>
    <Labelled tone="muted" label={tr('Priority')}>
      <View style={rowStyles.pills}>
        {(['us', 'them'] as const).map((side) => (
          <Pill
            key={side}
            label={side === 'us' ? tr('You') : battle.opponent}
            on={battle.priority === side}
            onPress={() => gangs.editBattle((now) => setPriority(now, side))}
          />
        ))}
      </View>
    </Labelled>
    <StepCaption>
      {tr('Roll off: the winner has priority and activates first this round. Every fighter is readied.')}
    </StepCaption>
    <View style={rowStyles.buttons}>
      <UndoLast onUndo={undoOf(battle)} />
      <AccentButton
        title={tr('Action Phase')}
        style={rowStyles.half}
        disabled={!battle.priority}
        onPress={singleTap(() => gangs.editBattle(beginAction))}
      />
    </View>
  </BattleStep>
)

/**
 * The order of the branches matters. An active fighter of ours comes first, so its activation must
 * be ended before the phase can be, even if nobody else is left. The finished phase comes before
 * the question of whose turn it is, and our own turn is what remains.
 */
function Action(props: StepPanelProps) {
  const { battle, fighters, reach } = props
  // Total for the caption at the bottom, which is left out at 0. With a total of 5 and 2 activated
  // it reads "2 of their 5 fighters have activated."
  const acting = theirActivationTotal(battle)
  const active = activeFighter(battle, fighters)
  // Shown in the line at the top, and also decides theyCan: at 0, OurTurn is told that the
  // opponent has nobody left to activate.
  const theirs = theirToActivate(battle)
  // True only if nobody of ours is active, which also hides the caption with their numbers.
  const done = !active && actionDone(battle, fighters)
  // Found by a trial run: undoLastStep returns the very battle it was given if there is nothing to
  // undo, and the handler is then undefined.
  const undo = undoOf(battle)
  return (
    <BattleStep title={tr('Action Phase')}>
      <Text variant="bodySm" tone="secondary">
        {tr('{a} yours · {t} theirs left', { a: ourToActivate(battle, fighters).length, t: theirs })}
      </Text>
      {active ? (
        <OurActivation {...props} active={active} />
      ) : done ? (
        <>
          <Text variant="heading">{tr('Every fighter has activated.')}</Text>
          <View style={rowStyles.buttons}>
            <UndoLast onUndo={undo} />
            <AccentButton
              title={tr('End Phase')}
              style={rowStyles.half}
              {...reach('end', (now) => setStep(now, 'end'))}
            />
          </View>
        </>
      ) : turnOf(battle, fighters) === 'them' ? (
        <TheirActivation {...props} />
      ) : (
        <OurTurn
          caption={tr('Pick a ready fighter below to activate it.')}
          theyCan={theirs > 0}
          onUndo={undo}
          onTheyActivated={() => gangs.editBattle((now) => theyActivated(now, fighters))}
        />
      )}
      {!done && acting > 0 && (
        <StepCaption>
          {tr('{n} of their {total} fighters have activated.', {
            n: theirActivatedCount(battle, acting),
            total: acting,
          })}
        </StepCaption>
      )}
    </BattleStep>
  )
}

/**
 * Shown while a fighter of ours is active. Its id goes to all three lists, so they hold reminders
 * for this fighter only, and to reach, so that the end of the activation is looked up for the same
 * fighter. Only the first list has an empty text; the ones for shooting and close combat disappear
 * when they have no rows.
 */
function OurActivation({ battle, fighters, reach, active }: StepPanelProps & { active: NecroFighter }) {
  // The lists use this battle from the last render, whereas the button's function gets the stored
  // one at the time of the press.
  const now = { battle, fighters, only: active.id }
  return (
    <>
      <ActivatingModel name={fighterName(active)} onUndo={() => gangs.editBattle(undoLastStep)} />
      <AccentButton
        fullWidth
        title={tr('End Activation')}
        {...reach('activation-end', (stored) => endActivation(stored, fighters), active.id)}
      />
      <StepReminders
        {...now}
        label={tr('As It Activates')}
        moments={['activation']}
        empty={tr('Nothing of this fighter’s comes into play as it activates.')}
      />
      <StepReminders {...now} label={tr('When It Shoots')} moments={['shoot']} />
      <StepReminders {...now} label={tr('In Close Combat')} moments={['fight']} />
    </>
  )
}

/**
 * The note on Group Activations needs a truthy last entry in acted and at least one fighter of
 * ours who can still activate. An empty or absent list has no last entry, so the note is left out
 * then.
 */
const TheirActivation = ({ battle, fighters }: StepPanelProps) => (
  <TheirTurn
    caption={tr('Tap once their fighter has finished its activation.')}
    onUndo={undoOf(battle)}
    onTheyActivated={() => gangs.editBattle((now) => theyActivated(now, fighters))}
  >
    {battle.acted?.at(-1) && ourToActivate(battle, fighters).length > 0 && (
      <StepCaption>
        {tr('Used a Group Activation? Activate the group’s next fighter below first.')}
      </StepCaption>
    )}
    <StepReminders
      battle={battle}
      fighters={fighters}
      moments={['enemy', 'defend']}
      empty={tr('Nothing of your crew’s comes into play as they act.')}
    />
  </TheirTurn>
)

/**
 * The number of crew fallen this round picks what stands at the top: at 0 a line saying that no
 * check is needed, from 1 on the callout for it. Next Round enters the priority moment through
 * reach, as the start of round 1 does, but with nextRound as the change. End Battle only opens the
 * sheet for ending, so the battle keeps running until that is dealt with.
 */
const End = ({ battle, fighters, reach, wayToEnd }: StepPanelProps) => (
  <BattleStep title={tr('End Phase')}>
    {fallenThisRound(battle) > 0 ? (
      <BottleCallout battle={battle} fighters={fighters} />
    ) : (
      <Text variant="bodySm">{tr('None of the crew went Out of Action this round: no Bottle check.')}</Text>
    )}
    <BottleOutNote battle={battle} />
    <StepReminders
      battle={battle}
      fighters={fighters}
      moments={['end']}
      empty={tr('Nothing else of your crew’s comes into play in the End phase.')}
    />
    <View style={rowStyles.buttons}>
      <AccentButton title={tr('Next Round')} style={rowStyles.half} {...reach('priority', nextRound)} />
      <AccentButton variant="outline" title={tr('End Battle')} style={rowStyles.half} {...wayToEnd} />
    </View>
    <View style={rowStyles.row}>
      <UndoLast onUndo={undoOf(battle)} />
    </View>
  </BattleStep>
)
