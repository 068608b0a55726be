/*
 * Builds the faction themes from a table and answers which accents a list, a faction or a custom
 * colour gets. A list starts from its faction's theme, or the neutral one, and a valid list colour
 * then replaces the accents while id and name stay. Themes made that way are kept in a map, so
 * that repeated calls share one object. Adjusting to light or dark mode is a separate step, which
 * callers apply to the finished theme.
 */
import { lookupTable } from '@/basics/lookupTable'
import type { ColourMode } from './appearance'
import { accentOnDarkPanel, accentOnLightPage, deriveBright, hexToRgba } from './colour'
import { listColourPair } from './listColour'
import {
  type AccentPair,
  accentPairOf,
  accentsOf,
  type FactionTheme,
  type ThemeRow,
  themeOf,
} from './themeRecord'

export * from './hh3Themes'
export type { AccentPair, FactionTheme } from './themeRecord'

/**
 * The columns follow ThemeRow: id, name, short form, accent, bright accent. The id is also the key
 * in Factions and may be stored as a list's colour or as the theme setting, so renaming one
 * orphans stored values.
 */
const ROWS: readonly ThemeRow[] = [
  ['adepta-sororitas', 'Adepta Sororitas', 'SOR', '#C0392B', '#E85C4D'],
  ['adeptus-custodes', 'Adeptus Custodes', 'CUS', '#C9A227', '#F0CC55'],
  ['adeptus-mechanicus', 'Adeptus Mechanicus', 'ADM', '#B5302A', '#E2564E'],
  ['aeldari', 'Aeldari', 'AEL', '#1FB6B6', '#43E0E0'],
  ['astra-militarum', 'Astra Militarum', 'AM', '#6E7A3A', '#A0AE5C'],
  ['black-templars', 'Black Templars', 'BT', '#C7CDD6', '#EBEFF5'],
  ['blood-angels', 'Blood Angels', 'BA', '#E23B3B', '#FF5C5C'],
  ['chaos-daemons', 'Chaos Daemons', 'CD', '#8E2BC0', '#B45CE0'],
  ['chaos-knights', 'Chaos Knights', 'CK', '#7A2230', '#C03A4C'],
  ['chaos-space-marines', 'Chaos Space Marines', 'CSM', '#9A1F2E', '#D43A4C'],
  ['dark-angels', 'Dark Angels', 'DA', '#1F9460', '#36CB89'],
  ['death-guard', 'Death Guard', 'DG', '#8CA04B', '#B6CC6E'],
  ['deathwatch', 'Deathwatch', 'DW', '#AEB6C2', '#DCE2EA'],
  ['drukhari', 'Drukhari', 'DRU', '#B5179E', '#E03FC6'],
  ['emperors-children', "Emperor's Children", 'EC', '#D24FB0', '#F074D0'],
  ['genestealer-cults', 'Genestealer Cults', 'GSC', '#7C4DBF', '#A074E0'],
  ['grey-knights', 'Grey Knights', 'GK', '#7FA9C7', '#A9D0E8'],
  ['imperial-agents', 'Imperial Agents', 'IA', '#6FB1D6', '#99D2EE'],
  ['imperial-knights', 'Imperial Knights', 'IK', '#3A6FB0', '#5E92D6'],
  ['leagues-of-votann', 'Leagues of Votann', 'LOV', '#E0A52A', '#FFC955'],
  ['necrons', 'Necrons', 'NEC', '#52E08A', '#76FFA9'],
  ['orks', 'Orks', 'ORK', '#6FAE2F', '#97D653'],
  ['space-marines', 'Space Marines', 'SM', '#2F6BD6', '#4E8BFF'],
  ['space-wolves', 'Space Wolves', 'SW', '#6FA8C7', '#9AD0E8'],
  ['tau-empire', "T'au Empire", 'TAU', '#E0772A', '#FF9A4D'],
  ['thousand-sons', 'Thousand Sons', 'TS', '#16B8A6', '#3FE0CE'],
  ['tyranids', 'Tyranids', 'TYR', '#8E44AD', '#B86FD6'],
  ['world-eaters', 'World Eaters', 'WE', '#C0392B', '#F0584A'],
]

