import { withFields } from '@/basics/fields'
import type { BattleSession, SessionPatch } from '../records'

export type SessionChange = SessionPatch | ((session: BattleSession) => SessionPatch | undefined)

/** Applies the patch to the battle. Returns the same object if nothing changes. */
export function applySessionPatch(session: BattleSession, change: SessionChange): BattleSession {
  const patch = typeof change === 'function' ? change(session) : change
  const fields = Object.entries(patch ?? {}) as [keyof BattleSession, unknown][]
  return fields.every(([name, value]) => session[name] === value)
    ? session
    : withFields(session, patch as Partial<BattleSession>)
}
