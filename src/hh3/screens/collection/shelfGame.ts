import { memoize } from '@/basics/memoize'
import { byName, type CollectionGameAdapter } from '@/collection/game'
import { HH3 } from '@/collection/records'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import type { HH3Data } from '../../data/records'
import { listName } from '../../lists/editorRows'
import { factionById, unitById } from '../../lists/pack'
import { shelfUnitOf } from './sizes'

/** Gives the collection the army lists of the Horus Heresy, each of which has a shelf. */
export const heresyShelves = memoize(
  (data: HH3Data): CollectionGameAdapter => ({
    edition: HH3,
    factionName: (id) => listName(data, id),
    accent: (id) => hh3ThemeForMode(id).accent,
    unit(factionId, unitId) {
      const unit = unitById(data, factionId, unitId)
      return unit && shelfUnitOf(unit)
    },
    units: (factionId) => (factionById(data, factionId)?.units ?? []).map(shelfUnitOf).sort(byName),
  }),
)
