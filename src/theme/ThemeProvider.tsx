import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Appearance, useColorScheme } from 'react-native'
import { storage } from '@/platform/storage'
import { createPrefStore } from '@/prefs/prefStore'
import { onRemotePrefs, touchPrefs } from '@/prefs/prefsSync'
import {
  ART_KEY,
  type ColourMode,
  type Density,
  isLook,
  isModePref,
  isPlainLook,
  isTextScale,
  LOOK_DENSITY,
  LOOK_KEY,
  type Look,
  lookFromLegacyMode,
  MODE_KEY,
  type ModePref,
  resolveModePref,
  setDensity,
  setLook,
  settleLook,
  TEXT_SCALE_KEY,
  type TextScale,
  THEME_KEY,
} from './appearance'
import { hexToRgba } from './colour'
import {
  customTheme,
  DEFAULT_FACTION,
  Factions,
  type FactionTheme,
  listTheme,
  themeForMode,
} from './factionThemes'
import { Palette, type PaletteTokens, setArtOff, setPaletteMode } from './tokens'

const CUSTOM = 'custom:'
const SYNCED_KEYS = [THEME_KEY, MODE_KEY, LOOK_KEY, ART_KEY]

/** What a redraw of palette, styles and pictures depends on; it does not change with the faction. */
export interface AppearanceState {
  mode: ColourMode
  modePref: ModePref
  /** The look is plain: true black or white, and no art. */
  plain: boolean
  look: Look
  density: Density
  artOn: boolean
  textScale: TextScale
}

export interface ThemeState extends AppearanceState {
  /** The theme in force, adapted to the mode. */
  faction: FactionTheme
  /** The theme of what is shown, whatever theme the user pinned. */
  contextFaction: FactionTheme
  palette: PaletteTokens
  setFaction: (factionId?: string | null, colour?: string | null) => void
  /** "auto", "default", "custom:" and a colour, or a faction id. */
  themePref: string
  setThemePref: (pref: string) => void
  setModePref: (pref: ModePref) => Promise<void>
  setMode: (pref: ModePref) => Promise<void>
  setTextScale: (scale: TextScale) => Promise<void>
  setLookPref: (look: Look) => Promise<void>
  setArtOn: (on: boolean) => Promise<void>
}

const INITIAL = {
  themePref: 'auto',
  modePref: 'dark' as ModePref,
  look: 'default' as Look,
  artOn: true,
  textScale: 'default' as TextScale,
}
type Prefs = typeof INITIAL

export const ThemeContext = createContext<ThemeState | null>(null)
const AppearanceContext = createContext<AppearanceState>({
  mode: 'dark',
  modePref: INITIAL.modePref,
  plain: false,
  look: INITIAL.look,
  density: LOOK_DENSITY[INITIAL.look],
  artOn: INITIAL.artOn,
  textScale: INITIAL.textScale,
})

export function useFactionTheme(): ThemeState {
  const state = use(ThemeContext)
  if (!state) throw new Error('useFactionTheme must be used within a FactionThemeProvider')
  return state
}

/** The appearance alone: its readers are not redrawn when only the faction changes. */
export const useAppearance = (): AppearanceState => use(AppearanceContext)

/** Redraws the caller when mode, look, art or text scale change: for components that draw with live tokens. */
export function useThemeRepaint(): void {
  use(AppearanceContext)
}

export function isValidThemePref(value: unknown): value is string {
  if (typeof value !== 'string') return false
  if (value.startsWith(CUSTOM)) return /^#[0-9a-f]{6}$/i.test(value.slice(CUSTOM.length))
  return value === 'auto' || value === 'default' || value in Factions
}

function resolveTheme(pref: string, context: FactionTheme): FactionTheme {
  if (pref === 'default') return DEFAULT_FACTION
  if (pref.startsWith(CUSTOM)) return customTheme(pref.slice(CUSTOM.length))
  return Factions[pref] ?? context
}

interface ProviderProps {
  children: ReactNode
  initialFactionId?: string
  /** Faction and colour of the active army list, handed down by who knows the lists. */
  faction?: string
  colour?: string
}

