import { tr } from '@/i18n/tr'
import { BATTLE_READY_VP } from '@/w40k/data/missions'
import { TickRow } from './TickRow'

interface BattleReadyRowProps {
  on: boolean
  onToggle: () => void
  accent?: string
}

/** The checkbox for an army that is fully painted, which scores points. */
export const BattleReadyRow = (props: BattleReadyRowProps) => (
  <TickRow
    {...props}
    title={tr('Battle Ready')}
    caption={tr('Fully painted · +{vp} VP', { vp: BATTLE_READY_VP })}
  />
)
