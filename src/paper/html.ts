import { escaped } from '@/basics/markup'
import { tg } from '@/i18n/content'
import { joinWithColon } from '@/i18n/tr'

/** Markup of a printed document. Only `html` makes it, so that every text in it has been escaped. */
export class Html {
  constructor(readonly text: string) {}
}

export type HtmlContent = Html | string | number | false | null | undefined | readonly HtmlContent[]

/** Any value as it may stand in a document's text and in its attributes, which take double quotes. */
export const esc = (value: unknown): string => escaped(`${value ?? ''}`)

function written(content: HtmlContent): string {
  if (content instanceof Html) return content.text
  if (Array.isArray(content)) return content.map(written).join('')
  return content === false ? '' : esc(content)
}

/** A template whose values are escaped, unless they are markup themselves. Lists are joined without a separator. */
export const html = (parts: TemplateStringsArray, ...values: HtmlContent[]): Html =>
  new Html(parts.reduce((text, part, at) => text + written(values[at - 1]) + part))

/** Markup that was not made by `html`: style sheets and drawings of the app itself. */
export const trustedHtml = (text: string): Html => new Html(text)

/** Each line of a text as a paragraph. */
export const para = (text: string | undefined): Html[] =>
  (text ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => html`<p>${line}</p>`)

/** "WHEN: …" */
export const labelled = (label: string, text: string): string => joinWithColon(label, tg(text))
