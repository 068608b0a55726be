import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import type { CpLogEntry } from '../records'
import { cpEntryText } from './ledgerTexts'

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('a used rule has its own name in the log, also where a unit is called the same', () => {
  installCatalog('fr', new Map())
  installContent({ t: { [contentKey('Overlord')]: 'Tétrarque', [contentKey('rule::Overlord')]: 'Suzerain' } })
  const texts = ['Used: Overlord', 'Undo: Used: Overlord'].map((reason) =>
    cpEntryText({ reason } as CpLogEntry),
  )
  expect(texts).toEqual(['Used: Suzerain', 'Undo: Used: Suzerain'])
})