export function FactionThemeProvider({ children, initialFactionId, faction, colour }: ProviderProps) {
  const systemScheme = useColorScheme()
  const [ready, setReady] = useState(false)
  const [prefs, setPrefs] = useState(INITIAL)
  const [override, setOverride] = useState(() => (initialFactionId ? Factions[initialFactionId] : undefined))
  const [store] = useState(() => createPrefStore(storage))
  const latest = useRef(prefs)

  const change = useCallback((changes: Partial<Prefs>) => {
    latest.current = { ...latest.current, ...changes }
    setPrefs(latest.current)
  }, [])

  useEffect(() => {
    let mounted = true
    async function read() {
      try {
        const stored = await store.read([THEME_KEY, MODE_KEY, TEXT_SCALE_KEY, LOOK_KEY, ART_KEY])
        if (!mounted) return
        const { changes, rewrites } = prefsFrom(stored)
        change(changes)
        for (const [key, value] of rewrites) void store.write(key, value)
      } catch {
        // The values in force stay.
      }
      if (mounted) setReady(true)
    }
    void read()
    const stop = onRemotePrefs((keys) => {
      if (keys.some((key) => SYNCED_KEYS.includes(key))) void read()
    })
    return () => {
      mounted = false
      stop()
      void store.flush()
    }
  }, [store, change])

  const setters = useMemo(() => {
    const repaint = (changes: Partial<Prefs>) => {
      const { modePref, look, artOn } = { ...latest.current, ...changes }
      applyAppearance(resolveModePref(modePref, Appearance.getColorScheme()), look, artOn)
      change(changes)
    }
    const setModePref = (modePref: ModePref) => {
      repaint({ modePref })
      touchPrefs()
      return store.write(MODE_KEY, modePref)
    }
    return {
      setFaction: (factionId?: string | null, listColour?: string | null) =>
        setOverride(listTheme(factionId, listColour)),
      setThemePref(pref: string) {
        const themePref = isValidThemePref(pref) ? pref : 'auto'
        change({ themePref })
        store.writeSoon(THEME_KEY, themePref, touchPrefs)
      },
      setModePref,
      setMode: setModePref,
      setTextScale(textScale: TextScale) {
        change({ textScale })
        return store.write(TEXT_SCALE_KEY, textScale)
      },
      setLookPref(look: Look) {
        repaint({ look })
        touchPrefs()
        return store.write(LOOK_KEY, look)
      },
      setArtOn(artOn: boolean) {
        repaint({ artOn })
        touchPrefs()
        return store.write(ART_KEY, artOn ? 'on' : 'off')
      },
    }
  }, [store, change])

  const { themePref, modePref, look, artOn, textScale } = prefs
  const mode = resolveModePref(modePref, systemScheme)
  applyAppearance(mode, look, artOn)

  const contextFaction = override ?? listTheme(faction, colour)
  const appearance = useMemo<AppearanceState>(
    () => ({ mode, modePref, plain: isPlainLook(look), look, density: LOOK_DENSITY[look], artOn, textScale }),
    [mode, modePref, look, artOn, textScale],
  )
  const state = useMemo<ThemeState>(
    () => ({
      ...appearance,
      ...setters,
      faction: themeForMode(resolveTheme(themePref, contextFaction), mode),
      contextFaction,
      palette: Palette,
      themePref,
    }),
    [appearance, setters, themePref, contextFaction, mode],
  )

  if (!ready) return null
  return (
    <AppearanceContext value={appearance}>
      <ThemeContext value={state}>{children}</ThemeContext>
    </AppearanceContext>
  )
}

/** Sets what tokens, style sheets and banners read, before anything is drawn with it. */
function applyAppearance(mode: ColourMode, look: Look, artOn: boolean): void {
  setPaletteMode(mode, isPlainLook(look))
  setArtOff(!artOn)
  setLook(look)
  setDensity(LOOK_DENSITY[look])
}

/** What the stored values change, and which of them are to be stored anew; unknown values change nothing. */
function prefsFrom(stored: ReadonlyMap<string, string | null>) {
  const changes: Partial<Prefs> = {}
  const rewrites: [key: string, value: string][] = []
  const theme = stored.get(THEME_KEY)
  const mode = stored.get(MODE_KEY)
  const look = stored.get(LOOK_KEY)
  const art = stored.get(ART_KEY)
  const textScale = stored.get(TEXT_SCALE_KEY)

  if (art === 'on' || art === 'off') changes.artOn = art === 'on'
  if (isValidThemePref(theme)) changes.themePref = theme
  if (isTextScale(textScale)) changes.textScale = textScale
  if (isLook(look)) changes.look = settleLook(look)
  if (isModePref(mode)) {
    changes.modePref = mode
  } else if (mode) {
    const legacy = lookFromLegacyMode(mode)
    if (legacy && stored.has(LOOK_KEY) && !isLook(look)) {
      changes.look = legacy
      rewrites.push([LOOK_KEY, legacy])
    }
    rewrites.push([MODE_KEY, 'dark'])
  }
  return { changes, rewrites }
}

/** Gives the subtree another accent; the colours are used as they are given. */
export function AccentScope({
  accent,
  bright = accent,
  children,
}: {
  accent: string
  bright?: string
  children: ReactNode
}) {
  const outer = use(ThemeContext)
  const state = useMemo(() => {
    if (!outer || (outer.faction.accent === accent && outer.faction.accentBright === bright)) return outer
    const light = outer.mode === 'light'
    return {
      ...outer,
      faction: {
        ...outer.faction,
        accent,
        accentBright: bright,
        accentSoft: hexToRgba(accent, light ? 0.13 : 0.16),
        glow: light ? hexToRgba(accent, 0.3) : hexToRgba(bright, 0.55),
      },
    }
  }, [outer, accent, bright])
  return <ThemeContext value={state}>{children}</ThemeContext>
}
