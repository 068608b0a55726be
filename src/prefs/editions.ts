import { trk } from '@/i18n/tr'

/** The editions of 40k. */
export type EditionId = '11e' | '10e'

/** The newest edition, which the app shows, offers and records unless another one is chosen. */
export const PRESENT_EDITION: EditionId = '11e'

/** From the newest to the oldest. */
export const EDITION_NAMES: Readonly<Record<EditionId, string>> = {
  '11e': trk('11th Edition'),
  '10e': trk('10th Edition'),
}

export const EDITION_IDS = Object.keys(EDITION_NAMES) as EditionId[]
