import type { Side } from '@/battle/sides'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { Scoreboards } from '../scoreboard/Scoreboards'
import type { SectionProps } from '../view'

/** The scoreboards, with buttons that adjust the command points. */
export function AdjustableScoreboards(props: SectionProps) {
  const { adjustCp, ...owns } = useBattleEngine((engine) => ({
    adjustCp: engine.adjustCp,
    me: engine.canMarkDestroyed('me'),
    opponent: engine.canMarkDestroyed('opponent'),
  }))
  const adjusts = (side: Side) => !props.view.isPast && owns[side]
  return <Scoreboards {...props} adjusts={adjusts} onAdjustCp={adjustCp} />
}
