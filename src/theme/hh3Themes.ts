/*
 * Holds the Horus Heresy themes and finds one by faction id. Each row becomes a finished theme
 * once, when the module loads, and lookups hand out those shared objects. An id that is missing or
 * unknown gets the theme of "legiones-astartes", so hh3Theme has a result for any input.
 */
import { lookupTable } from '@/basics/lookupTable'
import { type FactionTheme, type ThemeRow, themeOf } from './themeRecord'

/**
 * The optional last column is the banner tint. Where it is left out, the theme has no bannerTint
 * property at all, which differs from a tint of 0.
 */
const ROWS: readonly ThemeRow[] = [
  ['legiones-astartes', 'Legiones Astartes', 'LA', '#37C6E8', '#63E2FF'],
  ['alpha-legion', 'Alpha Legion', 'AL', '#1fb6a6', '#53e6d6'],
  ['blood-angels', 'Blood Angels', 'BA', '#e04848', '#ff7a70'],
  ['dark-angels', 'Dark Angels', 'DA', '#9b8e6b', '#c9bd93'],
  ['death-guard', 'Death Guard', 'DG', '#8aa06b', '#b5c98d'],
  ['emperors-children', "Emperor's Children", 'EC', '#a55ce0', '#c98bff'],
  ['imperial-fists', 'Imperial Fists', 'IF', '#e8b023', '#ffd75e', 0.5],
  ['iron-hands', 'Iron Hands', 'IH', '#6f7d8a', '#9fb0bd'],
  ['iron-warriors', 'Iron Warriors', 'IW', '#b9c0c7', '#e2e8ee'],
  ['night-lords', 'Night Lords', 'NL', '#4657d8', '#7387ff'],
  ['raven-guard', 'Raven Guard', 'RG', '#5b616e', '#8b93a3'],
  ['salamanders', 'Salamanders', 'SA', '#37b04a', '#67dd78', 0.5],
  ['sons-of-horus', 'Sons of Horus', 'SH', '#5e8f7a', '#8ec3aa'],
  ['space-wolves', 'Space Wolves', 'SW', '#6d97b8', '#9cc4e0'],
  ['thousand-sons', 'Thousand Sons', 'TS', '#c22f4d', '#f25c77'],
  ['ultramarines', 'Ultramarines', 'UM', '#3f6ad8', '#6f97ff'],
  ['white-scars', 'White Scars', 'WS', '#d9dee4', '#ffffff'],
  ['word-bearers', 'Word Bearers', 'WB', '#93262e', '#c04a50'],
  ['world-eaters', 'World Eaters', 'WE', '#4ea9e0', '#82d0ff'],
  ['mechanicum', 'Mechanicum', 'MC', '#c2542a', '#f08a52'],
  ['solar-auxilia', 'Solar Auxilia', 'AUX', '#a08136', '#d8b45e'],
  ['legio-custodes', 'Legio Custodes', 'LC', '#c9a227', '#f2cf55'],
  ['divisio-assassinorum', 'Divisio Assassinorum', 'ASN', '#7a5fa6', '#a98cd8'],
  ['anathema-psykana', 'Anathema Psykana', 'AP', '#b9bec9', '#e6ebf3'],
  ['knights-errant', 'Knights-Errant', 'KE', '#8d97a8', '#bcc7d8'],
  ['blackshields', 'Blackshields', 'BS', '#8c3b3b', '#c26565'],
  ['daemons-of-the-ruinstorm', 'Daemons of the Ruinstorm', 'RUIN', '#7d3fa8', '#ab72d6'],
  ['questoris-familia', 'Questoris Familia', 'QF', '#3a6ea8', '#6d9fd8'],
  ['legio-titanicus', 'Legio Titanicus', 'LT', '#c07a1f', '#f0a94a'],
  ['imperialis-militia', 'Imperialis Militia', 'IM', '#7a7a4a', '#a8a86e'],
  ['shattered-legions', 'Shattered Legions', 'SL', '#96694a', '#c99a74'],
  ['cults-abominatio', 'Cults Abominatio', 'CA', '#a8455e', '#d87a90'],
  ['skitarii-conclaves', 'Skitarii Conclaves', 'SK', '#a83c2c', '#e07a5c'],
]

/**
 * Keyed by the first column, which themeOf also stores as the theme's id, so key and id agree.
 */
export const HH3_FACTION_THEMES = lookupTable(ROWS.map((row) => [row[0], themeOf(row)]))
/**
 * The "!" relies on the row with this id. Without that row the fallback below would be undefined
 * in spite of its type.
 */
export const HH3_DEFAULT_THEME = HH3_FACTION_THEMES['legiones-astartes']!

/**
 * The fallback hides whether the id was known. Code that must tell the difference reads
 * HH3_FACTION_THEMES directly, as listColour does.
 */
export const hh3Theme = (factionId?: string | null): FactionTheme =>
  (factionId ? HH3_FACTION_THEMES[factionId] : undefined) ?? HH3_DEFAULT_THEME
