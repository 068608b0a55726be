// @vitest-environment happy-dom
import { act, memo } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MemoryStore } from '@/platform/testing/memoryStore'
import type { ThemeState } from './ThemeProvider'

/**
 * Keys under which the tests plant and check stored texts. A test that sets one before the first
 * render acts as a start with saved preferences; one set later is only seen after a reload.
 */
const THEME_KEY = 'quorvel.prefs.theme'
const MODE_KEY = 'quorvel.prefs.mode'
const LOOK_KEY = 'quorvel.prefs.look'
const ART_KEY = 'quorvel.prefs.art'

/** Loads all modules again, so that each test begins like a new start of the app. */
async function load() {
  // The reset comes before the imports, which then share one new set of modules. The `storage`
  // returned here is therefore the one that the freshly loaded provider reads, not one left from
  // the previous test.
  vi.resetModules()
  const { storage } = await import('@/platform/storage')
  const { Palette, themedSheet } = await import('./tokens')
  return {
    ...(await import('./ThemeProvider')),
    ...(await import('./banners')),
    ...(await import('./factionThemes')),
    ...(await import('@/prefs/pref')),
    storage: storage as MemoryStore,
    styles: themedSheet(() => ({ box: { color: Palette.text } })),
  }
}
/**
 * Replaced before each test. The components below are defined once but look up `app` while
 * rendering, so they use the current modules.
 */
let app: Awaited<ReturnType<typeof load>>
let storage: MemoryStore
let root: Root
let theme: ThemeState
let inner: ThemeState
let order: string[] = []
let drawn: { colour: string; art: boolean; redraws: number }

/**
 * Not memoized, so each `open` runs it again and `theme` holds the newest value, even if the
 * provider hands out the same object.
 */
function Reader() {
  theme = app.useFactionTheme()
  return null
}

function InnerReader() {
  inner = app.useFactionTheme()
  return null
}

/** A component that subscribes to the appearance (mode, look, art setting), but not to the faction or the text size. */
const Painted = memo(() => {
  // Without props, the memoized component ignores renders of its parent. Only this subscription
  // can raise `redraws`, which makes the count usable as evidence.
  app.useThemeRepaint()
  drawn = {
    colour: app.styles.box.color,
    art: !!app.getFactionBanner('orks'),
    redraws: (drawn?.redraws ?? 0) + 1,
  }
  return null
})

const Named = memo(({ name }: { name: string }) => {
  // Records the sequence in which pages render, along with the mode each one saw.
  order.push(`${name} ${app.useFactionTheme().mode}`)
  return null
})

let page: { wear: ReturnType<typeof app.useSetCoveredPageTheme>; theme: ThemeState; draws: number }
const PageReader = memo(() => {
  // `draws` isn't reset between tests, so compare it with an earlier reading rather than with a
  // fixed number.
  page = { wear: app.useSetCoveredPageTheme(), theme: app.useFactionTheme(), draws: (page?.draws ?? 0) + 1 }
  return null
})

/**
 * Awaiting `act` lets the preferences be read before the test goes on. A second call updates the
 * mounted tree instead of starting the app anew.
 */
const open = (faction?: string, colour?: string) =>
  act(async () =>
    root.render(
      <app.FactionThemeProvider faction={faction} colour={colour}>
        <Reader />
        <Painted />
      </app.FactionThemeProvider>,
    ),
  )

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  app = await load()
  storage = app.storage
  // The count must restart at 0, because a test below expects exactly one draw.
  drawn = { colour: '', art: false, redraws: 0 }
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  vi.useRealTimers()
})

test.each([
  ['an older black mode is the minimalist look', { [MODE_KEY]: 'black' }, 'minimalist', 'dark', 'minimalist'],
  [
    'an older black mode does not replace a stored look',
    { [MODE_KEY]: 'black', [LOOK_KEY]: 'default' },
    'default',
    'dark',
    'default',
  ],
  ['the classic look is the default one', { [LOOK_KEY]: 'classic' }, 'default', undefined, 'classic'],
])(
  'an appearance stored by an earlier version is still understood: %s',
  async (_, stored, look, storedMode, storedLook) => {
    // Has to happen before `open`, since the preferences are read when the provider starts.
    for (const [key, value] of Object.entries(stored)) storage.texts.set(key, value)
    await open()
    expect(theme.look).toBe(look)
    // In the first row, "black" is rewritten as mode "dark" plus look "minimalist". In the last,
    // "classic" is understood as the default look but its stored text stays as it was.
    expect([storage.texts.get(MODE_KEY), storage.texts.get(LOOK_KEY)]).toEqual([storedMode, storedLook])
  },
)

test('no screen is drawn before the preferences are read, and a failed read still opens the app', async () => {
  let answer = () => {}
  vi.spyOn(storage, 'getMany').mockImplementationOnce(async (keys) => {
    // Hands the resolver to the test, so the read stays pending until `answer` is called.
    await new Promise<void>((resolve) => (answer = resolve))
    return keys.map((key) => (key === MODE_KEY ? 'light' : null))
  })
  await open()
  expect(drawn.redraws).toBe(0)
  await act(async () => answer())
  // One draw, already in light colours: the screen never appeared with default colours first. The
  // art setting was read as null, which counts as on.
  expect(drawn).toEqual({ colour: '#0D1420', art: true, redraws: 1 })

  await act(async () => root.unmount())
  app = await load()
  // `load` made a new store, so the failure is set on `app.storage`; the outer `storage` still
  // points to the previous one.
  app.storage.fail = true
  root = createRoot(document.body)
  await open()
  expect(theme.mode).toBe('dark')
})