export const FactionList: readonly FactionTheme[] = ROWS.map(themeOf)
export const Factions = lookupTable(FactionList.map((theme) => [theme.id, theme]))

/** The theme for everything without a faction. */
export const DEFAULT_FACTION = themeOf(['default', 'Quorvel', 'QV', '#37C6E8', '#63E2FF'])

export const customTheme = (colour: string): FactionTheme =>
  themeOf(['custom', 'Custom', 'CST', colour, deriveBright(colour)])

/** The accent, adjusted until it is readable in this mode: points, selection marks and names are drawn in it. */
export const accentForMode = (accent: string, mode: ColourMode): string =>
  mode === 'dark' ? accentOnDarkPanel(accent) : accentOnLightPage(accent)

export function themeForMode(theme: FactionTheme, mode: ColourMode): FactionTheme {
  const accent = accentForMode(theme.accent, mode)
  // An accent that is readable as it stands returns the theme itself, so callers can compare by
  // identity.
  if (mode === 'dark' && accent === theme.accent) return theme
  const raised = { ...theme, accent, accentBright: accentForMode(theme.accentBright, mode) }
  // Light mode also needs a new fill and glow, because the old ones were mixed from the unadjusted
  // accents. Since accentOnArt is left out here, it keeps its bright colour in both modes.
  return mode === 'dark'
    ? raised
    : { ...raised, accentSoft: hexToRgba(accent, 0.13), glow: hexToRgba(accent, 0.3) }
}

export function factionPairOf(factionId: string): AccentPair | undefined {
  // An unknown id stays undefined instead of becoming the default, so that listPair can tell "no
  // such colour" from a real one.
  const theme = Factions[factionId]
  return theme && accentPairOf(theme)
}

export const customPairOf = (colour: string): AccentPair => accentPairOf(customTheme(colour))

/**
 * The two lookups are passed in because this module already imports listColour; importing back
 * would make a cycle.
 */
export const listPair = (colour?: string | null): AccentPair | undefined =>
  listColourPair(colour, factionPairOf, customPairOf)

/**
 * Holds just the themes that a colour has changed. Entries are not removed, so there is one for
 * each pair of base theme and colour text used.
 */
const listThemes = new Map<string, FactionTheme>()

/** The theme of an army list. The same arguments return the same object. */
export function listTheme(factionId?: string | null, colour?: string | null): FactionTheme {
  const base = (factionId ? Factions[factionId] : undefined) ?? DEFAULT_FACTION
  // The key takes the id of the resolved base, so all unknown factions share the entries of the
  // default theme.
  const key = `${base.id}|${colour}`
  const known = listThemes.get(key)
  if (known) return known
  const pair = listPair(colour)
  if (!pair) return base
  // A tint belongs to the accent it was set for, so the base's is dropped. With
  // "legion:imperial-fists" the new tint is 0.5; with "legion:night-lords" the property is absent.
  const { bannerTint: _, ...plain } = base
  const theme: FactionTheme = {
    ...plain,
    ...accentsOf(pair.accent, pair.bright),
    ...(pair.tint === undefined ? {} : { bannerTint: pair.tint }),
  }
  listThemes.set(key, theme)
  return theme
}

/** The accent of a list, or none when neither its faction nor its colour is known. */
export function listAccentOf(list: {
  factionId?: string | null
  colour?: string | null
}): string | undefined {
  // This only decides whether there is an accent at all. The colour still wins over the faction
  // afterwards: orks with "#a1b2c3" give "#A1B2C3".
  const known = (list.factionId && Factions[list.factionId]) || listPair(list.colour)
  return known ? listTheme(list.factionId, list.colour).accent : undefined
}
