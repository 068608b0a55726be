/*
 * Checks what becomes of a battle once it has ended: its record in the log, its report, and what
 * can be resumed, renamed, shared, saved or removed from there. The tests put records or a running
 * battle into the storage of a new device through `logOf`, work on the pages, and compare the
 * result with the page or with the stored texts. `battle`, `move` and `RUNNING` supply that data,
 * and its numbers and dates reappear in the expected texts. Seeding comes before the page is
 * opened, so that the app starts with the data in place.
 */
import { expect, test } from 'vitest'
import type { BattleRecord, BattleSession, CpLogEntry } from '../src/w40k/battle/records'
import { archiveRoster } from '../src/w40k/lists/archive'
import { entry, list } from '../src/w40k/lists/testing'
import { createAccount, enterDisplayName, press, signIn, unusedEmailAddress, userId } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { type Device, deviceStorageWithLists, FIRST_START_DONE, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

/**
 * Key of the log while nobody is signed in. With an account, the user's id takes the place of
 * `anon`, as in the last test.
 */
const BATTLES = 'quorvel.battles.v1:anon'
const boyz = entry('u1', { unitId: 'boyz', name: 'Boyz', points: 75 })
const roster = list([boyz], { id: 'r1', name: 'Green Tide', detachmentNames: ['War Horde'] })

/**
 * `at` serves as both id and minute, which keeps the moves distinct and in order: `move(3, …)`
 * becomes `m3` at 10:03. It has to stay below 60 to give a valid time. Fields in `more` win over
 * the defaults.
 */
const move = (at: number, more: Partial<CpLogEntry>): CpLogEntry => ({
  reason: '',
  id: `m${at}`,
  at: `2026-03-07T10:${String(at).padStart(2, '0')}:00.000Z`,
  undone: false,
  side: 'me',
  delta: -1,
  kind: 'stratagem',
  round: 1,
  turn: 'me',
  phase: 'shooting',
  ...more,
})

/**
 * A finished game with the fields it needs and no more. The last test takes the keys of this
 * object as the expected fields of a stored record, so a field added here is expected there too.
 */
const battle = (id: string, more: Partial<BattleRecord> = {}): BattleRecord => ({
  id,
  date: '2026-03-07',
  createdAt: '2026-03-07T12:00:00.000Z',
  updatedAt: '2026-03-07T12:00:00.000Z',
  opponentName: '',
  opponentFactionId: '',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  primaryMission: '',
  secondaryMission: '',
  result: 'win',
  myScore: 75,
  opponentScore: 60,
  pointsLimit: 2000,
  ...more,
})

/**
 * The totals agree with their details: 5 + 10 gives the player's 15 primary points, event `s1` the
 * 5 secondary points, and 0 + 15 the opponent's 15. Keep them in step when changing one. The
 * player leads 20 to 15, which is why ending at the current scores is a victory.
 */
const RUNNING: BattleSession = {
  startedAt: '2026-03-07T10:00:00.000Z',
  tracking: 'manual',
  rosterId: 'r1',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  myDetachments: ['War Horde'],
  myBattleReady: true,
  opponentName: 'Ana',
  opponentFactionId: 'necrons',
  defender: 'opponent',
  terrainLayout: 'B',
  primaryMission: 'Immovable Object',
  round: 2,
  activeTurn: 'me',
  firstTurn: 'me',
  phase: 'command',
  pointsLimit: 2000,
  dismissedTriggers: [],
  me: { primary: 15, secondary: 5, cp: 0 },
  opponent: { primary: 15, secondary: 0, cp: 0 },
  primaryByRound: { me: [5, 10], opponent: [0, 15] },
  secondaryEvents: [
    { id: 's1', side: 'me', name: 'Assassination', roundDrawn: 1, roundScored: 2, points: 5 },
    { id: 's2', side: 'opponent', name: 'Bring It Down', roundDrawn: 1, discarded: true, roundDiscarded: 2 },
  ],
  cpLog: [
    move(1, { reason: 'Stratagem: Grenade' }),
    move(2, { reason: 'Stratagem: Smokescreen', undone: true }),
    move(3, { reason: 'Immovable Object', kind: 'primary', vp: 5, delta: 0, turn: undefined }),
  ],
}

/**
 * The opponent's army as a player would paste it. No opponent faction is set in the record it is
 * added to, so the name Orks on the report and in the log comes from this text.
 */
const PASTED = `Waaagh (85 points)

Orks
War Horde
Strike Force (2000 points)

BATTLELINE

Boyz (85 points)
  • 1x Boss Nob
     • 1x Slugga
  • 9x Boy
     • 9x Choppa
     • 9x Slugga
`

/**
 * Prepares a device but opens no page, so a test can still add scripts or seed more. `texts` is
 * spread last and may replace the log or the first-start entries.
 */
async function logOf(battles: object[], texts: Record<string, string> = {}): Promise<Device> {
  const device = await product.device()
  device.page.setDefaultTimeout(20_000)
  await device.seed({
    ...FIRST_START_DONE,
    [BATTLES]: JSON.stringify(battles),
    ...texts,
  })
  return device
}

/**
 * Draws the shared picture on the page and checks that both halves of the band at its top show art. Without art, the
 * band has vertical stripes, so a column of pixels would have a single colour.
 */
async function lookAtShared() {
  // Runs inside the page and so can use nothing from this module. It relies on the order of the
  // shares: first the text, then the picture.
  const [message, { files }] = (window as unknown as { shared: [ShareData, { files: File[] }] }).shared
  const picture = await createImageBitmap(files[0]!)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.width, height: picture.height })
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0)
  // Leaves the picture alone on the page, so the next screenshot shows just that. The report has
  // to be opened again afterwards.
  document.body.replaceChildren(canvas)
  // One column is taken from each half, 90 pixels high from y = 80. Viewed as 32-bit numbers,
  // every pixel is one value, so the set counts distinct colours: a striped column gives 1, and
  // more than 8 counts as art.
  const art = [220, 660].map((x) => {
    const column = new Uint32Array(context.getImageData(x, 80, 1, 90).data.buffer)
    return new Set(column).size > 8
  })
  return [message.text, files[0]!.name, art] as const
}

