import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { asRecord, finiteNumber } from '@/basics/readers'
import { onAppActivity } from '@/platform/appState'
import { storage } from '@/platform/storage'
import { createTextQueue } from '@/platform/textQueue'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import {
  atPhase,
  type BattleClock,
  clockFor,
  handedTo,
  paused,
  settleClock,
  startedOn,
  withLimit,
  withStoredClock,
} from './clock'
import type { Side } from './sides'
import { isSide } from './sides'

// The app has a single clock, which belongs to the battle in which a clock was last used.

const KEY = 'quorvel.battleClock.v1'
const MINUTE = 60_000

const store = createStore<{ clock: BattleClock | null }>(() => ({ clock: null }))
const queue = createTextQueue(storage)
let reading: Promise<void> | undefined
let isRead = false

export const currentClock = (): BattleClock | null => store.getState().clock

function readClock(text: string | null): BattleClock | null {
  const stored = asRecord(JSON.parse(text ?? 'null'))
  const used = asRecord(stored?.used)
  if (typeof stored?.battle !== 'string' || !used) return null
  const { running, since } = stored
  const runs = isSide(running) && Number.isFinite(since)
  return {
    ...(stored as unknown as BattleClock),
    used: { me: finiteNumber(used.me), opponent: finiteNumber(used.opponent) },
    running: runs ? running : undefined,
    since: runs ? (since as number) : undefined,
  }
}

/**
 * Reads the stored clock once, or again after a failure. If a clock has been started in the meantime, it keeps running.
 */
export function hydrateClock(): Promise<void> {
  reading ??= queue
    .read([KEY])
    .then(([text = null]) => {
      // Ignore the stored clock if another window has sent a newer one in the meantime.
      if (isRead) return
      isRead = true
      const stored = readClock(text)
      const started = currentClock()
      store.setState({ clock: started ? withStoredClock(started, stored) : stored })
      if (started) save()
    })
    .catch((error) => {
      console.warn('The battle clock could not be read', error)
      if (!isRead) reading = undefined
    })
  return reading
}

/** Stores the clock. Doesn't overwrite a stored clock that hasn't been read yet. */
function save(): void {
  if (!isRead) return void hydrateClock()
  const clock = currentClock()
  queue.put(KEY, JSON.stringify(clock))
  tellOtherWindows({ store: KEY, clock })
}

function change(battle: string, next: (clock: BattleClock) => BattleClock): void {
  const before = clockFor(currentClock(), battle)
  const clock = next(before)
  if (clock === before) return
  store.setState({ clock })
  save()
}

// Take over changes made in other windows. Each window stores the whole clock, and would otherwise overwrite the time
// that another has counted.
onOtherWindow((message) => {
  const told = message as { store: string; clock: BattleClock }
  if (told.store !== KEY) return
  isRead = true
  store.setState({ clock: told.clock })
})

export const startClock = (battle: string, side: Side): void =>
  change(battle, (clock) => startedOn(clock, side, Date.now()))

export const pauseClock = (battle: string): void => change(battle, (clock) => paused(clock, Date.now()))

/**
 * Adds the time that has passed. Called every second, so that little is lost if the phone's own clock is changed.
 * Stores nothing: another window may have gone on with the clock while this one was frozen.
 */
export function tickClock(): void {
  const clock = currentClock()
  if (clock?.running) store.setState({ clock: settleClock(clock, Date.now()) })
}

// Store the time when the app is left: if it is closed and opened on another day, the time up to now would be lost.
onAppActivity((activity) => {
  if (activity === 'active' || !currentClock()?.running) return
  tickClock()
  save()
})

export const setClockLimit = (battle: string, minutes: number | undefined): void =>
  change(battle, (clock) => withLimit(settleClock(clock, Date.now()), minutes && minutes * MINUTE))

export const showClock = (battle: string): void =>
  change(battle, (clock) => (clock.shown ? clock : { ...clock, shown: true }))

export const passClock = (battle: string, side: Side): void =>
  change(battle, (clock) => handedTo(clock, side, Date.now()))

/** Moves the clock to a new position in the battle, if the clock is in use there. */
export function followPhase(battle: string, position: string, side: Side): void {
  if (currentClock()?.battle === battle) change(battle, (clock) => atPhase(clock, position, side, Date.now()))
}

/**
 * Returns the battle's clock. If `position` is given (the current round, turn and phase), a running clock switches to
 * the side `activeTurn` whenever the position changes.
 */
export function useBattleClock(battle: string, activeTurn: Side, position?: string): BattleClock {
  const clock = useStore(store, (state) => state.clock)
  const ours = clock?.battle === battle
  useEffect(() => void hydrateClock(), [])
  // Switch the clock to the side whose turn it is: when the battle moves on, and once the stored clock has loaded.
  useEffect(() => {
    if (ours && position !== undefined) followPhase(battle, position, activeTurn)
  }, [ours, battle, position, activeTurn])
  return clockFor(clock, battle)
}
