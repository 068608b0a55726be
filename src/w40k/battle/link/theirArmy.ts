import { withFields } from '@/basics/fields'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { isLinked } from '../engine/battle'
import type { BattleSession } from '../records'
import { isSame } from '../rules/sessionPatch'
import type { BattleStore } from '../store/battleStore'
import type { LiveState } from './messages'

/**
 * The other player may have picked another list while this phone began, or before theirs heard of the battle: then this
 * phone asks for it until it is here.
 */

const ASK_AGAIN_MS = 5000

const isArmyOf = ({ units }: LiveState, { opponentArmy }: BattleSession): boolean =>
  units === undefined ||
  isSame(
    opponentArmy?.units.map(({ uid, name }) => uid ?? name),
    units,
  )

export function createTheirArmy(store: BattleStore, ask: () => void) {
  /** Names the army by its units. It may have been changed once more before it comes: it isn't asked for again. */
  let wanted = ''
  let asking: ReturnType<typeof setInterval> | undefined

  function stopAsking(): void {
    clearInterval(asking)
    asking = undefined
  }

  return {
    compare(state: LiveState): void {
      const { session } = store.data.getState()
      const named = String(state.units)
      if (!session || !isLinked(session) || isArmyOf(state, session) || named === wanted) return
      stopAsking()
      wanted = named
      asking = setInterval(ask, ASK_AGAIN_MS)
      ask()
    },
    take(army: SharedArmy): void {
      if (!asking) return
      stopAsking()
      store.updateSession(
        ({ opponentArmy }) => ({
          opponentArmy: withFields(army, { accent: opponentArmy?.accent }),
          opponentFactionId: army.faction,
        }),
        false,
      )
    },
    forget(): void {
      stopAsking()
      wanted = ''
    },
  }
}