test('a battle that was ended too early can be resumed from its report, and stays one game in the log', async () => {
  const { page, open, shot, errors } = await logOf([], deviceStorageWithLists([roster], RUNNING))
  await open('/battle/track')
  await press(page, 'End Battle')
  await press(page, 'End at the Current Scores')
  await page.getByText('VICTORY').waitFor()
  await shot('log/resume')
  await press(page, 'Resume Battle')
  await press(page, 'End Battle')
  // The player is ahead on points, so the loss can come only from the concession, not from the
  // scores.
  await press(page, 'I Concede: I Take the Loss')
  await press(page, 'Concede')
  await page.getByText('DEFEAT').waitFor()
  const records = async () => JSON.parse((await page.evaluate(readStoredTexts))[BATTLES] ?? '[]')
  // Exactly one record may remain. Had the resumed battle been logged as a new game, the earlier
  // victory would still be there and the array would have two entries.
  await expect.poll(records).toMatchObject([{ opponentName: 'Ana', result: 'loss', conceded: 'me' }])
  expect(errors).toEqual([])
})

test('a tracked battle is found in the log, named, and shared as text and as a picture', async () => {
  // Six games dated 1 to 6 February. Together with the battle ended below they make the 7 that the
  // HQ and the log announce.
  const older = Array.from({ length: 6 }, (_, at) => battle(`old${at}`, { date: `2026-02-0${at + 1}` }))
  const { page, open, shot, errors } = await logOf(older, deviceStorageWithLists([roster], RUNNING))
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await open('/battle/track')
  await press(page, 'End Battle')
  await press(page, 'End at the Current Scores')
  await page.getByText('Battle Summary').waitFor()
  // Kept for two uses: the last segment is part of the picture's file name, and the path reopens
  // the report at the end.
  const report = new URL(page.url()).pathname
  await open()
  await button('See All 7 Games').scrollIntoViewIfNeeded()
  await shot('log/hq')
  await button('See All 7 Games').click()
  await page.getByText('7 GAMES', { exact: true }).waitFor()
  await page.waitForTimeout(500)
  await shot('log/log')
  await page.getByTestId('battle-row').filter({ hasText: 'vs Ana' }).last().click()
  await page.getByText('Battle Summary').waitFor()
  await page.waitForTimeout(500)
  await shot('log/report')

  // The spaces around the name are deliberate: after reopening, the field must hold the trimmed
  // text.
  await page.getByLabel('Name this game').fill('  The Long Night ')
  await page.getByLabel('Game notes').fill('Hold the middle.')
  for (const name of ['secondaries', 'game', 'matchup']) {
    // The wheel scrolls whatever lies under the mouse, so the mouse is first placed over the
    // report. Playwright does not wait for the scrolling to finish, hence the pause before the
    // picture.
    await page.mouse.move(200, 500)
    await page.mouse.wheel(0, 650)
    await page.waitForTimeout(500)
    await shot(`log/report-${name}`)
  }
  await button('Full Report').click()
  await page.getByText('Stratagem: Grenade').waitFor()
  await page.waitForTimeout(300)
  await shot('log/moves')
  // Replaces the system's share dialog, which a test could not operate, with a list on `window`
  // that collects what the app hands over.
  await page.evaluate(() => {
    const shared: unknown[] = []
    Object.assign(window, { shared })
    Object.assign(navigator, {
      canShare: () => true,
      share: async (data: unknown) => void shared.push(data),
    })
  })
  await button('Share Full Report').click()
  await button('Export as Image').click()
  const shares = () => page.evaluate(() => (window as unknown as { shared: ShareData[] }).shared.length)
  // The picture takes time to draw, so the test waits until both shares have arrived before
  // reading them by position.
  await expect.poll(shares, { timeout: 10_000 }).toBe(2)
  const [text, fileName, art] = await page.evaluate(lookAtShared)
  await page.setViewportSize({ width: 760, height: 1100 })
  await shot('log/picture')
  expect(text).toContain('You 30 : 25 Ana · Victory')
  expect([fileName, art]).toEqual([`quorvel-battle-${report.split('/').at(-1)}.png`, [true, true]])

  await page.setViewportSize({ width: 390, height: 844 })
  await open(report)
  // The field may be filled a moment after the page appears, so its value is polled. Once the name
  // is there, the notes can be read directly.
  await expect.poll(() => page.getByLabel('Name this game').inputValue()).toBe('The Long Night')
  expect(await page.getByLabel('Game notes').inputValue()).toBe('Hold the middle.')
  expect(errors).toEqual([])
})

