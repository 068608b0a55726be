import { randomText } from '@/basics/ids'
import { memoize } from '@/basics/memoize'
import type { BySide, Side } from '@/battle/sides'
import type { CpLogEntry } from '../records'

/**
 * The command-point ledger. A side's command points are always the sum of its entries. Undone entries stay in the
 * ledger, but aren't added up.
 */
export type Ledger = readonly CpLogEntry[]

export type NewLedgerEntry = Omit<CpLogEntry, 'id' | 'at' | 'undone'>

let made = 0
const newId = () => `cp-${Date.now().toString(36)}-${(made++).toString(36)}-${randomText(4)}`

export const pushCp = (ledger: Ledger, entry: NewLedgerEntry): CpLogEntry[] => [
  ...ledger,
  { ...entry, id: newId(), at: new Date().toISOString(), undone: false },
]

// ---- Sums ----

/** A side's entries of one round, without the undone ones, and their sum. */
interface CountedRound {
  entries: CpLogEntry[]
  sum: number
}

/** Cached, since battle screens need many sums of the same ledger, which grows long. */
const countedRounds = memoize((ledger: Ledger) => {
  const rounds: BySide<Map<number, CountedRound>> = { me: new Map(), opponent: new Map() }
  for (const entry of ledger) {
    // Entries of kind "undo" only show the change. What counts is the `undone` flag of the entry that they refer to.
    if (entry.undone || entry.kind === 'undo') continue
    const ofSide = rounds[entry.side]
    const round = ofSide.get(entry.round)
    if (round) {
      round.entries.push(entry)
      round.sum += entry.delta
    } else ofSide.set(entry.round, { entries: [entry], sum: entry.delta })
  }
  return rounds
})

const countedIn = (ledger: Ledger, side: Side, round: number): Ledger =>
  countedRounds(ledger)[side].get(round)?.entries ?? []

export function cpAfterRound(ledger: Ledger, side: Side, round: number): number {
  let total = 0
  for (const [at, { sum }] of countedRounds(ledger)[side]) if (at <= round) total += sum
  return Math.max(0, total)
}

export const cpTotal = (ledger: Ledger, side: Side): number => cpAfterRound(ledger, side, Infinity)

export function cpInRound(ledger: Ledger, side: Side, round: number) {
  const sums = { command: 0, gained: 0, spent: 0 }
  for (const { kind, delta } of countedIn(ledger, side, round)) {
    if (delta < 0) sums.spent -= delta
    else if (kind === 'turn') sums.command += delta
    else sums.gained += delta
  }
  return sums
}

const isBonus = ({ kind, delta }: CpLogEntry) => (kind === 'ability' || kind === 'discard') && delta > 0

/**
 * Whether the side has already gained a bonus command point in the battle round. It gets only one, whatever the source.
 */
export const bonusUsed = (ledger: Ledger, side: Side, round: number): boolean =>
  countedIn(ledger, side, round).some(isBonus)

// ---- Undo ----

const flagged = (ledger: Ledger, id: string, undone: boolean) =>
  ledger.map((entry) => (entry.id === id ? { ...entry, undone } : entry))

/** Undoes an entry. Undoing an undo restores the original entry. Undefined if the entry can't be undone. */
export function undoEntry(ledger: Ledger, id: string, round: number): CpLogEntry[] | undefined {
  const entry = ledger.find((other) => other.id === id)
  if (!entry || entry.undone || entry.kind === 'turn') return undefined
  if (entry.kind !== 'undo') {
    return pushCp(flagged(ledger, id, true), {
      side: entry.side,
      // Avoids -0, which would be 0 once it is stored or sent.
      delta: 0 - entry.delta,
      reason: `Undo: ${entry.reason}`,
      kind: 'undo',
      round,
      refId: id,
    })
  }
  const again = ledger.find((other) => other.id === entry.refId)
  if (!again?.undone || (isBonus(again) && bonusUsed(ledger, again.side, again.round))) return undefined
  return pushCp(flagged(flagged(ledger, again.id, false), id, true), {
    side: again.side,
    delta: again.delta,
    reason: `Redo: ${again.reason}`,
    kind: 'undo',
    round,
    refId: again.id,
  })
}

const NEW_ORDERS = 'New Orders: '
const NEVER_TAKEN_BACK = ['undo', 'turn', 'discard', 'change']

/**
 * Id of the entry to undo when a round's counter of gained (1) or spent (-1) points is lowered. Manual adjustments go
 * first.
 */
export function cpTakeBack(ledger: Ledger, side: Side, round: number, sign: 1 | -1): string | undefined {
  const fitting = countedIn(ledger, side, round).filter(
    (entry) =>
      Math.sign(entry.delta) === sign &&
      !NEVER_TAKEN_BACK.includes(entry.kind) &&
      !(entry.kind === 'stratagem' && entry.reason.startsWith(NEW_ORDERS)),
  )
  return (fitting.findLast(({ kind }) => kind === 'manual') ?? fitting.at(-1))?.id
}

// ---- Other entries ----

/** Writes the points of a round's primary mission; a round has one such entry. */
export function pushPrimary(ledger: CpLogEntry[], entry: NewLedgerEntry): CpLogEntry[] {
  const known = ledger.findLast(
    ({ kind, side, round, undone }) =>
      kind === 'primary' && side === entry.side && round === entry.round && !undone,
  )
  if (!known) return pushCp(ledger, entry)
  if (known.vp === entry.vp && known.reason === entry.reason) return ledger
  const at = new Date().toISOString()
  return ledger.map((other) => (other === known ? { ...known, ...entry, at } : other))
}

/** Records a card's points. Changing them several times in a row makes only one entry. */
export function pushSecondary(ledger: Ledger, entry: NewLedgerEntry): CpLogEntry[] {
  const last = ledger.at(-1)
  const isCounting =
    last?.kind === 'secondary' &&
    !last.undone &&
    (['side', 'round', 'reason'] as const).every((field) => last[field] === entry[field])
  return isCounting
    ? [...ledger.slice(0, -1), { ...last, ...entry, at: new Date().toISOString() }]
    : pushCp(ledger, entry)
}

export const STRATAGEM_PREFIX = 'Stratagem: '

export const stratagemNameOf = ({ reason }: CpLogEntry): string => reason.slice(STRATAGEM_PREFIX.length)