test('a component that only reads the appearance follows mode, look and art setting, and doesn’t re-render for another faction or text size', async () => {
  await open('orks')
  await act(async () => void theme.setModePref('light'))
  expect(drawn.colour).toBe('#0D1420')
  await act(async () => void theme.setArtOn(false))
  expect(drawn.art).toBe(false)
  await act(async () => void theme.setLookPref('minimalist'))
  expect(drawn.colour).toBe('#0B0B0C')
  expect([MODE_KEY, ART_KEY, LOOK_KEY].map((key) => storage.texts.get(key))).toEqual([
    'light',
    'off',
    'minimalist',
  ])

  const { redraws } = drawn
  await open('necrons')
  // Shows that the new faction did arrive, so an unchanged `redraws` isn't just the result of
  // nothing having happened.
  expect(theme.contextFaction.id).toBe('necrons')
  await act(async () => void theme.setTextScale('largest'))
  expect(drawn.redraws).toBe(redraws)
})

test('an edit that changes neither faction nor colour keeps the same theme object', async () => {
  storage.texts.set(MODE_KEY, 'light')
  await open('orks', '#123456')
  const before = theme
  await open('orks', '#123456')
  expect(theme).toBe(before)
  await open('orks', '#654321')
  expect(theme.contextFaction.accent).toBe('#654321')
})

test('a pinned theme takes precedence over the list’s faction, unless its name is unknown', async () => {
  storage.texts.set(THEME_KEY, 'space-marines')
  await open('orks')
  expect([theme.faction.id, theme.contextFaction.id]).toEqual(['space-marines', 'orks'])

  // Fake timers must be in place before the theme changes, because the delayed write starts its
  // timer then.
  vi.useFakeTimers()
  // "constructor" is a name that every plain object inherits, so a careless lookup would find it.
  // It has to count as unknown, which leaves the list's faction in force.
  for (const pref of ['custom:#37c6e8', 'default', 'constructor']) act(() => theme.setThemePref(pref))
  expect(theme.faction.id).toBe('orks')
  const writes = storage.writes
  await act(async () => void (await vi.advanceTimersByTimeAsync(300)))
  // Three quick changes end in a single write, and the unknown name is stored as "auto".
  expect([storage.texts.get(THEME_KEY), storage.writes - writes]).toEqual(['auto', 1])
})

test('appearance settings from the account apply, except those that the player changes while they are read', async () => {
  await open()
  storage.texts.set(ART_KEY, 'off')
  storage.texts.set(LOOK_KEY, 'minimalist')
  await act(async () => {
    // Deliberately not awaited: the look has to change while the read is still under way.
    void app.reloadAndSavePrefs([ART_KEY])
    void theme.setLookPref('default')
  })
  expect([theme.artOn, theme.look]).toEqual([false, 'default'])

  // The theme is written a little later: a read in between must not bring the old one back.
  act(() => theme.setThemePref('orks'))
  await act(async () => void (await app.reloadAndSavePrefs([THEME_KEY])))
  expect(theme.themePref).toBe('orks')
})

test('an accent scope changes the accent of its own content only', async () => {
  const scope = (accent: string, bright?: string) =>
    act(async () =>
      root.render(
        <app.FactionThemeProvider>
          <Reader />
          <app.AccentScope accent={accent} bright={bright}>
            <InnerReader />
          </app.AccentScope>
        </app.FactionThemeProvider>,
      ),
    )
  storage.texts.set(MODE_KEY, 'light')
  await scope('#E23B3B')
  // The soft and glow colours are derived from the new accent: E2, 3B, 3B in hex is 226, 59, 59.
  // The id stays that of the surrounding theme.
  expect(inner.faction).toMatchObject({
    id: 'default',
    accent: '#E23B3B',
    accentSoft: 'rgba(226, 59, 59, 0.13)',
    glow: 'rgba(226, 59, 59, 0.3)',
  })
  await scope(theme.faction.accent, theme.faction.accentBright)
  // With the accents already in force, the scope passes on the very same object instead of an
  // equal copy.
  expect(inner).toBe(theme)
})

test('a covered page re-renders after the one in front', async () => {
  await act(async () =>
    root.render(
      <app.FactionThemeProvider>
        <Reader />
        {['covered', 'front'].map((name) => (
          <app.ThemeOfPage key={name} covered={name === 'covered'}>
            <Named name={name} />
          </app.ThemeOfPage>
        ))}
      </app.FactionThemeProvider>,
    ),
  )
  // Drops the entries of the first render, so that only the change of mode is recorded.
  order = []
  await act(async () => void theme.setModePref('light'))
  // The covered page comes first in the tree, so tree order alone would give the opposite result.
  expect(order).toEqual(['front light', 'covered light'])
})

test('a page rendered in advance already has its own colours, and doesn’t re-render when it opens', async () => {
  const show = (covered: boolean) =>
    act(async () =>
      root.render(
        <app.FactionThemeProvider>
          <Reader />
          <app.ThemeOfPage covered={covered}>
            <PageReader />
          </app.ThemeOfPage>
        </app.FactionThemeProvider>,
      ),
    )
  storage.texts.set(MODE_KEY, 'light')
  await show(true)
  await act(async () => page.wear(app.listTheme('orks')))
  expect([page.theme.faction.id, theme.faction.id]).toEqual(['orks', 'default'])
  // Counted after the page has put on its colours, so only renders caused by opening it would
  // show.
  const { draws } = page
  await show(false)
  await act(async () => page.theme.setFaction('orks'))
  expect([theme.faction.id, page.draws]).toEqual(['orks', draws])
  // Once uncovered, the page follows the shared faction again rather than keeping the theme it was
  // given in advance.
  await act(async () => page.theme.setFaction('necrons'))
  expect(page.theme.faction.id).toBe('necrons')
})
