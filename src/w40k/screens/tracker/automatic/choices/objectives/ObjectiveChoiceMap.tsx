import { View } from 'react-native'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { Spacing } from '@/theme/tokens'
import { useBattleBoard } from '../../../battlefield/useBattleBoard'
import type { TrackerView } from '../../../view'
import { FlipRow, ObjectiveMap, type ObjectivePicks, TerrainObjectivePicker } from './ObjectiveMap'
import type { ObjectiveScope } from './objectives'

/** The board as the tracker's maps show it; flipping one map flips them all. */
export function useFlippableBoard({ sides }: Pick<TrackerView, 'sides'>) {
  const [flipped, flip] = usePanelCollapsed('mapFlip')
  return { board: useBattleBoard(sides, flipped), flipped, flip }
}

interface ChoiceMapProps extends ObjectivePicks {
  view: Pick<TrackerView, 'sides'>
  scope?: ObjectiveScope
  /** Include the board's home objectives. */
  all?: boolean
}

/**
 * Map on which objectives are picked, or only shown if there is no `onPick`. An outline stands in for an unknown board.
 */
export function ObjectiveChoiceMap({ view, scope, all, ...picks }: ChoiceMapProps) {
  const { board, flipped, flip } = useFlippableBoard(view)
  // The map can be flipped while picking, unless it is the arena, which looks the same from both ends.
  const turns = picks.onPick && board?.kind !== 'arena'
  const top = board?.kind === 'layout' ? board.top : undefined
  return (
    <View style={{ gap: Spacing.two }}>
      {turns && <FlipRow flipped={flipped} accent={picks.accent} onPress={flip} top={top} />}
      {board ? (
        <TerrainObjectivePicker board={board} all={all} {...picks} />
      ) : (
        <ObjectiveMap scope={scope} flipped={flipped} {...picks} />
      )}
    </View>
  )
}
