import {
  type Context,
  createContext,
  type ReactNode,
  use,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react'
import { Appearance, useColorScheme } from 'react-native'
import { shallow } from 'zustand/shallow'
import { onTextsChanged } from '@/i18n/content'
import { type Pref, reloadAndSavePrefs, whenPrefsLoaded } from '@/prefs/pref'
import { usePref } from '@/prefs/usePref'
import {
  type ColourMode,
  type Density,
  isPlainLook,
  LOOK_DENSITY,
  type Look,
  type ModePref,
  resolveModePref,
  setDensity,
  setLook,
  type TextScale,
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
import * as prefs from './themePrefs'
import { Palette, type PaletteTokens, setArtOff, setPaletteMode } from './tokens'

/** How the app looks, apart from the faction's colours. */
export interface AppearanceState {
  mode: ColourMode
  modePref: ModePref
  /** The look is plain: true black or white, and no art. */
  plain: boolean
  look: Look
  density: Density
  artOn: boolean
  /**
   * Goes up when texts on the screen change, such as translations that arrive late. Nearly every component reads the
   * theme, and so re-renders.
   */
  texts: number
}

export interface ThemeState extends AppearanceState {
  /** The theme in force, adapted to the mode. */
  faction: FactionTheme
  /** The theme of the page's content, even if the user has pinned another one. */
  contextFaction: FactionTheme
  palette: PaletteTokens
  setFaction: (factionId?: string | null, colour?: string | null) => void
  /** "auto", "default", "custom:" and a colour, or a faction id. */
  themePref: string
  setThemePref: (pref: string) => void
  setModePref: (pref: ModePref) => Promise<boolean>
  setMode: (pref: ModePref) => Promise<boolean>
  setTextScale: (scale: TextScale) => Promise<boolean>
  setLookPref: (look: Look) => Promise<boolean>
  setArtOn: (on: boolean) => Promise<boolean>
}

const inForce = (pref: string, context: FactionTheme, mode: ColourMode) => ({
  contextFaction: context,
  faction: themeForMode(resolveTheme(pref, context), mode),
})

interface ThemeContexts {
  Theme: Context<ThemeState | null>
  Appearance: Context<AppearanceState>
  TextSize: Context<TextScale>
}

const newContexts = (): ThemeContexts => ({
  Theme: createContext<ThemeState | null>(null),
  Appearance: createContext<AppearanceState>({
    mode: 'dark',
    modePref: 'dark',
    plain: false,
    look: 'default',
    density: LOOK_DENSITY.default,
    artOn: true,
    texts: 0,
  }),
  TextSize: createContext<TextScale>('default'),
})
const ofApp = newContexts()

/**
 * The contexts that hold the theme for this subtree. Each page has its own, so that a new theme re-renders the page in
 * front first, and covered pages a moment later.
 */
const Contexts = createContext(ofApp)

/** Null outside a provider, as on the error page. May be called conditionally. */
export const themeIfAny = (): ThemeState | null => use(use(Contexts).Theme)

export function useFactionTheme(): ThemeState {
  const state = themeIfAny()
  if (!state) throw new Error('useFactionTheme must be used within a FactionThemeProvider')
  return state
}

/** The appearance alone: its readers don't re-render when only the faction changes. */
export const useAppearance = (): AppearanceState => use(use(Contexts).Appearance)

/** A context of its own, so that only its readers re-render when another text size is chosen. */
export const useTextScale = (): TextScale => use(use(Contexts).TextSize)

/**
 * Re-renders the calling component when mode, look, art or texts change. Components that draw with `Palette`, `Spacing`
 * or a `themedSheet` need this.
 */
export function useThemeRepaint(): void {
  useAppearance()
}

function resolveTheme(pref: string, context: FactionTheme): FactionTheme {
  if (pref === 'default') return DEFAULT_FACTION
  if (pref.startsWith(prefs.CUSTOM_THEME_PREFIX))
    return customTheme(pref.slice(prefs.CUSTOM_THEME_PREFIX.length))
  return Factions[pref] ?? context
}

/** The theme of the user's armies, even inside an `AccentScope` with another accent. */
export const armyTheme = ({ themePref, contextFaction, mode }: ThemeState): FactionTheme =>
  themeForMode(resolveTheme(themePref, contextFaction), mode)

interface ProviderProps {
  children: ReactNode
  initialFactionId?: string
  /** Faction and colour of the active army list, passed in because the theme knows no lists. */
  faction?: string
  colour?: string
}

export function FactionThemeProvider({ children, initialFactionId, faction, colour }: ProviderProps) {
  const systemScheme = useColorScheme()
  const [ready, setReady] = useState(false)
  const [override, setOverride] = useState(() => (initialFactionId ? Factions[initialFactionId] : undefined))
  const [themePref] = usePref(prefs.theme)
  const [modePref] = usePref(prefs.mode)
  const [textScale] = usePref(prefs.textScale)
  const look = usePref(prefs.look)[0] ?? 'default'
  const artOn = usePref(prefs.art)[0] === 'on'
  const [texts, redrawTexts] = useReducer((times: number) => times + 1, 0)
  useLayoutEffect(() => onTextsChanged(redrawTexts), [])

  useEffect(() => void whenPrefsLoaded().then(() => setReady(true)), [])
  const setFaction = useCallback(
    (factionId?: string | null, listColour?: string | null) => setOverride(listTheme(factionId, listColour)),
    [],
  )

  const mode = resolveModePref(modePref, systemScheme)
  applyAppearance(mode, look, artOn)

  const contextFaction = override ?? listTheme(faction, colour)
  const appearance = useMemo<AppearanceState>(
    () => ({ mode, modePref, plain: isPlainLook(look), look, density: LOOK_DENSITY[look], artOn, texts }),
    [mode, modePref, look, artOn, texts],
  )
  const state = useMemo<ThemeState>(
    () => ({
      ...appearance,
      ...setters,
      setFaction,
      ...inForce(themePref, contextFaction, mode),
      palette: Palette,
      themePref,
    }),
    [appearance, setFaction, themePref, contextFaction, mode],
  )

  if (!ready) return null
  return (
    <ofApp.Appearance value={appearance}>
      <ofApp.Theme value={state}>
        <ofApp.TextSize value={textScale}>{children}</ofApp.TextSize>
      </ofApp.Theme>
    </ofApp.Appearance>
  )
}

/**
 * Applies the colour mode, look and art setting to the palette, style sheets and banners. Call it before anything is
 * drawn with them.
 */
function applyAppearance(mode: ColourMode, look: Look, artOn: boolean): void {
  setPaletteMode(mode, isPlainLook(look))
  setArtOff(!artOn)
  setLook(look)
  setDensity(LOOK_DENSITY[look])
}

/**
 * Stores the choice and applies it before the next render, since later code of the same event may already read colours
 * and spacing.
 */
function choose<T>(pref: Pref<T>, value: T): Promise<boolean> {
  pref.set(value)
  const mode = resolveModePref(prefs.mode.get(), Appearance.getColorScheme())
  applyAppearance(mode, prefs.look.get() ?? 'default', prefs.art.get() === 'on')
  return reloadAndSavePrefs()
}

const setModePref = (mode: ModePref) => choose(prefs.mode, mode)

const setters = {
  setThemePref: (theme: string) => prefs.theme.set(prefs.isValidThemePref(theme) ? theme : 'auto'),
  setModePref,
  setMode: setModePref,
  setTextScale: (scale: TextScale) => choose(prefs.textScale, scale),
  setLookPref: (look: Look) => choose<Look | null>(prefs.look, look),
  setArtOn: (on: boolean) => choose(prefs.art, on ? 'on' : 'off'),
}

/** Sets the theme of a page that is covered by another one. Does nothing for the page in front. */
const WearAhead = createContext((_faction: FactionTheme) => {})
export const useSetCoveredPageTheme = () => use(WearAhead)

const isSame = (one: ThemeState, other: ThemeState) =>
  shallow({ ...one, faction: null }, { ...other, faction: null }) && shallow(one.faction, other.faction)

/**
 * Provides the theme to one page. A covered page re-renders a moment later than the page in front, so that the player
 * doesn't wait for it. A page that is rendered in advance gets its own colours before it opens.
 */
export function ThemeOfPage({ covered, children }: { covered: boolean; children: ReactNode }) {
  const appearance = useAppearance()
  const theme = themeIfAny()
  const textScale = useTextScale()
  const laterAppearance = useDeferredValue(appearance)
  const laterTheme = useDeferredValue(theme)
  const laterTextScale = useDeferredValue(textScale)
  const [own] = useState(newContexts)
  const [worn, setWorn] = useState<FactionTheme>()
  const isCovered = useRef(covered)
  isCovered.current = covered
  const wear = useCallback((faction: FactionTheme) => isCovered.current && setWorn(faction), [])

  const setAppFaction = theme?.setFaction
  const setFaction = useCallback<ThemeState['setFaction']>(
    (...faction) => {
      setWorn(undefined)
      setAppFaction?.(...faction)
    },
    [setAppFaction],
  )
  const shown = covered ? laterTheme : theme
  const next = shown && { ...shown, ...(worn && inForce(shown.themePref, worn, shown.mode)), setFaction }
  const last = useRef(next)
  if (!next || !last.current || !isSame(next, last.current)) last.current = next
  return (
    <Contexts value={own}>
      <own.Appearance value={covered ? laterAppearance : appearance}>
        <own.Theme value={last.current}>
          <own.TextSize value={covered ? laterTextScale : textScale}>
            <WearAhead value={wear}>{children}</WearAhead>
          </own.TextSize>
        </own.Theme>
      </own.Appearance>
    </Contexts>
  )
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
  const outer = themeIfAny()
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
  const { Theme } = use(Contexts)
  return <Theme value={state}>{children}</Theme>
}

/**
 * Gives the subtree its own theme, such as a Horus Heresy Legion's. The theme must already suit the light or dark mode.
 */
export function ThemeScope({ theme, children }: { theme: FactionTheme; children: ReactNode }) {
  const outer = themeIfAny()
  const state = useMemo(() => outer && { ...outer, faction: theme, contextFaction: theme }, [outer, theme])
  const { Theme } = use(Contexts)
  return <Theme value={state}>{children}</Theme>
}
