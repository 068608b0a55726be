import { escapedForMarkup } from '@/basics/markup'
import { tg } from '@/i18n/content'
import { joinWithColon } from '@/i18n/tr'

/** Markup of a printed document. Only `html`, which escapes all texts, and `trustedHtml` create it. */
export class Html {
  constructor(readonly text: string) {}
}

export type HtmlContent = Html | string | number | false | null | undefined | readonly HtmlContent[]

/** Escapes a value for use in a document's text, or in an attribute with double quotes. */
export const esc = (value: unknown): string => escapedForMarkup(`${value ?? ''}`)

function written(content: HtmlContent): string {
  if (content instanceof Html) return content.text
  if (Array.isArray(content)) return content.map(written).join('')
  return content === false ? '' : esc(content)
}

/** Template tag that escapes its values, unless they are markup themselves. Lists are joined without a separator. */
export const html = (parts: TemplateStringsArray, ...values: HtmlContent[]): Html =>
  new Html(parts.reduce((text, part, at) => text + written(values[at - 1]) + part))

/** Wraps markup that needs no escaping, such as the app's own style sheets and drawings. */
export const trustedHtml = (text: string): Html => new Html(text)

/** Turns each line of a text into a paragraph. */
export const para = (text: string | undefined): Html[] =>
  (text ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => html`<p>${line}</p>`)

/** The label and the text, as in "WHEN: …". */
export const labelled = (label: string, text: string): string => joinWithColon(label, tg(text))
