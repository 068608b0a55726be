import { joinWithColon, tr } from '@/i18n/tr'
import { canPrint, printDocument } from '@/platform/printing'
import { embeddedFontCss } from './fontCss'
import { type HtmlContent, html, trustedHtml } from './html'
import { musteredLabel } from './musteredLabel'
import { referenceCss } from './referenceCss'
import type { ReferenceOptions } from './referenceLayouts'

export interface ReferenceParts {
  name: string
  /** Details of the army, shown under its name; empty ones are left out. */
  meta: readonly (string | number | false | null | undefined)[]
  sections: HtmlContent
  /** Styles that only this game's documents need. */
  css?: string
}

/** A whole army as a single document for printing, which loads nothing from outside. */
export const referenceDocument = (
  { name, meta, sections, css }: ReferenceParts,
  options: ReferenceOptions,
): string =>
  html`<!DOCTYPE html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${name} | ${tr('Battle reference')}</title>
<style>${trustedHtml(referenceCss(options, css))}</style>
</head>
<body>
<header class="head"><div class="rname">${name}</div><div class="rmeta">${meta.filter(Boolean).join(' · ')}</div></header>
${sections}
</body>
</html>`.text

export function throwIfCannotPrint(): void {
  if (!canPrint()) throw new Error('PDF rendering arrives with the next app update.')
}

/** Prints the document that `build` makes, and opens the share sheet with it. */
export async function printReference(
  name: string,
  choices: Omit<ReferenceOptions, 'dateLabel' | 'fontCss'>,
  build: (options: ReferenceOptions) => string,
): Promise<void> {
  throwIfCannotPrint()
  const fontCss = choices.themed ? await embeddedFontCss() : undefined
  const document = build({ ...choices, fontCss, dateLabel: musteredLabel() })
  await printDocument(document, joinWithColon(name, tr('Battle reference')))
}
