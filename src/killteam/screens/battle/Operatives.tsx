import { useDeferredValue } from 'react'
import { isManualTracking } from '@/prefs/trackingMode'
import type { SheetController } from '@/ui/sheetController'
import { canCounteract, nextActivationText, turnOf } from '../../battle/firefight'
import { mayActivate } from '../../battle/steps'
import type { KTMark } from '../../data/records'
import type { KTBattle } from '../../lists/records'
import { OpCard } from './OpCard'
import type { ReachMoment } from './useKTReminderSheet'

interface OperativesProps {
  battle: KTBattle
  marks?: readonly KTMark[]
  /** `reach` and `datacard` must keep their identity: otherwise every card re-renders. */
  reach: ReachMoment
  datacard: SheetController<string>
}

/**
 * Whether the battle has moved on to the next step or activation. If so, the cards update a moment after the top of the
 * page.
 */
const hasMovedOn = (before: KTBattle, now: KTBattle) =>
  now.activeUid === undefined &&
  (before.activeUid !== undefined || before.turn !== now.turn || before.step !== now.step)

export function Operatives({ battle: present, marks, reach, datacard }: OperativesProps) {
  const later = useDeferredValue(present)
  const battle = hasMovedOn(later, present) ? later : present
  const { activeUid, phase } = battle
  const isManual = isManualTracking(battle)
  const isOurTurn = turnOf(battle) === 'us'
  return battle.ops.map((op) => (
    <OpCard
      key={op.uid}
      op={op}
      marks={marks}
      fighting={phase === 'firefight'}
      active={!isManual && op.uid === activeUid}
      mayActivate={mayActivate(battle, op)}
      ofSeveral={nextActivationText(battle, op)}
      isOurTurn={isOurTurn}
      mayCounteract={op.counteracted || canCounteract(battle, op)}
      reach={reach}
      datacard={datacard}
    />
  ))
}
