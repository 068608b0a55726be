import { PRESENT_EDITION } from '@/prefs/editions'
import type { EditionId } from './records'

export { EDITION_IDS, PRESENT_EDITION } from '@/prefs/editions'

/** The edition of all records that name none. Stored records rely on it, so it stays when a newer edition is out. */
export const UNNAMED_EDITION: EditionId = '11e'

/** The edition whose data comes with the app; the data of the others is downloaded. */
export const BUILT_IN_EDITION = '11e' satisfies EditionId
export type DownloadedEdition = Exclude<EditionId, typeof BUILT_IN_EDITION>

/**
 * The table's entry for an edition; the present edition's if the edition is unknown, as in records from a newer app.
 */
export const entryForEdition = <T>(rows: Readonly<Record<EditionId, T>>, edition: EditionId): T =>
  rows[Object.hasOwn(rows, edition) ? edition : PRESENT_EDITION]
