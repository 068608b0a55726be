import { expect, test } from 'vitest'
import { createHostStack } from './hostStack'

test('a question goes to the component that shows questions on the page in front, and nowhere if that page has none', () => {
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
