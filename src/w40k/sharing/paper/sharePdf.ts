import { tr } from '@/i18n/tr'
import { embeddedFontCss } from '@/paper/fontCss'
import type { ReferenceOptions } from '@/paper/referenceLayouts'
import { canPrint, printDocument } from '@/platform/printing'
import { listTheme } from '@/theme/factionThemes'
import type { Roster } from '@/w40k/lists/records'
import { bannerData } from './bannerData'
import { battleReferenceHtml } from './battleReference'
import { musteredLabel } from './musteredLabel'
import { type PrettyOptions, prettyExportHtml } from './prettySheet'

/** Whether documents can be printed here. */
export const prettyNativeAvailable = canPrint

function checkPrinting(): void {
  if (!canPrint()) throw new Error('PDF rendering arrives with the next app update.')
}

export type ReferenceChoices = Pick<ReferenceOptions, 'player' | 'themed' | 'layout' | 'sameOnce'>

export async function shareReferencePdf(roster: Roster, choices: ReferenceChoices = {}): Promise<void> {
  checkPrinting()
  const { accent, accentBright } = listTheme(roster.factionId)
  const fontCss = choices.themed ? await embeddedFontCss() : undefined
  const dateLabel = musteredLabel()
  const document = battleReferenceHtml(roster, { ...choices, accent, accentBright, fontCss, dateLabel })
  await printDocument(document, `${roster.name}: ${tr('Battle reference')}`)
}

/** The list as one themed page, with its pictures and fonts inside. */
export async function prettyDocument(
  roster: Roster,
  by: Pick<PrettyOptions, 'player' | 'dateLabel'> = {},
): Promise<string> {
  const { accent, accentBright } = listTheme(roster.factionId)
  const [bannerSrc, fontCss] = await Promise.all([bannerData(roster.factionId), embeddedFontCss()])
  return prettyExportHtml(roster, { ...by, accent, accentBright, bannerSrc, fontCss })
}

export async function sharePrettyPdf(roster: Roster, player?: string): Promise<void> {
  checkPrinting()
  const document = await prettyDocument(roster, { player, dateLabel: musteredLabel() })
  await printDocument(document, `${roster.name}: ${tr('Pretty sheet')}`)
}
