import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { Side } from '@/w40k/battle/records'
import { Boards } from '../scoreboard/Boards'
import type { SectionProps } from '../view'

/** The scoreboards, with the command points in the players' hands. */
export function CommandBoards(props: SectionProps) {
  const { adjustCp, canMarkDestroyed } = useBattleEngine((engine) => ({
    adjustCp: engine.adjustCp,
    canMarkDestroyed: engine.canMarkDestroyed,
  }))
  const adjusts = (side: Side) => !props.view.isPast && canMarkDestroyed(side)
  return <Boards {...props} adjusts={adjusts} onAdjustCp={adjustCp} />
}
