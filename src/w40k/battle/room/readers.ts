import { exhaustiveRecord, withFields } from '@/basics/fields'
import { asRecord, asText } from '@/basics/readers'
import { phraseValueOf } from '@/i18n/phrase'
import { readSharedArmy } from '@/w40k/sharing/sharedArmy'
import { asLayoutLetter, asRoomTeam, readLiveSetup } from '../link/readers'
import { asGameType } from '../rules/formats/gameTypes'
import { statedSide } from '../rules/sides'
import type { GamingTableChoices } from '../setup/setup'
import type { GameSize } from './gameSizes'
import type { IncomingProposal, RoomSeat, SummaryRow } from './messages'

// Validates the messages from other phones in a room. Readers return a record that can be trusted, or undefined.

const DONE_AT_MOST = 300
const ID_LENGTH_AT_MOST = 300
const ROWS_AT_MOST = 40

export interface WithSender<T> {
  from: string
  value: T
}

const announced = <T>(from: unknown, value: T | undefined): WithSender<T> | undefined => {
  const sender = asText(from)
  return sender && value !== undefined ? { from: sender, value } : undefined
}

export function readSizePayload(payload: unknown): WithSender<GameSize> | undefined {
  const { from, size, gameType } = asRecord(payload) ?? {}
  if (!Number.isFinite(size)) return undefined
  return announced(from, exhaustiveRecord<GameSize>({ size: size as number, gameType: asGameType(gameType) }))
}

export function readTableChoicesPayload(payload: unknown): WithSender<GamingTableChoices> | undefined {
  const { from, terrainLayout, twist, defender } = asRecord(payload) ?? {}
  const value = exhaustiveRecord<GamingTableChoices>({
    terrainLayout: asLayoutLetter(terrainLayout),
    twist: asText(twist),
    defender: statedSide(defender),
  })
  return announced(from, value)
}

interface Prepared {
  /** Ids of the pre-battle moves that are ticked on the sender's phone. */
  done: string[]
  /** Id of the phone whose proposal is on the sender's screen. */
  seen?: string
}

export function readPrepPayload(payload: unknown): WithSender<Prepared> | undefined {
  const { from, done, seen } = asRecord(payload) ?? {}
  if (!Array.isArray(done)) return undefined
  const ids = done.filter((id) => typeof id === 'string' && id.length <= ID_LENGTH_AT_MOST)
  return announced(from, exhaustiveRecord<Prepared>({ done: ids.slice(0, DONE_AT_MOST), seen: asText(seen) }))
}

export function readSeat(payload: unknown): Omit<RoomSeat, 'ackedMine'> | undefined {
  const { from, team, name, army, solo, partner } = asRecord(payload) ?? {}
  const [id, seat, shared] = [asText(from), asRoomTeam(team), readSharedArmy(army)]
  if (!id || !seat || !shared) return undefined
  return exhaustiveRecord<Omit<RoomSeat, 'ackedMine'>>({
    id,
    team: seat,
    name: asText(name),
    army: shared,
    solo: solo === true || undefined,
    partner: readSharedArmy(partner) ?? undefined,
  })
}

function readRow(value: unknown): SummaryRow | undefined {
  const row = asRecord(value) ?? {}
  if (typeof row.label !== 'string' || typeof row.value !== 'string') return undefined
  const said = asRecord(row.said) ?? {}
  const [label, text] = [phraseValueOf(said.label), phraseValueOf(said.value)]
  return exhaustiveRecord<SummaryRow>({
    label: row.label,
    value: row.value,
    said: label === null || text === null ? undefined : { label, value: text },
  })
}

/** Players confirm what they read, so a proposal with an unreadable row is rejected. */
export function readProposal(payload: unknown): IncomingProposal | undefined {
  const { from, summary, id, ...fields } = asRecord(payload) ?? {}
  const [sender, setup] = [asText(from), readLiveSetup(fields)]
  if (!sender || !setup || !Array.isArray(summary) || summary.length > ROWS_AT_MOST) return undefined
  const rows = summary.flatMap((row) => readRow(row) ?? [])
  return rows.length === summary.length
    ? withFields<IncomingProposal>({ ...setup, from: sender, summary: rows, id: asText(id) })
    : undefined
}
