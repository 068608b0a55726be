import { createStore } from 'zustand/vanilla'
import { withTimeout } from '@/backend/session'
import { isRecent } from '@/basics/isRecent'
import { fetchGameClaims } from '@/events/service/gameStats'
import { ANON } from '@/sync/signedOut'
import type { BattleRecord } from '../records'
import type { BattleStore } from '../store/battleStore'
import { acceptClaimPatch, canBeDisputed, type GameClaim, pendingClaims } from './claims'
import { gameKeyFor } from './publicGame'

/** How long the service's latest answer counts as current if no battle changes. */
const FRESH_MS = 15_000

/** When to ask again for the other phone's result. Its player may end or correct the battle later. */
const ASK_AGAIN_MS = [5000, 30_000, 120_000]

/**
 * When the player accepts the other phone's result: how long to wait for its latest version before using the one on the
 * screen.
 */
const LATEST_MS = 5000

const DISPUTED = ['myScore', 'opponentScore', 'result', 'disputeDismissedAt', 'organizerRuled'] as const
const saysTheSame = (one: BattleRecord, other: BattleRecord): boolean =>
  DISPUTED.every((field) => one[field] === other[field])

const tallyOf = ({ myScore, opponentScore, result }: GameClaim): string =>
  `${myScore}:${opponentScore} ${result}`

/** Linked games for which the other phone has reported a different score or result. */
export function createClaimStore(battles: BattleStore) {
  const data = createStore<{ pending: readonly GameClaim[] }>(() => ({ pending: [] }))
  /** The user's id, or `ANON` without an account. Null while the account has no session. */
  let player: string | null = null
  let askedAt = 0
  /** Keys of the games in the latest request. */
  let asked: ReadonlySet<string> = new Set()
  const linkedGames = () => battles.data.getState().battles.filter((battle) => canBeDisputed(battle))

  async function refresh(force = false): Promise<void> {
    if (!player || (!force && isRecent(askedAt, FRESH_MS))) return
    askedAt = Date.now()
    const asker = player
    const keys = new Set(linkedGames().map(gameKeyFor))
    asked = keys
    const rows = await fetchGameClaims([...keys])
    if (player === asker && asked === keys) data.setState({ pending: pendingClaims(linkedGames(), rows) })
  }

  function askAgain(): void {
    for (const wait of ASK_AGAIN_MS) setTimeout(() => void refresh(true), wait)
  }

  /** Hides the disputes over games whose result has changed in the log, then asks the service again. */
  function followLog(before: readonly BattleRecord[]): void {
    const known = new Map(before.map((battle) => [battle.id, battle]))
    const changed = linkedGames().filter((battle) => !saysTheSame(battle, known.get(battle.id) ?? battle))
    if (!changed.length) return
    const isOpen = ({ battleId }: GameClaim) => !changed.some(({ id }) => id === battleId)
    data.setState(({ pending }) => ({ pending: pending.filter(isOpen) }))
    askAgain()
  }

  // Follow the log: games from the player's other devices, and disputes settled there, arrive later than this device's
  // own.
  battles.data.subscribe((state, before) => {
    if (!state.loaded) return
    if (state.battles !== before.battles) followLog(before.battles)
    const isNew = () => linkedGames().some((battle) => !asked.has(gameKeyFor(battle)))
    if (!before.loaded || (state.battles !== before.battles && isNew())) void refresh(true)
  })
  battles.onLogged(({ roomCode }) => {
    if (roomCode) askAgain()
  })

  return {
    data,
    follow(identity: string | null, userId: string | null): void {
      player = identity === ANON ? ANON : userId
      data.setState({ pending: [] })
      void refresh(true)
    },
    refresh,
    /**
     * Accepts the other player's result. Returns true, without a change, if they have already accepted this player's.
     */
    async accept(battleId: string): Promise<boolean> {
      const shown = data.getState().pending.find((one) => one.battleId === battleId)
      const battle = battles.getBattle(battleId)
      if (!shown || !battle) return false
      const rows = await withTimeout(fetchGameClaims([gameKeyFor(battle)]), LATEST_MS, [])
      const now = battles.getBattle(battleId)
      // Leave the record alone if it has changed in the meantime: only the service's next answer tells whether the
      // phones still disagree.
      if (!now || !saysTheSame(now, battle)) return false
      const claim = rows.length ? pendingClaims([now], rows)[0] : shown
      if (claim && tallyOf(claim) === tallyOf(shown))
        battles.updateBattle(battleId, acceptClaimPatch(claim, now.conceded))
      else await refresh(true)
      return !claim
    },
    /** Keeps the player's own result although the other phone's differs, and doesn't ask the player about it again. */
    dismiss(battleId: string): void {
      battles.updateBattle(battleId, { disputeDismissedAt: new Date().toISOString() })
    },
  }
}
