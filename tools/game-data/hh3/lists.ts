/** The army lists of the pack, in its order: id, name, catalogue. Catalogues that aren't named here have no list. */
const ROWS = [
  ['legiones-astartes', 'Legiones Astartes'],
  ['dark-angels', 'Dark Angels'],
  ['emperors-children', "Emperor's Children"],
  ['iron-warriors', 'Iron Warriors'],
  ['white-scars', 'White Scars'],
  ['space-wolves', 'Space Wolves'],
  ['imperial-fists', 'Imperial Fists'],
  ['night-lords', 'Night Lords'],
  ['blood-angels', 'Blood Angels'],
  ['iron-hands', 'Iron Hands'],
  ['world-eaters', 'World Eaters'],
  ['ultramarines', 'Ultramarines'],
  ['death-guard', 'Death Guard'],
  ['thousand-sons', 'Thousand Sons'],
  ['sons-of-horus', 'Sons of Horus'],
  ['word-bearers', 'Word Bearers'],
  ['salamanders', 'Salamanders'],
  ['raven-guard', 'Raven Guard'],
  ['alpha-legion', 'Alpha Legion'],
  ['blackshields', 'Blackshields'],
  ['shattered-legions', 'Shattered Legions'],
  ['knights-errant', 'Knights-Errant'],
  ['solar-auxilia', 'Solar Auxilia'],
  ['imperialis-militia', 'Imperialis Militia'],
  ['mechanicum', 'Mechanicum'],
  ['questoris-familia', 'Questoris Familia'],
  ['legio-titanicus', 'Legio Titanicus'],
  ['legio-custodes', 'Legio Custodes'],
  ['anathema-psykana', 'Anathema Psykana'],
  ['divisio-assassinorum', 'Divisio Assassinorum'],
  ['daemons-of-the-ruinstorm', 'Daemons of the Ruinstorm'],
  ['cults-abominatio', 'Cults Abominatio'],
  ['skitarii-conclaves', 'Skitarii Conclaves'],
] as const

export type ListId = (typeof ROWS)[number][0]

export const ARMY_LISTS: ReadonlyMap<ListId, string> = new Map(ROWS)
export const LIST_IDS: readonly ListId[] = ROWS.map(([id]) => id)

/** The shared list of the Legions. */
export const LEGIONS_SHARED_LIST = 'legiones-astartes'

/** The eighteen Legions, in the order of their numbers. */
export const LEGION_LISTS: readonly ListId[] = LIST_IDS.slice(1, 19)

/** Armies that can field units from the Legions' shared list: the Legions, Blackshields and Shattered Legions. */
export const ASTARTES_LISTS: readonly ListId[] = LIST_IDS.slice(1, 21)
