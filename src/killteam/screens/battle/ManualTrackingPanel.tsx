/*
 * Gives the player the controls for the current phase when the battle is tracked by hand. The
 * strategy phase settles the initiative and leads into the firefight; the firefight phase shows
 * how many operatives have activated and offers to end the turning point or the battle. The
 * buttons for the next step edit the battle in the rosters store, and the phase of the battle that
 * comes back decides which panel is drawn.
 */
import { View } from 'react-native'
import { UndoLast } from '@/battle/StepParts'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { allExpended } from '../../battle/firefight'
import { endTurningPoint, isLastTurningPoint, startFirefight } from '../../battle/steps'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { counteractText } from '../words'
import { NextStepButtons, undoHandlerOf } from './NextStepButtons'
import { InitiativeCards, InitiativePills, PrimaryPills, ReadyStepReport } from './StrategyParts'

interface ManualTrackingPanelProps {
  battle: KTBattle
  /**
   * Spread onto the End Battle button as its press handlers; the panel itself doesn't end the
   * battle.
   */
  wayToEnd: PressHandlers
}

/** The two phases of a turning point, for a battle tracked by hand. */
export function ManualTrackingPanel({ battle, wayToEnd }: ManualTrackingPanelProps) {
  if (battle.phase === 'strategy') return <StrategyPhase battle={battle} />
  // The fallen count neither as activated nor in the total. With six operatives, one fallen and
  // three of the others expended, the header reads "3 of 5 activated".
  const standing = battle.ops.filter(({ out }) => !out)
  const expended = standing.filter((op) => op.expended)
  // In the last turning point only End Battle remains, and it becomes the solid button. Before
  // that it is offered as an outline, for a battle that ends early.
  const last = isLastTurningPoint(battle)
  // Undefined when there is nothing to undo, in which case the whole row is left out.
  const undo = undoHandlerOf(battle)
  return (
    <Panel
      accent
      title={tr('Firefight Phase')}
      headerRight={tr('{n} of {total} activated', { n: expended.length, total: standing.length })}
    >
      <View style={rowStyles.roomy}>
        <Text variant="caption" tone="muted">
          {allExpended(battle)
            ? counteractText()
            : tr(
                'Players take turns activating one operative at a time, and whoever holds the initiative goes first. Give each operative its order when it activates.',
              )}
        </Text>
        <View style={rowStyles.buttons}>
          {!last && (
            <AccentButton
              title={tr('End Turning Point')}
              style={rowStyles.half}
              onPress={singleTap(() => rosters.editBattle(endTurningPoint))}
            />
          )}
          <AccentButton
            variant={last ? 'solid' : 'outline'}
            title={tr('End Battle')}
            style={rowStyles.half}
            {...wayToEnd}
          />
        </View>
        {undo && (
          <View style={rowStyles.row}>
            <UndoLast onUndo={undo} />
          </View>
        )}
      </View>
    </Panel>
  )
}

/**
 * The firefight can't start until someone holds the initiative. Our primary op is offered here in
 * the first turning point only; the sheet at the end of the battle shows it again, together with
 * the opponent's.
 */
const StrategyPhase = ({ battle }: { battle: KTBattle }) => (
  <Panel accent title={tr('Strategy Phase')}>
    <View style={rowStyles.roomy}>
      <InitiativeCards battle={battle} />
      <InitiativePills battle={battle} />
      <ReadyStepReport battle={battle} />
      {battle.tp === 1 && <PrimaryPills battle={battle} side="us" label={tr('Your Primary Op')} />}
      <NextStepButtons
        battle={battle}
        title={tr('Start Firefight')}
        disabled={!battle.initiative}
        onPress={singleTap(() => rosters.editBattle(startFirefight))}
      />
    </View>
  </Panel>
)
