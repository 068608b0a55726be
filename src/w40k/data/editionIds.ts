import { PRESENT_EDITION } from '@/prefs/editions'
import type { EditionId } from './records'

export { EDITION_IDS, PRESENT_EDITION } from '@/prefs/editions'

/** That of every record that names none. Stored records rely on it, so it stays when another edition is out. */
export const UNNAMED_EDITION: EditionId = '11e'

/** The app comes with its data; that of the others is downloaded. */
export const BUILT_IN = '11e' satisfies EditionId
export type DownloadedEdition = Exclude<EditionId, typeof BUILT_IN>

/** What a table has for an edition. A record from a newer app may name one that is not known here. */
export const ofEdition = <T>(rows: Readonly<Record<EditionId, T>>, edition: EditionId): T =>
  rows[Object.hasOwn(rows, edition) ? edition : PRESENT_EDITION]
