/**
 * Matches distances between enemies when one of them moves or arrives: 9" in the 10th edition, 8" in the 11th. The
 * catalogues have the same distance for both.
 */
const NEAR_ENEMIES = /(\bmove (?:\([^)]*\) )?within |set up within |more than |enemy models, not )8"/g

/** Replaced by the whole rule, since the 10th edition's core rules don't explain "surge". */
const SURGE = /\bcan surge up to (D6(?:\+\d)?")\./gi
const SURGES =
  'can move up to $1 towards the closest enemy unit (excluding AIRCRAFT). It must end as close to that unit as it can, also within Engagement Range. It cannot do so while it is Battle-shocked or an enemy unit is within Engagement Range of it.'

export const spelledOut = (text: string): string =>
  text
    .replace(SURGE, SURGES)
    .replace(/\bCrushing Impact Stratagem\b/g, 'Tank Shock Stratagem')
    .replace(/\bExplosives Stratagem\b/g, 'Grenade Stratagem')

export const withTenthEditionDistances = (text: string): string => text.replace(NEAR_ENEMIES, '$19"')
