import { useSyncExternalStore } from 'react'
import { trk } from '@/i18n/tr'
import { kvGet, kvSet } from '@/platform/kv'
import { createSignal } from '@/platform/signal'
import { EDITION_IDS, EDITION_NAMES, type EditionId, PRESENT_EDITION } from './editions'

export type GameSystemId = `w40k-${EditionId}` | 'hh3' | 'necromunda' | 'killteam'

export interface GameSystem {
  id: GameSystemId
  title: string
  sub: string
  short: string
  /** The edition that is selected when the player opens the system. */
  edition?: EditionId
  appPath: string
  accent?: string
  accentBright?: string
  unreleased?: boolean
}

export const GAME_SYSTEM_KEY = 'quorvel.gameSystem.v1'
export const KILLTEAM_THEME = { accent: '#E2643A', accentBright: '#FF8A5E' }
export const NECROMUNDA_THEME = { accent: '#C47A35', accentBright: '#E8994F' }

const systemFor = (edition: EditionId): GameSystem => ({
  id: `w40k-${edition}`,
  title: EDITION_NAMES[edition],
  sub: trk('The 41st Millennium'),
  short: EDITION_NAMES[edition],
  edition,
  appPath: '/(tabs)',
})

export const GAME_SYSTEMS: readonly GameSystem[] = [
  ...EDITION_IDS.map(systemFor),
  {
    id: 'hh3',
    title: trk('The Horus Heresy'),
    sub: trk('The Age of Darkness · 3rd Edition'),
    short: trk('Horus Heresy'),
    appPath: '/hh3',
    accent: '#37C6E8',
    accentBright: '#63E2FF',
  },
  {
    id: 'necromunda',
    title: trk('Necromunda'),
    sub: trk('The Underhive'),
    short: trk('Necromunda'),
    appPath: '/necromunda',
    ...NECROMUNDA_THEME,
    unreleased: false,
  },
  {
    id: 'killteam',
    title: trk('Kill Team'),
    sub: trk('Skirmish Combat'),
    short: trk('Kill Team'),
    appPath: '/killteam',
    ...KILLTEAM_THEME,
    unreleased: false,
  },
]

const HH3_PREVIEW_RELEASED = true

export const hh3Visible = (): boolean => HH3_PREVIEW_RELEASED

export const DEFAULT_GAME_SYSTEM = GAME_SYSTEMS.find(
  ({ edition }) => edition === PRESENT_EDITION,
) as GameSystem

export const gameSystem = (id: unknown): GameSystem =>
  GAME_SYSTEMS.find((row) => row.id === id) ?? DEFAULT_GAME_SYSTEM

export const systemOfEdition = (edition: EditionId): GameSystem =>
  GAME_SYSTEMS.find((row) => row.edition === edition) ?? DEFAULT_GAME_SYSTEM

export const systemOffered = (row: GameSystem, includeUnreleased = false): boolean =>
  includeUnreleased || !row.unreleased

export const asGameSystemId = (value: unknown): GameSystemId | null =>
  GAME_SYSTEMS.find((row) => row.id === value)?.id ?? null

export function offeredSystem(id: GameSystemId | null | undefined): GameSystemId | null {
  if (!id || (id === 'hh3' && !hh3Visible())) return null
  const system = gameSystem(id)
  return systemOffered(system) ? id : null
}

export function homeOf(id: GameSystemId | null | undefined): string {
  const offered = offeredSystem(id)
  return offered ? gameSystem(offered).appPath : DEFAULT_GAME_SYSTEM.appPath
}

// ---- The last chosen system ----

/** Undefined until the stored choice was read or a new one made. */
let last: GameSystemId | null | undefined

export async function primeLastSystem(): Promise<GameSystemId | null> {
  if (last === undefined) {
    const stored = asGameSystemId(await kvGet(GAME_SYSTEM_KEY))
    // Keep a choice that was made while the stored one was being read.
    last ??= stored
  }
  return last
}

export const lastSystem = (): GameSystemId | null => last ?? null

export function rememberSystem(id: GameSystemId): void {
  last = id
  void kvSet(GAME_SYSTEM_KEY, id)
}

// ---- Opening a game's home page at launch ----

let launchHome: string | null = null
let launchDecided = false
const decided = createSignal()

export function markLaunchDecided(home: string | null): void {
  launchHome = home
  launchDecided = true
  decided.emit()
}

/** Makes the app go through its launch again, when the player retries after a crash. */
export function resetLaunchDecision(): void {
  launchDecided = false
}

export const useLaunchDecided = (): boolean =>
  useSyncExternalStore(
    decided.on,
    () => launchDecided,
    () => launchDecided,
  )

export function arrivedAtLaunchHome(path: string | null | undefined): boolean {
  if (!launchHome) return true
  const here = path ?? ''
  return here === launchHome || here.startsWith(`${launchHome}/`)
}

// ---- First start: choosing a game system ----

/** Whether the player has yet to choose a system. A stored text that isn't the id of a system doesn't count. */
export async function systemQuestionOpen(): Promise<boolean> {
  return hh3Visible() && asGameSystemId(await kvGet(GAME_SYSTEM_KEY)) === null
}

export const { on: onSystemChosen, emit: markSystemChosen } = createSignal()
