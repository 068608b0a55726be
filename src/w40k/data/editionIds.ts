import { PRESENT_EDITION } from '@/prefs/editions'
import type { EditionId } from './records'

export { EDITION_IDS, PRESENT_EDITION } from '@/prefs/editions'

/** The edition of stored records that don't name one. Must not change, even when a newer edition comes out. */
export const EDITION_IF_UNNAMED: EditionId = '11e'

/** The edition whose data comes with the app; the data of the others is downloaded. */
export const BUILT_IN_EDITION = '11e' satisfies EditionId
export type DownloadedEdition = Exclude<EditionId, typeof BUILT_IN_EDITION>

/**
 * The table's row for an edition. If the edition is unknown, as in records from a newer app, the row of the present
 * edition.
 */
export const entryForEdition = <T>(rows: Readonly<Record<EditionId, T>>, edition: EditionId): T =>
  rows[Object.hasOwn(rows, edition) ? edition : PRESENT_EDITION]
