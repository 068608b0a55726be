/*
 * Browser tests of the 10th edition, whose data the app downloads separately: building, playing,
 * sharing and saving lists with it, also while the app is set to the 11th. The tests control the
 * download by intercepting requests for the data: they abort them to take a device offline, remove
 * the route to bring it back, or answer with data of their own. Devices are prepared by seeding
 * their storage before the first page opens. Where a download is made to fail on purpose, the
 * collected errors are emptied or checked at a chosen moment, so that only unexpected ones fail a
 * test.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import type { Datasheet, Edition } from '../src/w40k/data/records'
import { archiveRoster } from '../src/w40k/lists/archive'
import { entry, list } from '../src/w40k/lists/testing'
import {
  button,
  FIRST_START_DONE,
  SAVED_LISTS_KEY,
  scrollUntilRendered,
  startServerAndBrowser,
} from './harness'

const product = startServerAndBrowser({ pagesAhead: true })

/** Together 1975 points, and 2000 with the Enhancement. */
const ARMY = [
  'Warboss',
  'Boyz',
  'Boyz',
  'Boyz',
  'Battlewagon',
  'Battlewagon',
  'Deff Dread',
  'Gorkanaut',
  'Kill Rig',
  'Stompa',
]
/**
 * Covers both the manifest and the data file it points to, so one route is enough to cut off or
 * replace the whole download.
 */
const DATA = '**/data/**'
const SERVED = join(import.meta.dirname, '../server/files/data/10e.json')

test('the 10th edition is downloaded once; a list of 2000 points can be built with it, and its datasheets open offline', async () => {
  const { page, context, open, shot, errors } = await product.device()
  page.setDefaultTimeout(30_000)
  // The route is set on the context, so it holds for all pages of the device until it is removed
  // with unroute.
  const offline = () => context.route(DATA, (route) => route.abort())

  await offline()
  await open()
  await page.getByText('Choose Your Game System').waitFor()
  await button(page, 'Switch to 10th Edition').last().click()
  await button(page, 'Continue').click()
  await page.getByText('Datasheets Unavailable').waitFor()
  await page.getByText('Check your connection').waitFor()
  await shot('tenth/unavailable')
  await button(page, 'Back to 11th Edition').click()
  await page.getByText('Forge New List').waitFor()
  await button(page, 'Switch to 10th Edition').last().click()
  await page.getByText('Datasheets Unavailable').waitFor()
  await context.unroute(DATA)
  // Aborted requests can leave errors behind. The array is emptied in place because the device
  // goes on adding to this same one, and the check further down should only see what happens from
  // here on.
  errors.length = 0
  await button(page, 'Try Again').click()
  await page.getByText('Forge New List').waitFor()

  await page.getByRole('tab', { name: /^Lists/ }).click()
  await button(page, 'New List').click()
  await page.getByLabel('List name').fill('Old Waaagh')
  await page.getByText('2000', { exact: true }).click()
  await button(page, 'Orks').click()
  await page.getByText('10e · 2000 pts').waitFor()
  await button(page, 'Create List').click()
  await button(page, '+ ADD UNIT').click()
  await button(page, 'Add Warboss').waitFor()
  for (const name of ARMY) {
    await scrollUntilRendered(button(page, `Add ${name}`))
    await button(page, `Add ${name}`).click()
    // Rows outside the viewport are rendered again after each added unit.
    await page.waitForTimeout(200)
  }
  await shot('tenth/catalog')
  await button(page, 'Back').last().click()
  await page.getByText(`Units · ${ARMY.length}`).waitFor()
  await page.getByRole('checkbox', { name: /^War Horde/ }).click()
  await button(page, 'Warboss').click()
  await page.getByRole('switch', { name: 'Set as Warlord' }).click()
  // The army has three units of Boyz, so the row offering to attach is narrowed down by its text
  // and the first match is taken. The Warboss and that unit then make the 2 attached units awaited
  // below.
  await page
    .getByTestId(/^unit-/)
    .filter({ hasText: 'Attach to Unit' })
    .getByText('Boyz', { exact: true })
    .first()
    .click()
  await page.getByText('Attached Units · 2').waitFor()
  await shot('tenth/attached')
  // The Enhancement supplies the last 25 points: 1975 + 25 = 2000. That is exactly the limit, so
  // no issue may be reported.
  await button(page, /Follow Me Ladz/).click()
  await expect.poll(() => page.getByTestId('points-used').textContent()).toBe('2000')
  await expect.poll(() => page.getByTestId('issues').count()).toBe(0)
  // The edition has no Force Dispositions to choose from.
  expect(await page.getByText('Force Disposition').count()).toBe(0)
  expect(errors).toEqual([])

  // From here a second download would fail, so the datasheets have to come from what the device
  // has stored. Errors are checked before this point, as aborted requests could add some.
  await offline()
  await page.waitForTimeout(500)
  await open('/datasheets')
  await page.getByText('Core Stratagems').click()
  await page.getByText('Grenade', { exact: true }).waitFor()
  await shot('tenth/sheets')
  await page.getByText('Deff Dread', { exact: true }).first().click()
  await page.getByText('Piston-driven Brutality').first().waitFor()
  await shot('tenth/datasheet')
})

