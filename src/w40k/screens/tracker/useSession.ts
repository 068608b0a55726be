import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { NO_SESSION } from '@/w40k/battle/engine/battle'
import type { BattleSession } from '@/w40k/battle/records'

/** Reads the running battle. If it has just ended, the page reads an empty one until it closes. */
export const useBattleSession = <T>(select: (session: BattleSession) => T): T =>
  useBattleEngine(({ session }) => select(session ?? NO_SESSION))

/** Selects some fields of the running battle. Returns the same object as long as they don't change. */
export const useBattleSessionFields = <Name extends keyof BattleSession>(...names: Name[]) =>
  useBattleSession(
    (session) =>
      Object.fromEntries(names.map((name) => [name, session[name]])) as unknown as Pick<BattleSession, Name>,
  )
