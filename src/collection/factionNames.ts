import { tg } from '@/i18n/content'
import { Factions, HH3_FACTION_THEMES } from '@/theme/factionThemes'
import { type CollectionEdition, HH3 } from './records'

/** "Solar Auxilia" for "solar-auxilia" */
const titled = (id: string): string =>
  id
    .split('-')
    .map((word) => (word.length > 2 ? word[0]!.toUpperCase() + word.slice(1) : word))
    .join(' ')

/** The colours and the name of a faction, without loading its game's data. */
export const factionTheme = (id: string, edition?: CollectionEdition) =>
  edition === HH3 ? HH3_FACTION_THEMES[id] : (Factions[id] ?? HH3_FACTION_THEMES[id])

export const factionTitle = (id: string, edition?: CollectionEdition): string =>
  tg(factionTheme(id, edition)?.name ?? titled(id))
