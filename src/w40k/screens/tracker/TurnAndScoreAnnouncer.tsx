import { BattleStepAnnouncer } from '@/battle/BattleStepAnnouncer'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { finalScores } from '@/w40k/battle/rules/results'
import { phaseTitle } from '@/w40k/battle/rules/rows/phaseTexts'
import { useBattleSession, useBattleSessionFields } from './useSession'
import { turnTitle, useTrackerViewContext } from './view'

/**
 * Announces to screen readers which round is shown and whose turn it is, and each side's victory and command points
 * when they change.
 */
export function TurnAndScoreAnnouncer({ byPhase = false }: { byPhase?: boolean }) {
  return (
    <>
      <Turn byPhase={byPhase} />
      <Score side="me" />
      <Score side="opponent" />
    </>
  )
}

function Turn({ byPhase }: { byPhase: boolean }) {
  const { viewed, isPast, sides } = useTrackerViewContext()
  const { phase, activeTurn } = useBattleSessionFields('phase', 'activeTurn')
  const round = tr('Round {n}', { n: viewed })
  if (isPast) return <BattleStepAnnouncer parts={[tr('Round Complete'), round]} />
  const turn = turnTitle(sides, activeTurn)
  return <BattleStepAnnouncer parts={byPhase ? [phaseTitle(phase), turn, round] : [turn, round]} />
}

function Score({ side }: { side: Side }) {
  const { name } = useTrackerViewContext().sides[side]
  const n = useBattleSession((session) => finalScores(session)[side])
  const cp = useBattleSession((session) => session[side].cp)
  return (
    <BattleStepAnnouncer testID={`score-${side}`} parts={[name, tr('{n} VP', { n }), `${tr('CP')} ${cp}`]} />
  )
}
