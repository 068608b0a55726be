import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { storage } from '@/platform/storage'
import { createTextQueue } from '@/platform/textQueue'
import { asRecord } from '@/w40k/lists/readers'
import type { Side } from '../records'
import {
  atPhase,
  type BattleClock,
  clockFor,
  handedTo,
  paused,
  settleClock,
  startedOn,
  withLimit,
} from './clock'
import { finite, isSide } from './readers'

/** The app has one clock: that of the battle in which one was last used. */

const KEY = 'quorvel.battleClock.v1'
const MINUTE = 60_000

const store = createStore<{ clock: BattleClock | null }>(() => ({ clock: null }))
const queue = createTextQueue(storage)
let reading: Promise<void> | undefined

export const currentClock = (): BattleClock | null => store.getState().clock

function readClock(text: string | null): BattleClock | null {
  const stored = asRecord(JSON.parse(text ?? 'null'))
  const used = asRecord(stored?.used)
  if (typeof stored?.battle !== 'string' || !used) return null
  const { running, since } = stored
  const runs = isSide(running) && Number.isFinite(since)
  return {
    ...(stored as unknown as BattleClock),
    used: { me: finite(used.me), opponent: finite(used.opponent) },
    running: runs ? running : undefined,
    since: runs ? (since as number) : undefined,
  }
}

/** Reads the stored clock, once. One that was started meanwhile counts instead. */
export function hydrateClock(): Promise<void> {
  reading ??= queue
    .read([KEY])
    .then(([text = null]) => {
      const clock = readClock(text)
      if (!currentClock()) store.setState({ clock })
    })
    .catch((error) => console.warn('The battle clock could not be read', error))
  return reading
}

function change(battle: string, next: (clock: BattleClock) => BattleClock): void {
  const before = clockFor(currentClock(), battle)
  const clock = next(before)
  if (clock === before) return
  store.setState({ clock })
  queue.put(KEY, JSON.stringify(clock))
}

export const startClock = (battle: string, side: Side, now = Date.now()): void =>
  change(battle, (clock) => startedOn(clock, side, now))

export const pauseClock = (battle: string, now = Date.now()): void =>
  change(battle, (clock) => paused(clock, now))

export const setClockLimit = (battle: string, minutes: number | undefined, now = Date.now()): void =>
  change(battle, (clock) => withLimit(settleClock(clock, now), minutes && minutes * MINUTE))

export const showClock = (battle: string): void =>
  change(battle, (clock) => (clock.shown ? clock : { ...clock, shown: true }))

export const passClock = (battle: string, side: Side, now = Date.now()): void =>
  change(battle, (clock) => handedTo(clock, side, now))

/** Only a clock that is in use follows its battle. */
export function followPhase(battle: string, position: string, side: Side, now = Date.now()): void {
  if (currentClock()?.battle === battle) change(battle, (clock) => atPhase(clock, position, side, now))
}

/** The clock of a battle. Where a position is given, it follows the battle to each new one. */
export function useBattleClock(battle: string, activeTurn: Side, position?: string): BattleClock {
  const clock = useStore(store, (state) => state.clock)
  const ours = clock?.battle === battle
  useEffect(() => void hydrateClock(), [])
  // A clock that has just been read has to catch up too.
  useEffect(() => {
    if (ours && position !== undefined) followPhase(battle, position, activeTurn)
  }, [ours, battle, position, activeTurn])
  return clockFor(clock, battle)
}
