/*
 * Checks which inserted values are escaped or left out, how text is split into paragraphs, and how
 * a translation changes the colon.
 */
import { expect, test } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { html, labelled, para } from './html'

test('texts inserted into an html template are escaped, but nested html templates are not', () => {
  const name = '<img src=x onerror=1>"&'
  const safe = '&lt;img src=x onerror=1&gt;&quot;&amp;'
  // Zero must be printed, although it is falsy like the `false` and `undefined` beside it.
  expect(html`<p title="${name}">${[name, html`<b>${0}</b>`, false, undefined]}</p>`.text).toBe(
    `<p title="${safe}">${safe}<b>0</b></p>`,
  )
  expect(para(' a\n\nb ').map(({ text }) => text)).toEqual(['<p>a</p>', '<p>b</p>'])
})

test('French has a space before the colon', () => {
  expect(labelled('WHEN', 'Now')).toBe('WHEN: Now')
  installCatalog('fr', new Map([['{name}: {text}', '{name}\u00a0: {text}']]))
  expect(labelled('QUAND', 'Now')).toBe('QUAND\u00a0: Now')
  // Puts English back, so that the French pattern doesn't reach later tests.
  installCatalog('en', new Map())
})
