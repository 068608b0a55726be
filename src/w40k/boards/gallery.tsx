/*
 * Shows boards side by side with their keys, so that they can be looked at without setting up a
 * battle. The chosen table gives a list of layouts, the variant picks one of them, and the
 * resulting board is drawn with a dot on each objective. The arena takes another path, through
 * `battleBoardFor`, and ignores both the variant and the turn.
 */
import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { SvgPicture } from '@/platform/SvgPicture'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Text } from '@/ui'
import { ChoiceToggle } from '@/ui/Toggle'
import { arenaLegendAspect, arenaLegendSvg } from './arenaKey'
import { type BattleBoard, battleBoardFor, layoutBoard } from './battleBoard'
import { terrainLegendAspect, terrainLegendSvg } from './layoutKey'
import { allMatchups, layoutsForMatchupKey, layoutsForPatrol } from './layouts'
import { warmLayoutSvg } from './warmLayouts'

const options = (values: readonly string[]) => values.map((value) => ({ value, label: value }))

const ARENA = 'arena'
const PATROL = 'CP'

export function Boards() {
  const { mode } = useFactionTheme()
  const [table, setTable] = useState<string>()
  const [variant, setVariant] = useState('A')
  const [flipped, setFlipped] = useState(false)
  // Nothing is loaded before a table is chosen. The arena has no layouts, and any value other than
  // the two constants is taken as the key of a pairing.
  const layouts =
    !table || table === ARENA ? [] : table === PATROL ? layoutsForPatrol() : layoutsForMatchupKey(table)
  // A string is compared by its content, so the effect below runs again only when the ids change,
  // not at every render.
  const ids = layouts.map(({ id }) => id).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `layouts` is a new array each time, even with the same layouts
  useEffect(() => warmLayoutSvg(layouts), [ids])

  // The opponent has no name, which shows the fixed edge text next to "ANNA’S EDGE". Only the
  // arena uses these sides; layouts are drawn with their default colours and labels.
  const sides = { mine: '#20618a', theirs: '#c0392b', defender: 'me', mode, names: { mine: 'Anna' } } as const
  const layout = layouts.find(({ v }) => v === variant)
  const board: BattleBoard | undefined =
    table === ARENA ? battleBoardFor({ gameType: 'kotc' }, sides) : layout && layoutBoard(layout, { flipped })
  // The pairings join the choices only after a first choice, so the first render doesn't ask for
  // them.
  return (
    <>
      <ChoiceToggle
        options={options([ARENA, PATROL, ...(table ? allMatchups().map(({ key }) => key) : [])])}
        value={table ?? ''}
        onChange={setTable}
      />
      <ChoiceToggle options={options(['A', 'B', 'C'])} value={variant} onChange={setVariant} />
      <ChoiceToggle
        options={options(['upright', 'turned'])}
        value={flipped ? 'turned' : 'upright'}
        onChange={(value) => setFlipped(value === 'turned')}
      />
      {board && <BoardWithMarkers board={board} />}
      <SvgPicture svg={terrainLegendSvg({ mode })} aspect={terrainLegendAspect()} label="Layout Key" />
      <SvgPicture svg={arenaLegendSvg({ mode })} aspect={arenaLegendAspect()} label="Arena Key" />
    </>
  )
}

/**
 * The percentages refer to the whole picture including its margins, so this view must be exactly
 * as large as the picture. The top left corner of each dot's text box, not the dot itself, lies on
 * the objective.
 */
function BoardWithMarkers({ board }: { board: BattleBoard }) {
  return (
    <View testID="board">
      <SvgPicture svg={board.svg()} aspect={board.aspect} label="Board" />
      {board.objectives.map(({ id, leftPct, topPct }) => (
        <Text
          key={id}
          variant="label"
          style={{ position: 'absolute', left: `${leftPct}%`, top: `${topPct}%` }}
        >
          ·
        </Text>
      ))}
    </View>
  )
}
