// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Factions } from '@/theme/factionThemes'
import { FactionThemeProvider, type ThemeState, useFactionTheme } from '@/theme/ThemeProvider'
import { FactionCard } from './FactionCard'
import { OwnPicturesContext } from './factionArt'

let root: Root
/**
 * Filled by `Reader` on each render, so that the test can change the appearance from outside the
 * component tree.
 */
let theme: ThemeState
const asked: unknown[] = []
const pressed = vi.fn()

const Reader = () => {
  theme = useFactionTheme()
  return null
}
/**
 * Looks the card up anew on each call, because switching art off replaces the tile with a
 * different component and thus a new element.
 */
const card = () => document.querySelector<HTMLElement>('[role=button]')

beforeEach(() => {
  // Tells React that updates are wrapped in `act`; otherwise it logs warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => act(async () => root.unmount()))

test('a dimmed card still responds to a press, and a card with a given image doesn’t look one up', async () => {
  await act(async () =>
    root.render(
      <OwnPicturesContext
        value={{
          ArtButton: () => null,
          usePicture: (key) => {
            asked.push(key)
            return undefined
          },
        }}
      >
        <FactionThemeProvider>
          <Reader />
          <FactionCard
            faction={Factions.orks!}
            image={{ uri: 'own.png' }}
            dimmed
            width={100}
            onPress={pressed}
          />
        </FactionThemeProvider>
      </OwnPicturesContext>,
    ),
  )
  // The set ignores how often the card rendered. The lookup hook still runs, but only with
  // undefined in place of the faction's id; a call with an id would fail here.
  expect(new Set(asked)).toEqual(new Set([undefined]))
  expect(document.body.innerHTML).toContain('own.png')
  await act(async () => card()?.click())
  expect(pressed).toHaveBeenCalledOnce()

  // With art off, the card is a plain row without a picture, which fills the width on a phone.
  await act(async () => void theme.setArtOn(false))
  expect(document.body.innerHTML).not.toContain('own.png')
  // The card was given a width of 100, which a row uses only on tablets.
  expect(card() && getComputedStyle(card()!).width).toBe('100%')
})
