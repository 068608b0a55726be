import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { inkOn } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { useLargeText } from '@/ui/useLargeText'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { OpponentsMoveButton } from '../../TurnPanel'
import { useBattleSession } from '../../useSession'
import type { TrackerView } from '../../view'
import { useFlowActions } from '../flow/TrackerFlow'
import { advanceAfterScoring } from '../scores/queue'

/**
 * Button that moves the battle to the next phase, or ends it after the last one. While an earlier round is on screen,
 * it shows the next round.
 */
export function NextPhaseButton({ view, tint }: { view: TrackerView; tint: string }) {
  const flow = useFlowActions()
  const { canAdvance, advancePhase, isOver } = useBattleEngine((engine) => ({
    canAdvance: engine.canAdvance,
    advancePhase: engine.advancePhase,
    isOver: engine.isLastTurn && engine.atLastPhase,
  }))
  const next = useBattleSession(({ phase, activeTurn, firstTurn }) => {
    if (phase !== 'end') return 'phase'
    return activeTurn === firstTurn ? 'turn' : 'round'
  })
  const isLarge = useLargeText()
  const { viewed, isPast, sides, showRound, askEnd } = view
  if (!isPast && !canAdvance) return <OpponentsMoveButton name={sides.opponent.name} tint={tint} />
  const ends = !isPast && isOver
  const titles = { phase: tr('Next Phase'), turn: tr('Next Turn'), round: tr('Next Round') }
  const press = () => {
    if (isPast) showRound(viewed + 1)
    else if (ends) askEnd()
    else advanceAfterScoring(flow, { advancePhase })
  }
  return (
    <AccentButton
      accentColor={tint}
      style={isLarge ? WHOLE : WIDE}
      title={ends ? tr('End Battle') : titles[isPast ? 'round' : next]}
      left={<Icon name={ends ? 'check' : 'chevron-right'} size={16} color={inkOn(tint)} />}
      // After the first tap the button stands for another phase, so a double tap must not skip one.
      onPress={singleTap(press)}
    />
  )
}

const WIDE = { flex: 1 }
/** With large text, the button takes a whole line, and the buttons beside it wrap below. */
const WHOLE = { flexBasis: '100%', flexGrow: 1 } as const
