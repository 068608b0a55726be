import { type Html, type HtmlContent, html, para } from './html'

/** A titled panel on a card; undefined if it has no contents. */
export const panel = (title: string, contents: readonly Html[], kind = 'panel'): Html | undefined =>
  contents.length
    ? html`
<div class="${kind}"><div class="ph">${title}</div>${contents}</div>`
    : undefined

export const row = (label: HtmlContent, text: string | undefined): Html =>
  html`<div class="row"><span class="rn">${label}</span>${text && html`<span class="rt">${text}</span>`}</div>`

export const tagSpan = (tag: string): Html => html` <span class="tag">${tag}</span>`

/** A rule's text below its name. */
export const ruleBlock = (name: string, tag: string, text?: string): Html =>
  html`<div class="ab"><div class="an">${name}${tag && tagSpan(tag)}</div>${para(text)}</div>`