/** Each screen gets its own device, since windows of one device share the downloaded data. */
test.each(['datasheet', 'editor'])(
  'if a data update drops a unit, the open %s doesn’t crash',
  async (screen) => {
    const { page, context, open, seed, shot, errors } = await product.device()
    const edition: Edition = JSON.parse(readFileSync(SERVED, 'utf8'))
    const orks = edition.factions.find(({ id }) => id === 'orks')!
    // Cuts the edition down to the Orks with the given units. The two versions built from it
    // differ only in the Deff Dread.
    const pack = (units: Datasheet[]) => JSON.stringify({ ...edition, factions: [{ ...orks, units }] })
    const older = pack(orks.units)
    const newer = pack(orks.units.filter(({ id }) => id !== 'deff-dread'))
    // Has to be the hash of exactly the text that is served as the new data, as the manifest
    // announces it. The seeded hash 'older' differs from it, which makes the stored data out of
    // date.
    const sha256 = createHash('sha256').update(newer).digest('hex')

    const units = [
      entry('a', { unitId: 'deff-dread', name: 'Deff Dread', points: 120 }),
      entry('b', { unitId: 'boyz', name: 'Boyz', points: 80 }),
    ]
    await seed({
      ...FIRST_START_DONE,
      'quorvel.gameSystem.v1': 'w40k-10e',
      'file:tenth-data.json': older,
      'file:tenth-meta.json': JSON.stringify({ sha256: 'older' }),
      [SAVED_LISTS_KEY]: JSON.stringify([list(units, { id: 'old', name: 'Old', edition: '10e' })]),
      'quorvel.activeRoster.v1:anon@10e': 'old',
    })
    // The empty function only satisfies the compiler. A promise runs its callback at once, so
    // `release` is already the real one when the route is set up.
    let release = () => {}
    const released = new Promise<void>((resolve) => {
      release = resolve
    })
    // Holds back manifest and data alike until release() is called. The screen can thus open with
    // the old data first, and the update arrives while it is in use.
    await context.route(DATA, async (route) => {
      await released
      const isManifest = route.request().url().includes('manifest')
      const manifest = JSON.stringify({ schemaVersion: 1, url: '/data/10e.json', sha256 })
      await route.fulfill({ body: isManifest ? manifest : newer })
    })
    const isEditor = screen === 'editor'
    await open(isEditor ? '/roster/old' : '/unit/deff-dread?faction=orks&edition=10e&roster=old&uid=a')
    if (isEditor) await button(page, 'Deff Dread').click()
    // This text of the Deff Dread proves that the old data is on screen. Releasing the update
    // earlier could let the new data load first, and nothing would be dropped from an open screen.
    await page.getByText('Piston-driven Brutality').first().waitFor()

    release()
    // Whether the app has noticed that the new data lacks the Deff Dread. The list editor only switches to new data at
    // a tap, so tap first.
    const isGone = async () => {
      if (isEditor) await button(page, 'Boyz').click()
      return page.getByText(isEditor ? 'Other · 1' : 'This datasheet could not be found.').count()
    }
    // Each attempt in the editor taps again, so the switch is noticed whenever the new data
    // arrives. The one unit then listed under Other is the Deff Dread, which has lost its
    // datasheet.
    await expect.poll(isGone, { interval: 1000, timeout: 60_000 }).toBe(1)
    await shot(`tenth/gone-${screen}`)
    expect(errors).toEqual([])
  },
)

