import type { BattleStoreConfig } from '@/battle/runningBattle'
import { loadUndo, sessionHead } from '@/battle/undoHistory'
import { readHH3Session } from './readSession'
import type { HH3BattleSession, HH3PastBattleState } from './records'

// The running battle as the device keeps it.

export const BATTLE_KEY = 'quorvel.hh3battle.v1'

function readPast(value: object): HH3PastBattleState | undefined {
  const session = readHH3Session(value, true)
  return session && 'heard' in value ? { ...session, heard: true } : session
}

const fromDevice = new WeakSet<HH3BattleSession>()

/** Whether this state of the battle was read from the device, for example after another window has changed it. */
export const isFromStorage = (session: HH3BattleSession): boolean => fromDevice.has(session)

function readBattle(text: string, undoText: string | null) {
  try {
    const stored: unknown = JSON.parse(text)
    const session = readHH3Session(stored, true)
    if (!session) return
    fromDevice.add(session)
    const steps = loadUndo(undoText, stored as object, sessionHead(text))
    return { session, steps: steps.flatMap((step) => readPast(step) ?? []) }
  } catch {
    return
  }
}

/** Cache for `serializeBattle`, which is called several times for each change. */
const texts: { session: HH3BattleSession; text: string }[] = []

/** Passes the battle through `readHH3Session` first, so that equal battles become equal texts. */
export function serializeBattle(session: HH3BattleSession): string {
  const made = texts.find((entry) => entry.session === session)
  if (made) return made.text
  const text = JSON.stringify(readHH3Session(session, true))
  texts.unshift({ session, text })
  texts.length = Math.min(texts.length, 2)
  return text
}

/** A battle belongs to the device, whoever is signed in. */
export const HH3_BATTLE_STORE_CONFIG: BattleStoreConfig<HH3BattleSession> = {
  name: 'quorvel.hh3battle',
  keyOf: () => BATTLE_KEY,
  undoKeyOf: (key) => (key === BATTLE_KEY ? 'quorvel.hh3battleUndo.v1' : `${key}.undo`),
  read: readBattle,
  write: serializeBattle,
  startedAt: ({ id }) => id,
  keepsStep: () => true,
}
