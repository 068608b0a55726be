import { pref } from '@/prefs/pref'
import { oneOf, onOrOff, validatedBy } from '@/prefs/readers'
import {
  isLook,
  isModePref,
  isTextScale,
  type Look,
  lookFromLegacyMode,
  type ModePref,
  settleLook,
} from './appearance'
import { Factions } from './factionThemes'

/** The prefix of a colour that the player has mixed for their theme. */
export const CUSTOM_THEME_PREFIX = 'custom:'

export function isValidThemePref(value: unknown): value is string {
  if (typeof value !== 'string') return false
  if (value.startsWith(CUSTOM_THEME_PREFIX))
    return /^#[0-9a-f]{6}$/i.test(value.slice(CUSTOM_THEME_PREFIX.length))
  return value === 'auto' || value === 'default' || value in Factions
}

const readMode = (text: string | null) => (text ? (text as ModePref) : undefined)
const readLook = (text: string | null): Look | null | undefined =>
  isLook(text) ? settleLook(text) : undefined

/** "auto", "default", "custom:" and a colour, or a faction id. */
export const theme = pref({
  key: 'theme',
  first: 'auto',
  read: validatedBy(isValidThemePref),
  synced: true,
  restMs: 300,
})
export const mode = pref({ key: 'mode', first: 'dark', read: readMode, synced: true })
/** Null until one is chosen, which means the default look. */
export const look = pref({ key: 'look', first: null, read: readLook, synced: true })
export const art = pref({ key: 'art', first: 'on', read: oneOf(['on', 'off']), synced: true })
export const textScale = pref({
  key: 'textScale',
  first: 'default',
  read: validatedBy(isTextScale),
  synced: false,
})
/** Whether the player has closed the "Choose Your Look" dialog, which then never opens again. */
export const lookChosen = pref({ key: 'lookChosen', first: false, read: onOrOff, synced: true })

/** Convert colour modes that only older versions had, such as the true-black one. */
mode.on(() => {
  if (isModePref(mode.get())) return
  const chosen = lookFromLegacyMode(mode.get())
  if (chosen && !look.get()) look.set(chosen)
  mode.set('dark')
})
