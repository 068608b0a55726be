/*
 * Checks that the opponent's accent can be told from the player's, first for the pairings of
 * factions in both palette modes, then for hand-picked cases. `opponentAccentOnPage` depends on
 * the global palette mode, so the mode is set before a colour is worked out and put back after
 * each test.
 */
import { afterEach, expect, test } from 'vitest'
import { DEFAULT_FACTION, FactionList, themeForMode } from '@/theme/factionThemes'
import { accentsTooClose } from '@/theme/opponentAccent'
import { Palette, setPaletteMode } from '@/theme/tokens'
import { myShareAccent, opponentAccentOnPage } from './sideAccents'
import { army } from './testing'

afterEach(() => setPaletteMode('dark'))

const accentOf = (id: string) => FactionList.find((theme) => theme.id === id)!.accent

test.each(['dark', 'light'] as const)(
  'the two sides have clearly different colours, whatever they play: %s',
  (mode) => {
    setPaletteMode(mode)
    // Collects the names of failing pairings, so that one run lists them together.
    const alike = [...FactionList, DEFAULT_FACTION].flatMap((theme) => {
      const mine = themeForMode(theme, mode).accent
      // The added `undefined` is an opponent without a faction, who is shown in the grey fallback.
      return [...FactionList.map(({ id }) => id), undefined].flatMap((opponentFactionId) => {
        const { accent } = opponentAccentOnPage({ opponentFactionId }, mine, Palette.textSecondary)
        return accentsTooClose(mine, accent) ? [`${theme.id} - ${opponentFactionId}`] : []
      })
    })
    expect(alike).toEqual([])
  },
)

test('an opponent’s own colour is kept unless it is too close to mine', () => {
  const shown = (mine: string, opponentFactionId?: string, accent?: string) =>
    opponentAccentOnPage(
      { opponentFactionId, opponentArmy: { ...army('orks', []), accent } },
      mine,
      Palette.textSecondary,
    )
  const red = accentOf('blood-angels')
  const green = accentOf('orks')
  expect(shown(red, 'orks')).toMatchObject({ accent: green, separated: false })
  // The sent accent wins over the faction's, whatever its letter case, and gets its bright shade
  // although none was sent.
  expect(shown(red, 'blood-angels', green.toLowerCase())).toMatchObject({ accent: green, bright: '#97D653' })
  expect(shown(red, 'blood-angels').separated).toBe(true)
  expect(shown(red)).toMatchObject({ accent: Palette.textSecondary, separated: false })
  expect(shown(Palette.textSecondary).separated).toBe(true)
  expect([myShareAccent('auto', 'orks'), myShareAccent('custom:red'), myShareAccent(undefined)]).toEqual([
    green,
    undefined,
    undefined,
  ])
})
