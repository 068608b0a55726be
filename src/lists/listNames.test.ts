/*
 * Checks that names for copies skip the taken ones, counting up from 2, and that new ids match a
 * pattern.
 */
import { expect, test } from 'vitest'
import { genId } from '@/basics/ids'
import { copyName } from './listNames'

test('a copy gets the next free name, and new ids have the expected format', () => {
  expect(copyName('Alpha', ['Alpha'])).toBe('Alpha (copy)')
  expect(copyName('Alpha', ['Alpha (copy)', 'Alpha (copy 2)'])).toBe('Alpha (copy 3)')
  expect(genId()).toMatch(/^[0-9a-z]+-[0-9a-z]{6}$/)
})
