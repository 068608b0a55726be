import type { EditionId } from './records'

/** That of every record that names none. Stored records rely on it, so it stays when another edition is out. */
export const UNNAMED_EDITION: EditionId = '11e'

/** The newest one: what the app shows, offers and records where nothing else is chosen. */
export const PRESENT_EDITION: EditionId = '11e'
