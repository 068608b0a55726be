/*
 * Draws the step that a turning point is in, with its reminders, inputs and the button that leads
 * on. `StepPanel` asks `stepOf` for the step and picks the component from `PANELS`, which gets the
 * same props. The panels hold no state: they read `battle`, and write by passing a function to
 * `rosters.editBattle` or by spreading the handlers that `reach` returns for an edit. The buttons
 * lead from setup through initiative, gambits, firefight and scoring, then back to initiative,
 * until the last turning point leads to `wayToEnd` instead. Reminders go through `StepReminders`,
 * which merges the moments asked for and decides how much of each rule is open.
 */
import { type ComponentType, memo } from 'react'
import { View } from 'react-native'
import { shallow } from 'zustand/shallow'
import { theirActivatedCount } from '@/battle/activations'
import { ReminderList, ReminderNames } from '@/battle/ReminderList'
import { ActivatingModel, BattleStep, OurTurn, StepCaption, TheirTurn } from '@/battle/StepParts'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import type { SheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import {
  cancelActivation,
  endActivation,
  enemyCounteractsConcealed,
  enemyStanding,
  firefightDone,
  ourActivations,
  ourReady,
  someEnemiesActTwice,
  theirActivationTotal,
  theirReady,
  theyActivated,
  turnOf,
} from '../../battle/firefight'
import { remindersNow } from '../../battle/moments'
import type { KTMoment, KTReminder } from '../../battle/reminders'
import { changeTurningPointScore, currentTurningPointScore } from '../../battle/scoring'
import { endTurningPoint, isLastTurningPoint, leaveStep, startFirefight, stepOf } from '../../battle/steps'
import type { KTRule } from '../../data/records'
import { GROUP_ACTIVATION, ktTeamRules, selectionRules } from '../../data/rules'
import type { KTBattle, KTBattleOp, KTBattleStep } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { counteractText, theirCounteractText } from '../words'
import { NextStepButtons, undoHandlerOf } from './NextStepButtons'
import { OrderPills } from './OpCard'
import { changeChoices, PreBattlePicks } from './PreBattlePicks'
import { GambitPicks } from './RulePanels'
import { noRemindersText, reminderRows } from './reminderRows'
import { SidesHeader, VpRow } from './ScorePanels'
import { InitiativeCards, InitiativePills, PrimaryPills, ReadyStepReport } from './StrategyParts'
import type { ReachMoment } from './useKTReminderSheet'

interface StepPanelProps {
  battle: KTBattle
  /**
   * Takes the moment being entered and the edit that gets the battle there, and returns press
   * handlers to spread onto a button.
   */
  reach: ReachMoment
  /** Leads to the end of the battle, once the last turning point is scored. */
  wayToEnd: PressHandlers
  /**
   * Keyed by the `uid` of an operative, not by its `opId`.
   */
  datacard: SheetController<string>
}

/** The parts of a battle that the panel shows. Changes to other parts don't re-render it. */
const shownOf = ({ ops, ...battle }: KTBattle) => ({
  ...battle,
  able: ops.map(({ opId, out, expended }) => `${opId} ${out} ${expended}`).join(),
  order: ops.find(({ uid }) => uid === battle.activeUid)?.order,
})

/** Guides the player through a turning point, one step at a time. */
export const StepPanel = memo(
  function StepPanel(props: StepPanelProps) {
    // This body is skipped while `shownOf` gives equal values. A new `ops` array in which `opId`,
    // `out` and `expended` are unchanged yields the same `able` string, so it causes no re-render.
    // A step that comes to show another field of an operative needs that field in `shownOf` too,
    // or it will show an old value.
    useThemeRepaint()
    const { battle } = props
    // Goes through `stepOf` instead of reading `battle.step`, which can be undefined.
    const Panel = PANELS[stepOf(battle)]
    // The key remounts the panel when the turning point changes, so nothing held inside it, such
    // as which reminders are expanded, carries over. A change of step needs no key, as another
    // component type remounts anyway.
    return <Panel key={battle.tp} {...props} />
  },
  // Only compare `battle`: the other props stay the same while the page is mounted.
  (before, now) => shallow(shownOf(before.battle), shownOf(now.battle)),
)

interface StepRemindersProps {
  battle: KTBattle
  /** The moments whose reminders are shown, each reminder only once. */
  moments: readonly KTMoment[]
  /**
   * The datacard whose rules are wanted, passed to `remindersNow` for each of `moments`. It has no
   * effect on `first`.
   */
  opId?: string
  /** Reminders to list first. */
  first?: readonly KTReminder[]
  /** Rules to leave out, since the step itself asks for their picks. */
  asked?: readonly KTRule[]
  /**
   * Reminders to show in full. If set, all others are collapsed to their names, to keep the operatives below within
   * reach.
   */
  due?: readonly KTReminder[]
  /** Puts the names of the reminders in one row. */
  inOneRow?: boolean
  /**
   * Text for an empty list. It isn't used when `asked` has rules, since the whole list is then
   * left out.
   */
  empty?: string
}

/** The reminders for the current step. */
function StepReminders(props: StepRemindersProps) {
  const { battle, moments, opId, first = [], asked = [], due, inOneRow, empty = noRemindersText() } = props
  // `asked` also filters `first`. Rules and reminders are matched by name here, while duplicates
  // below are matched by `key`.
  const found = [...first, ...moments.flatMap((moment) => remindersNow(battle, moment, opId))].filter(
    ({ name }) => !asked.some((rule) => rule.name === name),
  )
  // A `Map` keeps the position of a key's first entry but the value of its last. Keys a, b, a come
  // out as a, b, with the second a's object. Reminders from `first` therefore stay in front even
  // when one of the moments finds them again.
  const rows = [...new Map(found.map((reminder) => [reminder.key, reminder])).values()]
  // If the only rules were those the step asks about, a text saying that there are no reminders
  // would contradict the picks next to it.
  if (!rows.length && asked.length) return null
  const shown = { rows: reminderRows(rows, battle), empty }
  // An empty `due` is not the same as none: `[]` is truthy, so it goes on to `ReminderNames` with
  // every rule collapsed, whereas undefined gives the full list.
  if (!due) return <ReminderList {...shown} />
  return <ReminderNames {...shown} due={due.map(({ key }) => key)} inOneRow={inOneRow} />
}

/**
 * The same `rules` go to the picks and, through `selectionRules`, to `asked`, so a rule that is
 * chosen here isn't listed as a reminder as well.
 */
function Preparation({ battle, reach }: StepPanelProps) {
  const rules = ktTeamRules(battle.teamId)
  return (
    <BattleStep title={tr('Before the Battle')}>
      <StepReminders battle={battle} moments={['setup']} asked={selectionRules(rules)} />
      <PreBattlePicks rules={rules} choices={battle.choices} onChange={changeChoices} />
      <AccentButton
        fullWidth
        title={tr('Start Turning Point 1')}
        {...reach('initiative', leaveStep('setup'))}
      />
    </BattleStep>
  )
}

function Initiative({ battle, reach }: StepPanelProps) {
  // `ready` records the turning point it belongs to. In turning point 2, a record with `tp` 1 is
  // left over from the one before, so the report and the Ready step reminders stay hidden until
  // there is a record with `tp` 2. The next button stays disabled until `initiative` is set.
  const { initiative, lastInitiative, ready, tp, opponent } = battle
  return (
    <BattleStep title={tr('Strategy Phase')}>
      <InitiativeCards battle={battle} />
      <InitiativePills battle={battle} />
      <StepCaption>
        {lastInitiative
          ? tr(
              'Roll off; the winner decides. On a tie, the player who did not have it last turning point decides ({who} had it).',
              { who: lastInitiative === 'us' ? tr('you') : opponent },
            )
          : tr('Initiative: settle who has it. From the second turning point on, both players roll for it.')}
      </StepCaption>
      {ready?.tp === tp && (
        <>
          <ReadyStepReport battle={battle} />
          <StepReminders
            battle={battle}
            moments={['ready']}
            empty={tr('No Ready step rules for this kill team.')}
          />
        </>
      )}
      <NextStepButtons
        battle={battle}
        title={tr('Next · Gambits')}
        disabled={!initiative}
        {...reach('gambits', leaveStep('initiative'))}
      />
    </BattleStep>
  )
}

/**
 * The primary op is asked for in turning point 1 only, and only for our side, because the enemy's
 * choice is still secret at this point.
 */
const Gambits = ({ battle, reach }: StepPanelProps) => (
  <BattleStep title={tr('Gambits')}>
    {battle.tp === 1 && (
      <>
        <PrimaryPills battle={battle} side="us" label={tr('Your Primary Op')} />
        <StepCaption>
          {tr('Chosen in secret now and revealed at the end: it scores half its VP again, rounded up.')}
        </StepCaption>
      </>
    )}
    <StepCaption>
      {tr(
        'Whoever holds the initiative goes first. Players take turns using a strategy ploy or a gambit, or passing, and the step is over once both pass back to back.',
      )}
    </StepCaption>
    <StepReminders battle={battle} moments={['gambits']} />
    <GambitPicks
      rules={ktTeamRules(battle.teamId)}
      tp={battle.tp}
      ploys={battle.ploys}
      choices={battle.choices}
    />
    <NextStepButtons
      battle={battle}
      title={tr('Start Firefight')}
      {...reach('firefight-start', startFirefight)}
    />
  </BattleStep>
)

/**
 * Shows one of four states, tested in this order: an operative of ours is activating, everyone is
 * done, it is our turn, it is their turn. The order matters, since an activation under way has to
 * win over whatever `turnOf` says.
 */
function Firefight(props: StepPanelProps) {
  const { battle, reach } = props
  const active = battle.ops.find(({ uid }) => uid === battle.activeUid)
  // Zero doesn't mean that the enemy is gone. In our turn `theyCan` is then false, and if
  // `enemyStanding` is still above zero, a caption tells how those operatives can counteract.
  const theirs = theirReady(battle)
  // An activation that is still open keeps the phase from being done, so the last operative has to
  // end its activation before the button for leaving the phase appears.
  const done = !active && firefightDone(battle)
  const undo = undoHandlerOf(battle)
  // The total counts activations, which can differ from the number of operatives when some enemies
  // act twice. That is why the caption below switches its wording with `someEnemiesActTwice`.
  const acted = {
    n: theirActivatedCount(battle, theirActivationTotal(battle)),
    total: theirActivationTotal(battle),
  }
  return (
    <BattleStep title={tr('Firefight Phase')}>
      <Text variant="bodySm" tone="secondary">
        {tr('{a} yours · {t} theirs left', { a: ourActivations(battle), t: theirs })}
      </Text>
      {active ? (
        <OurActivation {...props} active={active} />
      ) : done ? (
        <>
          <Text variant="heading">{tr('Every operative has activated.')}</Text>
          <NextStepButtons
            battle={battle}
            title={tr('End Firefight Phase')}
            {...reach('firefight-end', leaveStep('firefight'))}
          />
        </>
      ) : turnOf(battle) === 'us' ? (
        <>
          <OurTurn
            caption={tr('Pick a ready operative below to activate it.')}
            theyCan={theirs > 0}
            onUndo={undo}
            onTheyActivated={() => rosters.editBattle(theyActivated)}
          />
          {!theirs && enemyStanding(battle) > 0 && (
            <StepCaption>{theirCounteractText(enemyCounteractsConcealed(battle))}</StepCaption>
          )}
        </>
      ) : (
        <TheirActivation battle={battle} />
      )}
      {!done && (
        <StepCaption>
          {someEnemiesActTwice(battle)
            ? tr('{n} of their {total} activations are over.', acted)
            : tr('{n} of their {total} operatives have activated.', acted)}
        </StepCaption>
      )}
    </BattleStep>
  )
}

/**
 * Order and datacard belong to this one operative and go by `uid`, while the reminders go by
 * `opId`, which several operatives can share. The empty `due` collapses all reminders to their
 * names. Undo cancels the activation here instead of using `undoHandlerOf`.
 */
const OurActivation = ({ battle, datacard, active }: StepPanelProps & { active: KTBattleOp }) => (
  <>
    <ActivatingModel name={active.name} onUndo={() => rosters.editBattle(cancelActivation)} />
    <OrderPills uid={active.uid} order={active.order} />
    <View style={rowStyles.buttons}>
      <AccentButton
        variant="outline"
        title={tr('Datacard')}
        style={rowStyles.half}
        {...datacard.way(active.uid)}
      />
      <AccentButton
        title={tr('End Activation')}
        style={rowStyles.half}
        onPress={singleTap(() => rosters.editBattle(endActivation))}
      />
    </View>
    <Labelled tone="muted" label={tr('Remember')}>
      <StepReminders battle={battle} moments={['activation']} opId={active.opId} due={[]} />
    </Labelled>
  </>
)

/**
 * The Group Activation rule of our operative that has just acted: another one may then activate before the enemy does.
 */
function groupActivationReminder(battle: KTBattle): KTReminder[] {
  // Applies only while `acted` holds exactly one entry. With `['op0']`, `last` is `op0` and
  // `before` is undefined, so the rule is looked up; with `['op0', 'op1']`, `before` is `op0` and
  // the result is empty. The second operative of a group thus doesn't bring up the rule again. A
  // missing `acted` gives an empty result too.
  const [last, before] = [battle.acted?.at(-1), battle.acted?.at(-2)]
  const op = last && !before && battle.ops.find(({ uid }) => uid === last)
  // Other activation rules of the datacard are dropped, as this operative has already finished.
  return op ? remindersNow(battle, 'activation', op.opId).filter(({ name }) => name === GROUP_ACTIVATION) : []
}

/** Rules that are only due when our operatives can counteract, not in every enemy activation. */
function counteractReminders(battle: KTBattle): KTReminder[] {
  // Reminders already in effect are left out, so they never count as due; they are still listed by
  // `StepReminders`, collapsed to their names.
  const newAt = (moment: KTMoment) => remindersNow(battle, moment).filter(({ inEffect }) => !inEffect)
  // Takes the difference by `key`: if the enemy moment gives a and b, and the counteract moment
  // gives b and c, only c is due. The shared b stays in the list but collapsed.
  const known = new Set(newAt('enemy').map(({ key }) => key))
  return newAt('counteract').filter(({ key }) => !known.has(key))
}

function TheirActivation({ battle }: { battle: KTBattle }) {
  // True once none of our operatives is ready, and then four things change together: the caption
  // explains counteracting, the counteract moment is added, its own rules are expanded, and the
  // names no longer share one row.
  const allOurs = !ourReady(battle).length
  // Group Activation lets another operative activate, so it has no use when none is ready.
  // Otherwise this list serves as both `first` and `due`, which puts the rule on top and expands
  // it.
  const first = allOurs ? [] : groupActivationReminder(battle)
  return (
    <TheirTurn
      caption={allOurs ? counteractText() : tr('Tap once their operative has finished its activation.')}
      onUndo={undoHandlerOf(battle)}
      onTheyActivated={() => rosters.editBattle(theyActivated)}
    >
      <StepReminders
        battle={battle}
        first={first}
        moments={allOurs ? ['enemy', 'counteract'] : ['enemy']}
        due={allOurs ? counteractReminders(battle) : first}
        inOneRow={!allOurs}
      />
    </TheirTurn>
  )
}

function Scoring({ battle, reach, wayToEnd }: StepPanelProps) {
  // Each side's score is a tuple with the crit op at index 0 and the tac op at index 1; the rows
  // below rely on that order.
  const { us, them } = currentTurningPointScore(battle)
  // Decides the reminders, the button's title and its handler together. After the last turning
  // point, the rules for the end of the battle are added and the button leads to `wayToEnd`
  // instead of running `endTurningPoint`.
  const last = isLastTurningPoint(battle)
  // `as const` keeps `op` as the literals `crit` and `tac` instead of a plain string, for the call
  // to `changeTurningPointScore`.
  const rows = [
    { op: 'crit', label: tr('Crit Op'), us: us[0], them: them[0] },
    { op: 'tac', label: tr('Tac Op'), us: us[1], them: them[1] },
  ] as const
  return (
    <BattleStep title={tr('End of the Turning Point')}>
      <StepCaption>
        {tr(
          'Score the crit op and the tac op as their cards say for this turning point; the kill op counts itself.',
        )}
      </StepCaption>
      <View style={rowStyles.column}>
        <SidesHeader battle={battle} title={tr('Turning Point {n}', { n: battle.tp })} />
        {rows.map(({ op, ...row }) => (
          <VpRow
            key={op}
            {...row}
            most={Number.POSITIVE_INFINITY}
            onStep={(side, by) => rosters.editBattle((now) => changeTurningPointScore(now, side, op, by))}
          />
        ))}
      </View>
      <StepReminders
        battle={battle}
        moments={last ? ['tp-end', 'battle-end'] : ['tp-end']}
        empty={tr('No end of turning point rules for this kill team.')}
      />
      <NextStepButtons
        battle={battle}
        title={last ? tr('End Battle') : tr('Next Turning Point')}
        {...(last ? wayToEnd : reach('initiative', endTurningPoint))}
      />
    </BattleStep>
  )
}

/**
 * The `Record` type makes a step without a panel a type error. Being declared below `StepPanel` is
 * fine, because the constant is only read when the panel renders, after the module has loaded.
 */
const PANELS: Readonly<Record<KTBattleStep, ComponentType<StepPanelProps>>> = {
  setup: Preparation,
  initiative: Initiative,
  gambits: Gambits,
  firefight: Firefight,
  scoring: Scoring,
}
