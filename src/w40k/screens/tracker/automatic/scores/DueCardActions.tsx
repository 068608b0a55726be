import type { ReactNode } from 'react'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { canScoreNextTurn } from '@/w40k/battle/rules/cards/scoringWindows'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { useBattleSession } from '../../useSession'
import { discardDueCard, discardPaysCp } from './discardPrompts'

interface DueCardActionsProps {
  side: Side
  name: string
  /** Whose turn has ended. */
  ended: Side | undefined
  onKeep: () => void
  onClose: () => void
  /** The first option: the button that scores the card. */
  children: ReactNode
}

/** The options for a card that is due: score it, keep it or discard it. */
export function DueCardActions({ side, name, ended, onKeep, onClose, children }: DueCardActionsProps) {
  const engine = useBattleEngine()
  const { isFixed, isBackSoon, isLast, pays } = useBattleSession((session) => ({
    isFixed: secondaryModeFor(session, side) === 'fixed',
    isBackSoon: ended !== undefined && canScoreNextTurn(session, side, name, ended),
    isLast: session.round >= LAST_ROUND,
    pays: discardPaysCp(session, side),
  }))
  const question = () => {
    if (isFixed) return tr('Score what you earned this turn, or go on: a Fixed mission stays all battle.')
    const v = pays ? tr(' for a CP') : ''
    if (isBackSoon)
      return tr('Score it now, keep it to try again at the end of the next turn, or discard it{v}.', { v })
    return isLast
      ? tr('Score it now, or discard it{v}.', { v })
      : tr('Score it now, keep it to try again next round, or discard it{v}.', { v })
  }
  const keep = () => {
    if (isFixed) return tr('Nothing to Score')
    if (isBackSoon) return tr('Keep')
    return isLast ? tr('Nothing to Score') : tr('Keep (Roll Over)')
  }
  return (
    <>
      <Text variant="caption" tone="secondary">
        {question()}
      </Text>
      {children}
      <AccentButton fullWidth variant="outline" title={keep()} onPress={onKeep} />
      {!isFixed && (
        <AccentButton
          fullWidth
          variant="ghost"
          title={pays ? tr('Discard for CP') : tr('Discard')}
          onPress={() => discardDueCard(engine, { side, name, pays }, onClose)}
        />
      )}
    </>
  )
}
