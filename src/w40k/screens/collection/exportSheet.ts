import type { CollectionGameAdapter } from '@/collection/game'
import type { Collection } from '@/collection/records'
import { withByteOrderMark } from '@/collection/spreadsheet/cells'
import { collectionToCsv } from '@/collection/spreadsheet/writing'
import { tr } from '@/i18n/tr'
import { shareTextFile } from '@/platform/share'
import { HH3_FACTION_THEMES } from '@/theme/factionThemes'
import { shareMessage } from '@/ui/shareMessage'
import { csvUnitName } from './csvNames'

/** Shares the whole collection as a spreadsheet, including the models of other games. */
export function shareCollectionSheet(collection: Collection, game: CollectionGameAdapter): void {
  const text = collectionToCsv(collection, {
    faction: (id, edition) =>
      edition === game.edition ? game.factionName(id) : (HH3_FACTION_THEMES[id]?.name ?? id),
    // Another game's units keep the names under which they were recorded.
    unit: (factionId, unitId, edition) =>
      edition === game.edition ? csvUnitName(game, factionId, unitId) : undefined,
  })
  shareTextFile(withByteOrderMark(text), {
    fileName: 'quorvel-collection.csv',
    mimeType: 'text/csv',
    title: tr('Your collection as a spreadsheet'),
    uti: 'public.comma-separated-values-text',
  })
    .catch(() => shareMessage(text))
    .catch(() => {})
}
