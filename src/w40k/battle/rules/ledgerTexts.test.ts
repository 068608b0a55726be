/*
 * Checks that a reason starting with "Used: " looks up its name as a rule, also beneath an "Undo:
 * ". Catalog and content are shared by the whole module, so they are reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import type { CpLogEntry } from '../records'
import { cpEntryText } from './ledgerTexts'

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('the log translates the name of a used rule as a rule, even if a unit has the same name', () => {
  installCatalog('fr', new Map())
  installContent({ t: { [contentKey('Overlord')]: 'Tétrarque', [contentKey('rule::Overlord')]: 'Suzerain' } })
  const texts = ['Used: Overlord', 'Undo: Used: Overlord'].map((reason) =>
    cpEntryText({ reason } as CpLogEntry),
  )
  expect(texts).toEqual(['Used: Suzerain', 'Undo: Used: Suzerain'])
})
