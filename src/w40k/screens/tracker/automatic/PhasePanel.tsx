/*
 * Shows the title of the current phase above one button that moves the battle on. In the last
 * phase of the last turn the button starts the end run through the flow actions; otherwise it
 * hands the engine's `advancePhase` to `advance`. The engine settles which applies, the session
 * the wording.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { phaseTitle } from '@/w40k/battle/rules/phaseTexts'
import { useSession } from '../useSession'
import type { SectionProps } from '../view'
import { useFlowActions } from './flow/TrackerFlow'
import { startEndRun } from './scores/endRun'
import { NewOrdersRow } from './scores/NewOrdersRow'
import { advance } from './scores/queue'

/** What the phase being played offers, and the way to the next one. */
export function PhasePanel({ view, hold }: SectionProps) {
  const flow = useFlowActions()
  const { isEnd, advancePhase } = useBattleEngine((engine) => ({
    isEnd: engine.isLastTurn && engine.atLastPhase,
    advancePhase: engine.advancePhase,
  }))
  const { phase, isFirst } = useSession(({ phase, activeTurn, firstTurn }) => ({
    phase,
    isFirst: activeTurn === firstTurn,
  }))
  // An end phase under the player who went first leads to the other player's turn; under the
  // second player it closes the round. With `firstTurn` 'me', 'opponent' at the end phase reads
  // Next Round.
  const next = phase !== 'end' ? tr('Next Phase') : isFirst ? tr('Next Turn') : tr('Next Round')
  if (view.isPast) return null
  return (
    <Panel title={phaseTitle(phase)} hold={hold}>
      <View style={styles.panel}>
        <NewOrdersRow />
        <AccentButton
          fullWidth
          title={isEnd ? tr('End Battle') : next}
          onPress={() => (isEnd ? flow.change((now) => startEndRun(now)) : advance(flow, { advancePhase }))}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ panel: { gap: Spacing.two } }))