test('a list that has changed since its battle can be saved as it was played', async () => {
  // The same id with one more unit: the record still points to this list, while its archived copy
  // holds just the Boyz.
  const grown = { ...roster, units: [boyz, entry('u2', { unitId: 'warboss', name: 'Warboss', points: 75 })] }
  const { page, open, errors } = await logOf(
    [battle('b', { rosterId: 'r1', myList: archiveRoster(roster, 75) })],
    deviceStorageWithLists([grown]),
  )
  await open('/battle/b')
  await page.getByText('Shown as played. The list has changed since.').waitFor()
  await press(page, 'Open the list: Green Tide')
  await press(page, 'Save as a New List')
  await page.waitForURL(/\/roster\//)
  await page.getByText('Green Tide (as played Sat 7 Mar 2026)').first().waitFor()
  await page.getByText('This battle kept the names of the weapons').last().waitFor()
  await press(page, 'OK')
  await page.goBack()
  await page.getByText('Battle Summary').waitFor()
  await page.waitForTimeout(500)
  // Going back must lead to the report itself, without the army sheet opening again. The pause
  // before gives a late sheet time to show up.
  expect(await page.getByTestId('army-sheet').count()).toBe(0)
  expect(errors).toEqual([])
})

test('a report that fails to render shows an error page and adds one entry to the crash log', async () => {
  const { page, open } = await logOf([battle('b')])
  // Init scripts run before the page's own code, so the report meets a `getDay` that throws as
  // soon as it asks for a weekday.
  await page.addInitScript(() => {
    Date.prototype.getDay = () => {
      throw new Error('no such day')
    }
  })
  await open('/battle/b')
  await page.getByText('no such day').waitFor()
  await page.getByRole('button', { name: 'Back to HQ' }).waitFor()
  const entries = async () => {
    const texts = await page.evaluate(readStoredTexts)
    return JSON.parse(texts['quorvel.crashlog.v1'] ?? '[]').map(({ source }: { source: string }) => source)
  }
  // The exact comparison also fails if the same crash is logged twice.
  await expect.poll(entries).toEqual(['report-boundary'])
})

test('what is removed from a logged game disappears on the second phone too', async () => {
  const email = unusedEmailAddress('log')
  const first = await logOf([])
  await createAccount(product, first.page, email)
  await enterDisplayName(first.page, 'Lia')
  // The key contains the user's id, so the account has to exist before the game can be seeded.
  const key = `quorvel.battles.v1:${await userId(product, email)}`
  await first.seed({ [key]: JSON.stringify([battle('b', { title: 'Old name' })]) })
  const report = async () => {
    await first.open('/battle/b')
    await first.page.getByText('Battle Summary').waitFor()
  }
  await report()
  await press(first.page, 'Add Their List')
  await first.page.getByRole('textbox', { name: 'Their Army List' }).fill(PASTED)
  await press(first.page, 'Add to This Game')
  await first.page.getByRole('button', { name: 'Open the list: Orks' }).waitFor()
  await first.shot('log/added')
  // With the title emptied, the log names the game after its opponent, so the wait below for `vs
  // Orks` shows that the old name is gone.
  await first.page.getByLabel('Name this game').fill('')
  await press(first.page, 'Back')
  await first.page.getByText('vs Orks').waitFor()
  await report()
  await press(first.page, 'Open the list: Orks')
  await first.page.waitForTimeout(600)
  await first.shot('log/army')
  await press(first.page, 'Remove This List')
  await press(first.page, 'Remove')
  await first.page.getByRole('button', { name: 'Open the list: Orks' }).waitFor({ state: 'detached' })
  await report()

  const second = await product.device()
  await second.seed(FIRST_START_DONE)
  await signIn(second, email)
  // The title and the pasted list must be missing as fields, not merely empty. Two fields beyond
  // those of `battle` are expected in the stored record.
  const fields = Object.keys(battle('b')).concat('primaryByRound', 'secondaryEvents')
  for (const { page } of [first, second]) {
    const stored = async () => {
      const texts = await page.evaluate(readStoredTexts)
      // The second phone may not have received the game yet. The empty default lets the poll try
      // again instead of throwing.
      const [record = {}] = JSON.parse(texts[key] ?? '[]')
      return { faction: record.opponentFactionId, fields: Object.keys(record).sort() }
    }
    await expect.poll(stored, { timeout: 10_000 }).toEqual({ faction: '', fields: fields.sort() })
  }
})
