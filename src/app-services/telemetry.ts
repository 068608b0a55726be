import { backend } from '@/backend/client'
import { secretCode } from '@/basics/codes'
import {
  appVersion,
  isAutomated,
  isForeground,
  isProduction,
  locale,
  onBackground,
  onEngaged,
  platform,
  readSetting,
  runtimeLabel,
  timezone,
  writeSetting,
} from '@/platform/environment'

// Tells the service that an installation is in use, but nothing about its user.

export interface UsageCounts {
  rosters: number
  battles: number
}

const ID_KEY = 'quorvel.telemetry.installId'
const ID = /^[0-9a-f-]{36}$/i
const TICK_MS = 60_000
const TICKS_A_PING = 5
const QUEUE_LENGTH = 20

let enabled = isProduction() && !isAutomated()
let lookup: Promise<string | null> | undefined
let sessionId: string | null = null
let engaged = false
let flushed = false
let queue: [name: string, props: object][] = []
let counts = (): UsageCounts => ({ rosters: 0, battles: 0 })
let endSchedule: (() => void) | undefined

/** A random UUID. Built by hand, because browsers offer `randomUUID` only on encrypted pages. */
function newInstallId(): string {
  const digits = secretCode(31, '0123456789abcdef')
  const variant = '89ab'[Number.parseInt(digits[15]!, 16) % 4]
  return digits.replace(/^(.{8})(.{4})(.{3}).(.{3})(.{12})$/, `$1-$2-4$3-${variant}$4-$5`)
}

/** The id of this installation; null if the device can't store one, and then nothing is ever sent. */
async function findInstallId(): Promise<string | null> {
  const stored = await readSetting(ID_KEY)
  if (stored && ID.test(stored)) return stored
  const made = newInstallId()
  await writeSetting(ID_KEY, made)
  if ((await readSetting(ID_KEY)) === made) return made
  enabled = false
  queue = []
  stopTelemetry()
  return null
}

const installId = (): Promise<string | null> => {
  lookup ??= findInstallId()
  return lookup
}

async function send(name: string, props: object): Promise<void> {
  try {
    const id = await installId()
    if (!id) return
    await backend.rpc('telemetry_event', {
      p_install_id: id,
      p_name: name,
      p_platform: platform,
      p_props: props,
    })
  } catch {}
}

const whole = (count: number) => Math.max(0, Math.round(count))

async function ping(forced = false): Promise<void> {
  if (!enabled || !engaged || !(forced || isForeground())) return
  try {
    const id = await installId()
    if (!id) return
    const { rosters, battles } = counts()
    const { data, error } = await backend.rpc('telemetry_ping', {
      p_install_id: id,
      p_session_id: sessionId,
      p_platform: platform,
      p_app_version: appVersion ?? null,
      p_runtime: runtimeLabel ?? null,
      p_timezone: timezone() ?? null,
      p_locale: locale() ?? null,
      p_rosters: whole(rosters),
      p_battles: whole(battles),
    })
    if (error || typeof data !== 'string') return
    sessionId = data
    if (flushed) return
    flushed = true
    const waiting = queue
    queue = []
    for (const [name, props] of waiting) void send(name, props)
  } catch {}
}

/** Sends an event, or keeps it until the service has answered for the first time. */
export function track(name: string, props: object = {}): void {
  if (!enabled) return
  if (flushed) void send(name, props)
  else if (queue.length < QUEUE_LENGTH) queue.push([name, props])
}

function engage(): void {
  engaged = true
  void ping()
}

/**
 * Pings when the player begins to use the app, then every five minutes, and when the app leaves the foreground. Returns
 * the function that stops the pings.
 */
export function startTelemetry(count: () => UsageCounts): () => void {
  if (endSchedule || !enabled) return stopTelemetry
  counts = count
  let ticks = 0
  const timer = setInterval(() => {
    ticks += 1
    if (!engaged && isForeground()) engage()
    else if (ticks % TICKS_A_PING === 0) void ping()
  }, TICK_MS)
  const ends = [onEngaged(engage), onBackground(() => void ping(true))]
  endSchedule = () => {
    clearInterval(timer)
    for (const end of ends) end()
  }
  return stopTelemetry
}

export function stopTelemetry(): void {
  endSchedule?.()
  endSchedule = undefined
}
