/*
 * Checks which typed texts become web addresses: those with http or https only lose outer spaces,
 * bare domains gain https, and other texts give undefined.
 */
import { expect, test } from 'vitest'
import { webLink } from './webLink'

test.each([
  [' https://dojo.org/a?b ', 'https://dojo.org/a?b'],
  ['HTTP://dojo.org', 'HTTP://dojo.org'],
  ['www.dojo.org', 'https://www.dojo.org'],
  ['discord.gg/abc', 'https://discord.gg/abc'],
  ['javascript:alert(1)', undefined],
  ['intent://scan/#Intent;end', undefined],
  ['kim@dojo.org', undefined],
  ['on Mondays', undefined],
  [undefined, undefined],
])('a link typed as "%s" leads to %s', (typed, address) => {
  expect(webLink(typed)).toBe(address)
})
