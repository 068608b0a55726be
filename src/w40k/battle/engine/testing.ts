import type { Roster } from '@/w40k/lists/records'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import { battle } from '../testing'
import type { Battle } from './battle'
import { OPERATIONS, VIEWS } from './features'
import { IDLE_LINK } from './link'

type Name = keyof typeof OPERATIONS
type Args<N extends Name> = (typeof OPERATIONS)[N] extends (battle: never, ...args: infer A) => unknown
  ? A
  : never

/** A battle on a single phone, on which tests can run the engine's operations. */
export function table(fields: Partial<BattleSession>, roster?: Roster) {
  let session = battle({ secondaryMode: 'tactical', ...fields })
  const now = (): Battle => ({ session, roster, link: IDLE_LINK })
  return {
    play<N extends Name>(name: N, ...args: Args<N>) {
      const operation = OPERATIONS[name] as (battle: Battle, ...args: unknown[]) => Partial<BattleSession>
      session = applySessionPatch(session, operation(now(), ...args) ?? {})
      return session
    },
    /** Runs the operation and returns whether it changed anything. */
    does<N extends Name>(name: N, ...args: Args<N>): boolean {
      return session !== this.play(name, ...args)
    },
    view<N extends keyof typeof VIEWS>(name: N) {
      return VIEWS[name](now()) as ReturnType<(typeof VIEWS)[N]>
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
