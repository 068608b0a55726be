import { createStore } from 'zustand/vanilla'
import { type ClaimsRow, fetchGameClaims } from '@/events/service/gameStats'
import type { BattleStore } from '../store/battleStore'
import { acceptClaimPatch, type GameClaim, isAskedAbout, pendingClaims } from './claims'
import { gameKeyFor } from './publicGame'

/** An answer is good for this long, unless something has happened. */
const FRESH_MS = 15_000

/** The other phone may take its time to end the battle. */
const ASK_AGAIN_MS = [30_000, 120_000]

/** Linked games on whose result the other phone disagrees. Signed out, nobody hears of them. */
export function createClaimStore(battles: BattleStore) {
  const data = createStore<{ pending: readonly GameClaim[] }>(() => ({ pending: [] }))
  let userId: string | null = null
  let askedAt = 0
  /** The games of the latest request, and what it told of them. */
  let asked: ReadonlySet<string> = new Set()
  let told: readonly ClaimsRow[] = []
  const linkedGames = () => battles.data.getState().battles.filter((battle) => isAskedAbout(battle))

  async function refresh(force = false): Promise<void> {
    if (!userId || (!force && Date.now() - askedAt < FRESH_MS)) return
    askedAt = Date.now()
    const asker = userId
    const keys = new Set(linkedGames().map(gameKeyFor))
    asked = keys
    const rows = await fetchGameClaims([...keys])
    if (userId !== asker || asked !== keys) return
    told = rows
    compare()
  }

  function compare(): void {
    const pending = pendingClaims(linkedGames(), told)
    if (pending.length || data.getState().pending.length) data.setState({ pending })
  }

  // Games of other devices come later than those of this one, and so does what was settled there.
  battles.data.subscribe((state, before) => {
    if (!state.loaded) return
    if (state.battles !== before.battles) compare()
    const isNew = () => linkedGames().some((battle) => !asked.has(gameKeyFor(battle)))
    if (!before.loaded || (state.battles !== before.battles && isNew())) void refresh(true)
  })
  battles.onLogged(({ roomCode }) => {
    if (roomCode) for (const wait of ASK_AGAIN_MS) setTimeout(() => void refresh(true), wait)
  })

  return {
    data,
    follow(_: string | null, id: string | null): void {
      userId = id
      told = []
      data.setState({ pending: [] })
      void refresh(true)
    },
    refresh,
    /** The record takes the other phone's tally, and the service hears that both agree. */
    accept(battleId: string): void {
      const claim = data.getState().pending.find((one) => one.battleId === battleId)
      const battle = battles.getBattle(battleId)
      if (!claim || !battle) return
      battles.updateBattle(battleId, acceptClaimPatch(claim, battle.conceded))
    },
    /** The player keeps their own result, and isn't asked again. */
    dismiss(battleId: string): void {
      battles.updateBattle(battleId, { disputeDismissedAt: new Date().toISOString() })
    },
  }
}
