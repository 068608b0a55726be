/*
 * Decides when a player may be reminded about tips, from minutes of use and the times of earlier
 * reminders. Pure functions read, advance and judge the state; below them, a module-wide store
 * holds it, saves each change and informs the components that use useSupportReminder.
 * startSupportReminder has to run first: until the stored state has loaded, hydrated stays false,
 * and no minute is counted or saved.
 */
import { useSyncExternalStore } from 'react'
import { asRecord, finiteNumber, isTexts } from '@/basics/readers'
import { appActivity, onAppActivity } from '@/platform/appState'
import { kvSet } from '@/platform/kv'
import { createSignal } from '@/platform/signal'
import { storage } from '@/platform/storage'
import { isWebApp } from '@/platform/webApp'

/** How long the app was used, and when the player was reminded that they can give a tip. */
export interface SupportReminderState {
  minutes: number
  /** Oldest first. */
  shownAt: readonly string[]
}

export const SUPPORT_REMINDER_KEY = 'quorvel.support.v1'
export const EMPTY_REMINDER: SupportReminderState = { minutes: 0, shownAt: [] }
export const FIRST_AFTER_MINUTES = 60
export const REPEAT_AFTER_DAYS = 30
const DAY_MS = 86_400_000
const TICK_MS = 60_000
const MOST_TIMES = 12

/**
 * Repairs what was stored instead of rejecting it: minutes of 61.7 become 61 and -3 becomes 0.
 * Times that can't be parsed are dropped, since as the last entry one would make reminderDue
 * believe that no reminder was ever shown.
 */
export function readReminderState(value: unknown): SupportReminderState {
  const fields = asRecord(value)
  if (!fields) return EMPTY_REMINDER
  const times = Array.isArray(fields.shownAt) ? fields.shownAt.filter((time) => isTexts([time])) : []
  return {
    minutes: Math.max(0, Math.floor(finiteNumber(fields.minutes))),
    shownAt: times.filter((time: string) => !Number.isNaN(Date.parse(time))).slice(-MOST_TIMES),
  }
}

export const tickMinute = (state: SupportReminderState): SupportReminderState => ({
  ...state,
  minutes: state.minutes + 1,
})

export const markShown = (state: SupportReminderState, time: number): SupportReminderState => ({
  ...state,
  shownAt: [...state.shownAt, new Date(time).toISOString()].slice(-MOST_TIMES),
})

interface ReminderConditions {
  now: number
  enabled: boolean
  supporter: boolean
  inBattle: boolean
  /** Whether an update or news is waiting to be shown: the reminder comes after it. */
  busy: boolean
}

export function reminderDue(state: SupportReminderState, moment: ReminderConditions): boolean {
  const { now, enabled, supporter, inBattle, busy } = moment
  if (!enabled || supporter || inBattle || busy || state.minutes < FIRST_AFTER_MINUTES) return false
  const last = Date.parse(state.shownAt.at(-1) ?? '')
  // NaN means that there was no earlier reminder, so 60 minutes of use suffice. Otherwise 30 days,
  // or 2,592,000,000 ms, must have passed: after 29 days the answer is still no.
  return Number.isNaN(last) || now - last >= REPEAT_AFTER_DAYS * DAY_MS
}

interface Held {
  state: SupportReminderState
  hydrated: boolean
}

/**
 * Replaced and never altered in place, because useSyncExternalStore recognises a change by a new
 * object.
 */
let held: Held = { state: EMPTY_REMINDER, hydrated: false }
const changed = createSignal()

function change(state: SupportReminderState): void {
  held = { ...held, state }
  changed.emit()
  // Saving before the stored state has loaded would overwrite it with a count that began at zero.
  if (held.hydrated) void kvSet(SUPPORT_REMINDER_KEY, JSON.stringify(state))
}

async function hydrate(): Promise<void> {
  let stored: unknown
  try {
    stored = JSON.parse((await storage.get(SUPPORT_REMINDER_KEY)) ?? 'null')
  } catch {}
  // Also reached if reading or parsing fails; the count then starts from the empty state.
  held = { state: readReminderState(stored), hydrated: true }
  changed.emit()
}

let timer: ReturnType<typeof setInterval> | undefined

/** Counts the minutes in which the app is in front. */
function count(isInFront: boolean): void {
  // Stops the old timer first, so repeated reports of activity don't count double. A minute that
  // is cut short by leaving the app is lost.
  clearInterval(timer)
  timer = isInFront ? setInterval(() => held.hydrated && change(tickMinute(held.state)), TICK_MS) : undefined
}

let isStarted = false

/** Loads the stored state and starts counting minutes of use. Does nothing in a browser, where tips can't be given. */
export function startSupportReminder(): void {
  if (isStarted || isWebApp) return
  isStarted = true
  void hydrate()
  // An activity that isn't known yet counts as being in front, until the first change corrects it.
  count(appActivity() === 'active' || !appActivity())
  onAppActivity((activity) => count(activity === 'active'))
}

const current = () => held
const shown = () => change(markShown(held.state, Date.now()))

export function useSupportReminder() {
  const { state, hydrated } = useSyncExternalStore(changed.on, current, current)
  return { state, hydrated, shown }
}
