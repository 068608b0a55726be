/*
 * Connects the HTML builders of a list with printing on the device. Both exports take their accent
 * colours from the roster's faction. The reference is handed to `printReference` as a callback
 * that builds the HTML, while the pretty sheet is completed first and then passed to
 * `printDocument`.
 */
import { joinWithColon, tr } from '@/i18n/tr'
import { embeddedFontCss } from '@/paper/fontCss'
import { musteredLabel } from '@/paper/musteredLabel'
import { printReference, throwIfCannotPrint } from '@/paper/referenceDocument'
import type { ReferenceOptions } from '@/paper/referenceLayouts'
import { canPrint, printDocument } from '@/platform/printing'
import { listTheme } from '@/theme/factionThemes'
import type { Roster } from '@/w40k/lists/records'
import { bannerDataUri } from './bannerData'
import { battleReferenceHtml } from './battleReference'
import { type PrettyOptions, prettyExportHtml } from './prettySheet'

/** Whether this device can print documents. */
export const prettyNativeAvailable = canPrint

export type ReferenceChoices = Pick<ReferenceOptions, 'player' | 'themed' | 'layout' | 'sameOnce'>

export async function shareReferencePdf(roster: Roster, choices: ReferenceChoices = {}): Promise<void> {
  const { accent, accentBright } = listTheme(roster.factionId)
  await printReference(roster.name, { ...choices, accent, accentBright }, (options) =>
    battleReferenceHtml(roster, options),
  )
}

/** The list as a single themed page, with its pictures and fonts embedded. */
export async function prettySheetDocument(
  roster: Roster,
  by: Pick<PrettyOptions, 'player' | 'dateLabel'> = {},
): Promise<string> {
  const { accent, accentBright } = listTheme(roster.factionId)
  // The banner and the fonts load at the same time. If either promise is rejected, no document is
  // made.
  const [bannerSrc, fontCss] = await Promise.all([bannerDataUri(roster.factionId), embeddedFontCss()])
  return prettyExportHtml(roster, { ...by, accent, accentBright, bannerSrc, fontCss })
}

export async function sharePrettyPdf(roster: Roster, player?: string): Promise<void> {
  // Comes first so that a device without printing fails at once, before the banner and fonts are
  // loaded.
  throwIfCannotPrint()
  const document = await prettySheetDocument(roster, { player, dateLabel: musteredLabel() })
  await printDocument(document, joinWithColon(roster.name, tr('Pretty sheet')))
}
