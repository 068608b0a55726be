/*
 * Reads the colour stored with a list, which is a hex value, a prefixed legion or a faction id,
 * and finds its accents. The faction and custom lookups come from the caller.
 */
import { HH3_FACTION_THEMES } from './hh3Themes'
import { type AccentPair, accentPairOf } from './themeRecord'

export const LEGION_PREFIX = 'legion:'

export const LEGION_COLOUR_IDS = [
  'dark-angels',
  'emperors-children',
  'iron-warriors',
  'white-scars',
  'space-wolves',
  'imperial-fists',
  'night-lords',
  'blood-angels',
  'iron-hands',
  'world-eaters',
  'ultramarines',
  'death-guard',
  'thousand-sons',
  'sons-of-horus',
  'word-bearers',
  'salamanders',
  'raven-guard',
  'alpha-legion',
] as const

export interface LegionColour {
  key: string
  name: string
  pair: AccentPair
}

export const LEGION_COLOURS: readonly LegionColour[] = LEGION_COLOUR_IDS.flatMap((id) => {
  const theme = HH3_FACTION_THEMES[id]
  return theme ? [{ key: LEGION_PREFIX + id, name: theme.name, pair: accentPairOf(theme) }] : []
})

export const isCustomColour = (value: string): boolean => /^#[0-9a-f]{6}$/i.test(value)

/** The accents for the colour that a list has been given: a custom colour, a legion's or a faction's. */
export function listColourPair(
  colour: string | null | undefined,
  factionPair: (factionId: string) => AccentPair | undefined,
  customPair: (colour: string) => AccentPair,
): AccentPair | undefined {
  if (!colour) return undefined
  // Upper case makes "#a1b2c3" and "#A1B2C3" yield equal accents.
  if (isCustomColour(colour)) return customPair(colour.toUpperCase())
  // A legion that isn't offered ends here as undefined. The prefix keeps "legion:blood-angels"
  // apart from the faction "blood-angels", which has other accents.
  if (colour.startsWith(LEGION_PREFIX)) return LEGION_COLOURS.find(({ key }) => key === colour)?.pair
  return factionPair(colour)
}
