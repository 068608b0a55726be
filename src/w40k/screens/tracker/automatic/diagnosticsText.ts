import type { BattleSession } from '@/w40k/battle/records'

interface Diagnostics {
  at: string
  /** Id of the update that is running; null in a build that runs the code it shipped with. */
  update: string | null
  crashes: string
  sync: readonly string[]
  session: BattleSession | null
}

/** Hidden in the shared text, since anybody who knows a room's code can join the battle and change it. */
const ROOM_FIELDS = ['roomCode', 'linkRoomCode'] as const

export function diagnosticsText({ at, update, crashes, sync, session }: Diagnostics): string {
  const codes = ROOM_FIELDS.flatMap((field) => session?.[field] ?? [])
  const text = [
    `Quorvel battle diagnostics · ${at} · ${update ? `update ${update}` : 'dev / embedded build'}`,
    `--- CRASH LOG ---\n${crashes}`,
    `--- SYNC LOG ---\n${sync.join('\n') || '(empty)'}`,
    `--- SESSION ---\n${JSON.stringify(session)}`,
  ].join('\n\n')
  return codes.reduce((shown, code) => (code ? shown.replaceAll(code, '(hidden)') : shown), text)
}
