/*
 * Shows the Stratagems of both sides' armies in a collapsible panel without any controls for using
 * them. The battle's fields and the player's own list are turned into armies, these into groups,
 * and the groups are drawn with the look of each side.
 */
import { useMemo } from 'react'
import type { BySide } from '@/battle/sides'
import type { HoldHandlers } from '@/ui/Panel'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isPatrolGame } from '@/w40k/battle/rules/formats/gameTypes'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { PLAYER_NAME_FIELDS, playerNames } from '../names'
import { useBattleSessionFields } from '../useSession'
import type { SideLook } from '../view'
import { StratagemGroups, StratagemsPanel } from './StratagemsPanel'
import { battleArmiesForStratagems, STRATAGEM_ARMY_FIELDS, stratagemGroups } from './stratagemGroups'

interface StratagemReferenceProps {
  sides: BySide<SideLook>
  hold?: HoldHandlers
}

/** The stratagems of all armies in the battle, for reading only. */
export const StratagemReference = ({ sides, hold }: StratagemReferenceProps) => (
  <StratagemsPanel hold={hold}>
    <Groups sides={sides} />
  </StratagemsPanel>
)

/**
 * A component of its own, so that its subscriptions and the grouping only start once the panel is
 * open and renders its children.
 */
function Groups({ sides }: Pick<StratagemReferenceProps, 'sides'>) {
  const battle = useBattleSessionFields(...STRATAGEM_ARMY_FIELDS, ...PLAYER_NAME_FIELDS, 'gameType')
  const mine = useBattleEngine(({ ownList }) => ownList)
  const groups = useMemo(() => {
    const armies = battleArmiesForStratagems(battle, mine, playerNames(battle))
    // Only a patrol game bars core Stratagems; an empty list keeps them all.
    const barredCore = isPatrolGame(battle) ? PATROL.barredCoreStratagems : []
    return stratagemGroups(armies, { readOnlyAll: true, barredCore })
  }, [battle, mine])
  return <StratagemGroups groups={groups} sides={sides} />
}