test('a 10th edition list can be played by its own rules while the app is set to the 11th edition', async () => {
  const { page, open, seed, shot, errors } = await product.device()
  const units = [
    entry('a', { unitId: 'warboss', name: 'Warboss', points: 75, warlord: true, attachedToUid: 'b' }),
    entry('b', { unitId: 'boyz', name: 'Boyz', points: 80 }),
    entry('c', { unitId: 'deff-dread', name: 'Deff Dread', points: 120 }),
  ]
  const old = list(units, { id: 'old', name: 'Old', edition: '10e', detachmentNames: ['War Horde'] })
  // No game system is seeded, so the edition has to come from the list itself.
  await seed({ ...FIRST_START_DONE, [SAVED_LISTS_KEY]: JSON.stringify([old]) })
  await open('/battle/start')
  await button(page, 'SHOW ALL').click()
  await page.getByText('Select a list').click()
  await page.getByRole('button', { name: /^Old/ }).click()
  await page.getByText('The app has no mission cards for this edition.').waitFor()
  await page.getByLabel('Opponent Name').fill('Ann')
  await page.getByText('Select opponent faction').click()
  await page.getByText('Necrons', { exact: true }).click()
  await page.getByText('Select detachment(s)').click()
  await page.getByText('Awakened Dynasty').click()
  await page.keyboard.press('Escape')
  await page.getByText('Opponent Detachment(s)').waitFor({ state: 'detached' })
  // all() takes the radios present at that moment without waiting, so the detachment picker has to
  // be closed first. 'You' is chosen for each question that offers it.
  for (const choice of await page.getByRole('radio', { name: 'You', exact: true }).all()) await choice.click()
  await shot('tenth/setup')
  await page.getByTestId('begin-battle').last().click()
  // The pattern allows one extra character after the hyphen, so the heading matches with or
  // without it.
  await page.getByText(/^Battle-.?shock Tests$/).waitFor()

  await button(page, /^Secondary Points: score/)
    .first()
    .click()
  await button(page, 'VP up').click()
  await button(page, 'Done').click()
  await page.getByText('+1 VP').waitFor()
  await shot('tenth/battle')

  await page.waitForTimeout(500)
  await open('/battle/round/1')
  await page.getByText('Mob Rule', { exact: true }).waitFor()
  await page.getByText('Stratagems', { exact: true }).first().click()
  await page.getByText('Tank Shock', { exact: true }).waitFor()
  // The absence is only checked after Tank Shock has appeared, because count() would also be 0
  // while the stratagems are still loading.
  expect(await page.getByText('Crushing Impact', { exact: true }).count()).toBe(0)
  expect(errors).toEqual([])
})

test('a list of the 10th edition opens with its datasheets while the app shows the 11th', async () => {
  const { page, context, open, seed, errors } = await product.device()
  const units = [entry('a', { unitId: 'deff-dread', name: 'Deff Dread', points: 120 })]
  await seed({
    ...FIRST_START_DONE,
    [SAVED_LISTS_KEY]: JSON.stringify([list(units, { id: 'old', edition: '10e' })]),
  })
  await context.route(DATA, (route) => route.abort())
  await open('/roster/old')
  await page.getByText('Datasheets Unavailable').waitFor()
  await button(page, 'Back').click()
  await page.getByText('Forge New List').waitFor()
  await context.unroute(DATA)
  errors.length = 0
  // The page for adding units is opened directly, so it has to get the 10th edition's data by
  // itself, without a visit to the list first.
  await open('/roster/add?id=old')
  await button(page, 'Add Warboss').waitFor()
  await open('/roster/old')
  await button(page, 'Deff Dread').click()
  await page.getByText('Piston-driven Brutality').first().waitFor()
  expect(errors).toEqual([])
})

