import { useMemo } from 'react'
import type { BySide } from '@/battle/sides'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { type BattleBoard, battleBoardFor } from '@/w40k/boards/battleBoard'
import { useBattleSessionFields } from '../useSession'
import type { SideLook } from '../view'

/**
 * The board of the running battle, in both sides' colours. Undefined while a player's disposition, such as "Take and
 * Hold", is needed but missing.
 */
export function useBattleBoard({ me, opponent }: BySide<SideLook>, flipped = false): BattleBoard | undefined {
  const { mode } = useFactionTheme()
  const battle = useBattleSessionFields(
    'gameType',
    'doubles',
    'kotcTable',
    'myDisposition',
    'opponentDisposition',
    'terrainLayout',
    'defender',
    'myName',
    'opponentName',
  )
  return useMemo(() => {
    const { defender, myName, opponentName } = battle
    const names = { mine: myName, theirs: opponentName }
    return battleBoardFor(
      battle,
      { mine: me.accent, theirs: opponent.accent, defender, mode, names },
      { flipped },
    )
  }, [battle, me.accent, opponent.accent, mode, flipped])
}
