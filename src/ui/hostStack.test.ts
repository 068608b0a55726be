import { expect, test } from 'vitest'
import { createHostStack } from './hostStack'

test('a request goes to the page in front, and to nobody if that page has no host', () => {
  const pages = { below: true, above: false }
  const page = (name: keyof typeof pages) => ({ isFocused: () => pages[name], addListener: () => () => {} })
  const hosts = createHostStack<string>()
  expect(hosts.top()).toBeUndefined()
  hosts.follow('below', page('below'))
  const leave = hosts.follow('above', page('above'))
  expect(hosts.top()).toBe('below')

  Object.assign(pages, { below: false, above: true })
  expect(hosts.top()).toBe('above')
  leave()
  expect(hosts.top()).toBeUndefined()
})
