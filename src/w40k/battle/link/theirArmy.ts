import { withFields } from '@/basics/fields'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { isLinked } from '../engine/battle'
import type { BattleSession, SessionPatch } from '../records'
import { isSame } from '../rules/sessionPatch'
import type { BattleStore } from '../store/battleStore'
import type { LiveState } from './messages'
import { isCorrected } from './snapshot'

/**
 * The other player may have picked another list while this phone began, or before theirs heard of the battle, and can edit
 * it while it is played: then this phone asks for it until it is here.
 */

const ASK_AGAIN_MS = 5000
const ARMIES = ['opponentArmy', 'opponentPartnerArmy', 'myPartnerArmy'] as const

/** An earlier version tells only with which units the battle has begun. */
function isArmyOf({ units, listAt }: LiveState, { opponentArmy, opponentListAt }: BattleSession): boolean {
  if (listAt) return listAt === opponentListAt
  const known = opponentArmy?.units.map(({ uid, name }) => uid ?? name)
  return units === undefined || isSame(known, units)
}

/** An army as its player has edited the list since. On what else the setup says of it, the players agree. */
export const editedArmy = (
  army: SharedArmy,
  { name, points, order, units, crusade }: SharedArmy,
): SharedArmy => withFields(army, { name, points, order, units, crusade })

/** On another list the players agree, too. */
function taken(session: BattleSession, army: SharedArmy): SessionPatch {
  const slot = ARMIES.find((place) => session[place] && session[place].listId === army.listId)
  if (slot) return { [slot]: editedArmy(session[slot]!, army) }
  if (session.doubles || isCorrected(session)) return {}
  return {
    opponentArmy: withFields(army, { accent: session.opponentArmy?.accent }),
    opponentFactionId: army.faction,
  }
}

export function createTheirArmy(store: BattleStore, ask: () => void) {
  /** Names the army that was asked for last. It isn't asked for again. */
  let wanted = ''
  let asking: ReturnType<typeof setInterval> | undefined

  function stopAsking(): void {
    clearInterval(asking)
    asking = undefined
  }

  function forget(): void {
    stopAsking()
    wanted = ''
  }

  return {
    compare(state: LiveState): void {
      const { session } = store.data.getState()
      const named = state.listAt ?? String(state.units)
      if (!session || !isLinked(session) || isArmyOf(state, session)) forget()
      else if (named !== wanted) {
        stopAsking()
        wanted = named
        asking = setInterval(ask, ASK_AGAIN_MS)
        ask()
      }
    },
    take(army: SharedArmy, listAt?: string): void {
      const { doubles, opponentArmy } = store.data.getState().session ?? {}
      if (doubles && (listAt === undefined || army.listId !== opponentArmy?.listId)) {
        // Who only watches tells of their list unasked. That of the tracker may be another one than this phone knows.
        if (listAt === wanted) stopAsking()
        store.updateSession((session) => taken(session, army), false)
        return
      }
      if (!asking) return
      // One that is late may be an older one.
      if (listAt === undefined || listAt >= wanted) stopAsking()
      store.updateSession((session) => ({ ...taken(session, army), opponentListAt: listAt }), false)
    },
    forget,
  }
}
