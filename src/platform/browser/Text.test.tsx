// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import Text from './Text'

/** Replaces the texts as a browser does when it translates a page. */
function translate(place: Element) {
  const words = document.createTreeWalker(place, NodeFilter.SHOW_TEXT)
  const found: Node[] = []
  while (words.nextNode()) found.push(words.currentNode)
  for (const text of found) {
    const translated = document.createElement('font')
    translated.textContent = text.nodeValue!.toUpperCase()
    text.parentNode!.replaceChild(translated, text)
  }
}

test('on a page translated by the browser, texts with several parts still update', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const shows = async (children: ReactNode, text: string) => {
    await act(async () => root.render(<Text>{children}</Text>))
    expect(place.textContent!.toLowerCase()).toBe(text)
    translate(place)
  }
  const row = (points: number, isWarlord: boolean, most: string | false) => [
    [points, ' pts'],
    isWarlord && <Text key="warlord"> Warlord</Text>,
    most,
  ]
  await shows(row(95, false, ' max'), '95 pts max')
  await shows(row(100, false, false), '100 pts')
  await shows(row(100, true, ' max'), '100 pts warlord max')
  await shows(row(105, true, false), '105 pts warlord')
  await shows(row(110, false, ' max'), '110 pts max')
  await act(async () => root.unmount())
})
