/*
 * Keeps one battle session in a closure and lets tests run engine operations and queries on it by
 * name. Each `play` turns the operation's patch into the next session, so calls build on one
 * another, and the queries and getters read the latest one. The link is idle.
 */
import type { Roster } from '@/w40k/lists/records'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import { battle } from '../testing'
import type { Battle } from './battle'
import { BATTLE_OPERATIONS, BATTLE_QUERIES } from './features'
import { IDLE_LINK } from './link'

type Name = keyof typeof BATTLE_OPERATIONS
type Args<N extends Name> = (typeof BATTLE_OPERATIONS)[N] extends (battle: never, ...args: infer A) => unknown
  ? A
  : never

/** A battle on a single phone, on which tests can run the engine's operations. */
export function table(fields: Partial<BattleSession>, roster?: Roster) {
  let session = battle({ secondaryMode: 'tactical', ...fields })
  const now = (): Battle => ({ session, roster, link: IDLE_LINK })
  return {
    play<N extends Name>(name: N, ...args: Args<N>) {
      const operation = BATTLE_OPERATIONS[name] as (
        battle: Battle,
        ...args: unknown[]
      ) => Partial<BattleSession>
      session = applySessionPatch(session, operation(now(), ...args) ?? {})
      return session
    },
    /** Runs the operation and returns whether it changed anything. */
    does<N extends Name>(name: N, ...args: Args<N>): boolean {
      // The left side is read before `play` replaces the session, so the old object is compared
      // with the new one. This needs `applySessionPatch` to return the same object for an empty
      // patch.
      return session !== this.play(name, ...args)
    },
    query<N extends keyof typeof BATTLE_QUERIES>(name: N) {
      return BATTLE_QUERIES[name](now()) as ReturnType<(typeof BATTLE_QUERIES)[N]>
    },
    get session() {
      return session
    },
    get hand() {
      return session.secondaries
    },
    get vp() {
      return session.me.secondary
    },
  }
}