test('a new visitor can open a link to a list of the 10th edition, is told which units are missing, and finds the list at the HQ', async () => {
  const { page, context, open, shot } = await product.device()
  // The link carries ids but no names. The data has no 'old-gargant', so the name 'Old Gargant'
  // awaited below can only be made from the id.
  const units = ['deff-dread', 'old-gargant'].map((i) => ({ i, t: 0 }))
  const old = JSON.stringify({ n: 'Old Waaagh', f: 'orks', e: '10e', u: units })
  // A share code is the prefix QVR1 followed by the JSON, compressed as raw deflate and written in
  // base64. Base64 can contain +, / and =, so the code is escaped when it is put into the address.
  const code = `QVR1${deflateRawSync(old).toString('base64')}`
  await context.route(DATA, (route) => route.abort())
  await open(`/builder/#/pretty?c=${encodeURIComponent(code)}`)
  await button(page, 'Try Again').waitFor()
  await context.unroute(DATA)
  await button(page, 'Try Again').click()
  await button(page, 'Import This List').click()
  await page.waitForURL(/\/roster\//)
  await page.getByText('Old Gargant').last().waitFor()
  await shot('tenth/missing')
  await button(page, 'OK').click()
  await button(page, 'Deff Dread').waitFor()
  await open('/')
  await page.getByText('Old Waaagh').first().waitFor()
})

test('the list of a 10th edition game can be saved, and the opponent’s list added', async () => {
  const { page, open, seed, shot, errors } = await product.device()
  const units = [entry('a', { unitId: 'deff-dread', name: 'Deff Dread', points: 120 })]
  const played = archiveRoster(list(units, { name: 'Old Waaagh', edition: '10e' }), 120)
  // The game itself names no edition; only the archived list in myList says '10e'.
  const game = {
    id: 'b',
    date: '2025-03-07',
    createdAt: '2025-03-07T12:00:00.000Z',
    updatedAt: '2025-03-07T12:00:00.000Z',
    opponentName: 'Ana',
    opponentFactionId: 'orks',
    rosterName: 'Old Waaagh',
    myFactionId: 'orks',
    myList: played,
    primaryMission: '',
    secondaryMission: '',
    result: 'win',
    myScore: 75,
    opponentScore: 60,
    pointsLimit: 2000,
  }
  await seed({ ...FIRST_START_DONE, 'quorvel.battles.v1:anon': JSON.stringify([game]) })
  await open('/battle/b')
  await button(page, 'Open the list: Old Waaagh').click()
  // The characteristics appear once the datasheets have loaded.
  await page.getByTestId('army-sheet').getByText('T9').waitFor()
  await shot('tenth/played')
  await button(page, 'Save as a New List').click()
  await page.waitForURL(/\/roster\//)
  await button(page, 'OK').click()
  await button(page, 'Deff Dread').waitFor()

  // Returns from the newly saved list to the game, where the opponent's list is still to be added.
  await page.goBack()
  await button(page, 'Add Their List').click()
  await page
    .getByRole('textbox', { name: 'Their Army List' })
    .fill('Theirs (200 points)\n\nOrks\nWar Horde\nStrike Force (2000 points)\n\nDeff Dread (120 points)')
  await button(page, 'Add to This Game').click()
  // The pasted list is called 'Theirs', but the button goes by the opponent's name in the game.
  await button(page, 'Open the list: Ana').waitFor()
  expect(errors).toEqual([])
})
