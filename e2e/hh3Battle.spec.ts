/*
 * Plays Horus Heresy battles through the app's own buttons: on one shared phone, on two linked
 * phones, and with a spectator. `muster` leads from the setup to the first turn, and twelve
 * presses on Next Sub-Phase lead from there to the end of a player turn. The tests check mainly
 * what the page shows, and use `stored` for what must remain on the device, such as the finished
 * records. Linked phones run at their own pace, so a step on one is followed by a wait on the
 * other.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BattleClock } from '../src/battle/clock'
import type { HH3BattleRecord, HH3BattleSession } from '../src/hh3/battle/records'
import { newSession } from '../src/hh3/battle/session'
import { encodeHH3Share } from '../src/hh3/sharing/shareCode'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { readStoredTexts } from './deviceTexts'
import { button, expectAnnouncement, restart, startServerAndBrowser, TABLET } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

/**
 * Two slots hold the same unit. The app calls the second one Grey Pack 2, and the tests use that
 * name to tell them apart.
 */
const wolves = withUnits(testForce({ id: 'a', name: 'Wolves', pointsLimit: 2000 }), {
  'primary/Command#0': 'Wolf Captain',
  'primary/Troops#0': 'Grey Pack',
  'primary/Troops#1': 'Grey Pack',
})
const machines = withUnits(
  testForce({ id: 'b', name: 'Machines', pointsLimit: 3000, legion: 'mechanicum' }),
  { 'primary/Command#0': 'Thallax Magos', 'primary/Troops#0': 'Thallax Cohort' },
)

/**
 * A click fails if its locator matches several buttons, so this takes the first one. Where another
 * one is meant, the tests use `button` with a fuller name or with `last`.
 */
const press = (page: Page, name: string | RegExp) => button(page, name).first().click()
const heading = (page: Page, name: string) => page.getByRole('heading', { name }).waitFor()

/**
 * Reads what the app has saved on the device. A missing entry becomes null, or an empty list for
 * the records, so callers can poll before anything has been written. `active` is a plain id and
 * not JSON, so it isn't parsed.
 */
async function stored(page: Page) {
  const texts = await page.evaluate(readStoredTexts)
  const read = (key: string) => JSON.parse(texts[key] ?? 'null')
  return {
    session: read('quorvel.hh3battle.v1') as HH3BattleSession | null,
    clock: read('quorvel.battleClock.v1') as BattleClock | null,
    active: texts['quorvel.hh3rosters.active.v1'],
    records: (read('quorvel.hh3battles.v1') ?? []) as HH3BattleRecord[],
  }
}

/** Chooses both forces and a mission, and begins the battle. */
async function muster(page: Page) {
  await heading(page, 'Muster For War')
  await press(page, /^Wolves/)
  // Each force can be chosen for either side. The first match for Wolves above is its button for
  // Side One, so Machines needs the longer pattern to get to Side Two.
  await button(page, /^Machines, .*, Side Two$/).click()
  await page.getByRole('radio', { name: /^The Crossing/ }).click()
  await press(page, 'Begin The Battle')
  await heading(page, 'Wolves Acts')
}

/** Plays a player turn to its end. `last` is the button that ends it. */
async function playTurn(page: Page, last: string | RegExp) {
  // Has to start in the first sub-phase: twelve presses then lead to the last one, where the
  // button `last` takes the place of a further step.
  for (let step = 0; step < 12; step++) await press(page, 'Next Sub-Phase')
  await press(page, last)
}

/** Opens the datasheet. It can appear before the URL changes, so wait for both. */
async function openDatasheet(page: Page) {
  await press(page, 'View Full Datasheet')
  await page.waitForURL(/\/hh3\/unit\//)
  await button(page, 'MARK DESTROYED').waitFor()
}

test('two players can share one phone for a whole battle, which is then recorded', async () => {
  const { page, open, shot, errors } = await heresyDevice(product, [wolves, machines])
  await open('/hh3')
  await press(page, /^Start Battle/)
  await muster(page)
  await shot('hh3/battle-start')

  await press(page, /^Ward/)
  // Look only in the picker: the armies behind it also list the Thallax Magos.
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /^Thallax Magos/ })
    .click()
  await press(page, /^The check failed/)
  await page.getByText("Thallax Magos's Ward failed its Manifestation Check; the point returns.").waitFor()
  // The failed check gives the reaction point back, so the number left must be 2 in spite of the
  // attempt.
  await page.getByText('2 reaction points left this turn', { exact: false }).waitFor()

  await press(page, /^Grey Pack 2/)
  await openDatasheet(page)
  await button(page, 'Back').last().click()
  await press(page, /^Pinned/)
  await press(page, 'Done')
  await page.getByText('Grey Pack 2 gains Pinned.').waitFor()
  await restart(page)
  await page.getByText('Grey Pack 2 gains Pinned.').waitFor()
  // Undo must work across the restart, so the steps of the battle have to be stored along with its
  // state.
  await press(page, 'Undo the last action')
  await page.getByText('Grey Pack 2 gains Pinned.').waitFor({ state: 'detached' })

  await press(page, 'Show the game clock')
  await press(page, 'Start the game clock')
  const place = 'Reserves, Movement Phase, Wolves Acts, Battle Turn 1 of 4'
  await expectAnnouncement(page, () => press(page, 'Next Sub-Phase'), place)
  // Takes the step back, so that the loop below starts in the first sub-phase and its twelve
  // presses end in the last one.
  await press(page, 'Undo the last action')
  // The marker stays held to the end and brings Wolves 3 VP in each of its four turns: 4 × 3 = 12.
  // Machines holds none, which gives the 12 : 0 below.
  await page.getByRole('switch', { name: 'Wolves holds marker 1' }).click()
  for (let turn = 1; turn <= 4; turn++) {
    for (let step = 0; step < 12; step++) await press(page, 'Next Sub-Phase')
    // In turn 2 the points are left unscored. Passing the turn then brings up a question, and its
    // button must both score the 3 VP and pass the turn.
    if (turn === 2) {
      await press(page, 'Pass The Turn')
      await page.getByTestId('confirm').getByRole('button', { name: 'Score 3 VP For Wolves' }).click()
    } else {
      await press(page, 'Score 3 VP For Wolves')
      // The button changes its name once the points are counted. Passing the turn before that
      // could bring up the question from turn 2.
      await button(page, 'Scored This Sub-Phase').waitFor()
      await press(page, 'Pass The Turn')
    }
    await heading(page, 'Machines Acts')
    await playTurn(page, turn < 4 ? `Begin Battle Turn ${turn + 1}` : 'End The Battle')
  }
  await page.getByText('Wolves wins, 12 : 0.').waitFor()
  await press(page, 'VP of Machines up')
  await press(page, 'VP of Machines up')
  await page.getByText('Wolves wins, 12 : 2.').waitFor()
  await page.getByText('Machines has 2 VP by the book (12 : 2).').waitFor()
  await shot('hh3/battle-verdict')
  // The clock was started in the first turn and nobody stops it here: the end of the battle has to
  // do so. A missing clock would pass as well.
  await expect.poll(async () => (await stored(page)).clock?.running).toBeUndefined()
  // A double click must not record the battle twice: the list compared below has to hold exactly
  // one record.
  await button(page, 'Record And End Battle').dblclick()
  await page.waitForURL(/\/hh3$/)
  await expect.poll(async () => (await stored(page)).session).toBeNull()
  expect((await stored(page)).records).toMatchObject([
    { mySide: 0, vp: [12, 2], myForceName: 'Wolves', completed: true, turn: { reached: 4, of: 4 } },
  ])
  expect(errors).toEqual([])
})

test.each([
  ['phone', { width: 360, height: 640 }],
  ['tablet', TABLET],
])('with the largest text every sheet can be read and closed on a %s', async (size, viewport) => {
  const largest = { 'quorvel.prefs.textScale': 'largest' }
  const { page, open, shot } = await heresyDevice(product, [wolves, machines], largest, viewport)
  await open('/hh3/battle/setup')
  await muster(page)
  const close = async () => {
    await page.keyboard.press('Escape')
    await page.getByTestId('picker').waitFor({ state: 'detached' })
  }
  // Each row names the button that opens a sheet and the last button inside it. If that one can be
  // reached, so can everything above it.
  for (const [name, last] of [
    [/^Ward/, /^Thallax Cohort/],
    [/^Wolf Captain/, /^Embarked/],
  ] as const) {
    await press(page, name)
    const end = page.getByTestId('picker').getByRole('button', { name: last })
    await end.scrollIntoViewIfNeeded()
    // Wait for the sheet to fade in.
    await page.waitForTimeout(300)
    // Removes all but letters, digits and underscores from the pattern: /^Thallax Cohort/ on a
    // phone gives largest-phone-ThallaxCohort.
    await shot(`hh3/largest-${size}-${String(last).replace(/\W/g, '')}`)
    // A trial click checks that the button could be pressed, for instance that nothing covers it,
    // but doesn't press it. The sheet stays open until `close`.
    await end.click({ trial: true })
    await close()
  }
})

test('a unit that was removed from its force after the battle began still has its datasheet in that battle', async () => {
  // The session is made from Wolves with its units, while the device stores a force with the same
  // id but without them. The datasheet must therefore come from what the battle itself has kept.
  const session = newSession(TEST_PACK, [wolves, machines], 0, TEST_PACK.battle!.missions![0]!)
  const changed = testForce({ id: 'a', name: 'Wolves' })
  const { page, open } = await heresyDevice(product, [changed], {
    'quorvel.hh3battle.v1': JSON.stringify(session),
  })
  await open('/hh3/battle/round')
  await press(page, /^Grey Pack 2/)
  await press(page, 'View Full Datasheet')
  await press(page, 'MARK DESTROYED')
  await button(page, 'Back').last().click()
  await press(page, 'Done')
  await button(page, /^Grey Pack 2\s*Destroyed/).waitFor()
})

test('a reminder that was expanded is expanded again when it is next due', async () => {
  const line = withUnits(wolves, { 'primary/Troops#2': 'Line Squad' })
  const { page, open, shot } = await heresyDevice(product, [line, machines])
  await open('/hh3/battle/setup')
  await muster(page)
  for (let step = 0; step < 12; step++) await press(page, 'Next Sub-Phase')
  await page.getByText('Tap for the full rule').click()
  const unfolded = page.getByText('Tap to fold away')
  await unfolded.waitFor()
  await shot('hh3/reminder-unfolded')
  await press(page, 'Pass The Turn')
  await unfolded.waitFor({ state: 'detached' })
  // Leads from the other side's turn back to the last sub-phase, where the reminder is due again.
  // It must now be open without a tap.
  await press(page, 'Undo the last action')
  await unfolded.waitFor()
})

test('after an undo, a failed status check can be marked as “Held” again', async () => {
  const { page, open } = await heresyDevice(product, [wolves, machines])
  await open('/hh3/battle/setup')
  await muster(page)
  await press(page, /^Grey Pack 2/)
  await press(page, /^Pinned/)
  await press(page, 'Done')
  // One press fewer than in the other loops: the status check comes in the sub-phase before the
  // last one.
  for (let step = 0; step < 11; step++) await press(page, 'Next Sub-Phase')
  const line = page.getByText('Grey Pack 2 stays Pinned.')
  // The second round repeats the first. It can pass only if Undo has made the button usable again,
  // since “Held” is disabled once it has been pressed. The two words merely name the rounds.
  for (const _ of ['held', 'held again']) {
    await press(page, 'Held')
    await line.waitFor()
    await expect.poll(() => button(page, 'Held').isDisabled()).toBe(true)
    await press(page, 'Undo the last action')
    await line.waitFor({ state: 'detached' })
  }
})

test('Perils can still be entered once a power has manifested', async () => {
  // The window is open in any phase and sub-phase, so the power can be used as soon as the battle
  // begins.
  const foresight = {
    name: 'Foresight',
    discipline: 'Wolf Captain',
    kind: 'blessing',
    window: { phase: 'any', subPhase: 'any' },
    effect: 'The unit sees it coming.',
  }
  const pack = { ...TEST_PACK, battle: { ...TEST_PACK.battle, psychic: [foresight] } }
  // Takes the place of the pack that heresyDevice would store. The stored checksum stays the same
  // and still matches the manifest, so this pack remains in use.
  const texts = { 'file:hh3-data.json': JSON.stringify(pack) }
  const { page, open } = await heresyDevice(product, [wolves, machines], texts)
  await open('/hh3/battle/setup')
  await muster(page)
  await press(page, 'Manifested')
  await button(page, 'Manifested').waitFor({ state: 'detached' })
  await press(page, 'Perils 2-5: Stunned')
  await page.getByText('Wolf Captain suffers Ætheric Feedback and is Stunned.').waitFor()

  // The wounds are reported in the log and, until the next sub-phase, beside the button.
  const told = page.getByText(/^Wolf Captain suffers a Warp Rupture/)
  // Each row gives a step and how often the line must then be on the page. The first rupture shows
  // in the log and beside the button, 2 in all. The second adds one to the log and replaces the
  // one beside the button, so 3. Undo leads back to 2, and the next sub-phase leaves just the one
  // in the log.
  for (const [step, times] of [
    ['Perils 1 or 6: Rupture', 2],
    ['Perils 1 or 6: Rupture', 3],
    ['Undo the last action', 2],
    ['Next Sub-Phase', 1],
  ] as const) {
    await press(page, step)
    await expect.poll(() => told.count()).toBe(times)
  }
})

test('a doubles battle on one phone can be ended early, and recorded for Side Two', async () => {
  // Forces at even places are Space Wolves and those at odd places Mechanicum. The first two form
  // Side One and the others Side Two, so each side gets one of either kind.
  const houses = ['Wall of Inwit', 'Lethe Cohort', 'Prosperine Exiles', 'House Khaktar'].map((name, at) =>
    withUnits(testForce({ id: `f${at}`, name, legion: at % 2 ? 'mechanicum' : 'space-wolves' }), {
      'primary/Command#0': at % 2 ? 'Thallax Magos' : 'Wolf Captain',
      'primary/Troops#0': at % 2 ? 'Thallax Cohort' : 'Grey Pack',
    }),
  )
  // The verdict section was hidden in an earlier battle; this battle can still be recorded.
  const verdictAway = { 'quorvel.prefs.trackerOrder': '{"hh3":{"order":[],"hidden":["verdict"]}}' }
  const { page, open, shot, errors } = await heresyDevice(product, houses, verdictAway)
  await open('/hh3/battle/setup')
  for (const [at, { name }] of houses.entries())
    await button(page, new RegExp(`^${name}, .*, Side ${at < 2 ? 'One' : 'Two'}$`)).click()
  await page.getByRole('radio', { name: /^The Crossing/ }).click()
  await press(page, 'Begin The Battle')
  await heading(page, 'Wall of Inwit & Lethe Cohort Acts')
  await shot('hh3/doubles')

  await press(page, /^Grey Pack/)
  await openDatasheet(page)
  // Uses the browser's own step back here instead of the app's button. It must lead to the unit's
  // sheet, where Done is.
  await page.goBack()
  await press(page, 'Done')

  for (let step = 0; step < 12; step++) await press(page, 'Next Sub-Phase')
  const warlord = (name: string) => page.getByRole('switch', { name: `Slay the Warlord: ${name}` })
  await warlord('Wall of Inwit & Lethe Cohort').click()
  // The second click takes the first one back, so in the end only Side Two has slain the warlord:
  // 3 : 0 for it.
  await warlord('Wall of Inwit & Lethe Cohort').click()
  await warlord('Prosperine Exiles & House Khaktar').click()
  await shot('hh3/doubles-victory')
  await open('/hh3')
  await press(page, /^A Battle Is Underway/)
  await press(page, 'Log')
  await press(page, 'End Battle')
  await shot('hh3/battle-end-question')
  await page.getByTestId('confirm').getByRole('button', { name: 'End Battle' }).click()
  await page.getByText('Prosperine Exiles & House Khaktar wins, 3 : 0.').waitFor()
  // Chooses whose battle is recorded. Side Two is stored as 1, while the points keep the order of
  // the sides: [0, 3].
  await page.getByRole('radio', { name: 'Prosperine Exiles & House Khaktar' }).click()
  await shot('hh3/doubles-verdict')
  await press(page, 'Record And End Battle')
  await expect
    .poll(async () => (await stored(page)).records)
    .toMatchObject([{ mySide: 1, vp: [0, 3], completed: false, turn: { reached: 1, of: 4 } }])
  await open('/hh3/stats')
  await shot('hh3/doubles-stats')
  await press(page, /^Prosperine Exiles/)
  // The record is told from the chosen side, so 0 : 3 is a victory here.
  await heading(page, 'Victory')
  await shot('hh3/doubles-record')
  expect(errors).toEqual([])
})

test('two linked phones can play four battle turns, even if one loses the network and is restarted', async () => {
  const one = await heresyDevice(product, [wolves, machines])
  const two = await heresyDevice(product, [testForce({ id: 'c', name: 'Third' })])
  const phones = [one, two]
  // Puts the timers of both pages under the test's control before the app starts, so that waiting
  // times can be skipped further down.
  for (const { page } of phones) await page.clock.install()
  await one.open('/hh3/battle/setup')
  await button(one.page, 'Create A Link').waitFor()
  // The link is asked for without a network. Once the network is back, the room must come about
  // without a second press.
  await one.context.setOffline(true)
  await press(one.page, 'Create A Link')
  await one.page.getByText('No Connection').waitFor()
  await one.context.setOffline(false)
  const code = (await one.page.getByText(/^Room /).innerText()).slice('Room '.length)
  await two.open('/hh3/battle/setup')
  // Joining must work although the code is typed in lower case and with spaces around it.
  await two.page.getByPlaceholder('CODE').fill(` ${code.toLowerCase()} `)
  await press(two.page, 'Join As Side Two')
  await one.page.getByText('1 Other Device').waitFor()
  // The phone that opened the room must find its way back into it after a restart.
  await restart(one.page)
  await one.page.getByText('1 Other Device').waitFor()
  await one.page.getByRole('radio', { name: /^The Crossing/ }).click()
  await heading(two.page, 'Side One Chooses')
  await two.page.getByText('The Crossing', { exact: true }).waitFor()
  // `count` doesn't wait, so it is read after the mission has arrived: by then the page of Side
  // Two has caught up, and the button would be there if it were offered.
  expect(await button(two.page, 'Begin The Battle').count()).toBe(0)
  await two.shot('hh3/choices-linked')
  // A second click takes the mission back. `muster` clicks it again, and would deselect it if it
  // were still chosen.
  await one.page.getByRole('radio', { name: /^The Crossing/ }).click()
  await two.page.getByText('The Crossing', { exact: true }).waitFor({ state: 'detached' })
  await muster(one.page)
  await heading(two.page, 'Wolves Acts')
  await two.page.getByText('You Hold Machines').waitFor()
  await two.shot('hh3/battle-linked')

  // Marker 3 will bring Wolves 1 VP a turn, and marker 1 below brings Machines 3 VP. After four
  // turns that makes 4 : 12.
  await one.page.getByRole('switch', { name: 'Wolves holds marker 3' }).click()
  await two.page.getByRole('switch', { name: 'Wolves holds marker 3', checked: true }).waitFor()
  await two.page.getByRole('switch', { name: 'Machines holds marker 1' }).click()
  await one.page.getByRole('switch', { name: 'Machines holds marker 1', checked: true }).waitFor()
  // Side Two's phone may step on and undo even while Wolves acts. Afterwards both phones are back
  // in the first sub-phase, as the loop below needs.
  await press(two.page, 'Next Sub-Phase')
  await one.page.getByText('· Reserves ·').waitFor()
  await press(two.page, 'Undo the last action')
  await one.page.getByText('· Effects ·').waitFor()
  for (let turn = 1; turn <= 4; turn++) {
    for (const { page } of phones) {
      const isOne = page === one.page
      await heading(page, isOne ? 'Wolves Acts' : 'Machines Acts')
      await page.getByText(`Battle Turn ${turn} of 4`, { exact: true }).waitFor()
      // Taps are ignored for a moment after the other phone has ended its turn.
      await page.clock.fastForward(1000)
      // Side Two loses the network at the start of its own turn, and a minute passes on both
      // phones. Play goes on once each phone sees the other again.
      if (turn === 2 && !isOne) {
        await two.context.setOffline(true)
        for (const phone of phones) await phone.page.clock.fastForward(60_000)
        await two.context.setOffline(false)
        for (const phone of phones) await phone.page.getByText('1 Other Device').waitFor()
      }
      // This time the phone that isn't acting is restarted; it must have rejoined before the turn
      // is played.
      if (turn === 3 && isOne) {
        await restart(two.page)
        for (const phone of phones) await phone.page.getByText('1 Other Device').waitFor()
      }
      for (let step = 0; step < 12; step++) await press(page, 'Next Sub-Phase')
      await press(page, isOne ? 'Score 1 VP For Wolves' : 'Score 3 VP For Machines')
      // Side One's turn is followed by Side Two's. The end of Side Two's turn also ends the battle
      // turn, and after the fourth one the battle.
      await press(
        page,
        isOne ? 'Pass The Turn' : turn < 4 ? `Begin Battle Turn ${turn + 1}` : 'End The Battle',
      )
    }
  }
  for (const { page } of phones) await page.getByText('Machines wins, 12 : 4.').waitFor()
  // Side One raises its 4 points to 5 while offline, and Side Two records the battle before Side
  // One is back. Both records must still arrive at 5 : 12, so they are polled below.
  await one.context.setOffline(true)
  await press(one.page, 'VP of Wolves up')
  await press(two.page, 'Record And End Battle')
  await two.page.waitForURL(/\/hh3$/)
  await one.context.setOffline(false)
  await one.page.getByText(/^The other player has ended the battle/).waitFor()
  // Side One isn't thrown out when the other player ends the battle: it can still record it on its
  // own phone.
  await press(one.page, 'Record And End Battle')
  for (const { page } of phones) await page.waitForURL(/\/hh3$/)
  const records = () => Promise.all(phones.map(async ({ page }) => (await stored(page)).records))
  await expect
    .poll(records)
    .toMatchObject([
      [{ mySide: 0, vp: [5, 12], myForceName: 'Wolves' }],
      [{ mySide: 1, vp: [5, 12], myForceName: 'Machines' }],
    ])
})

test('Side Two’s phone offers its chosen force as a QR code until the force is chosen on Side One’s phone, too', async () => {
  // Neither phone has the other's forces, so Side One's phone can't show Machines until the force
  // has been imported there.
  const one = await heresyDevice(product, [wolves, testForce({ id: 'c', name: 'Third' })])
  const two = await heresyDevice(product, [machines, testForce({ id: 'd', name: 'Fourth' })])
  for (const { open } of [one, two]) await open('/hh3/battle/setup')
  await press(one.page, 'Create A Link')
  const code = (await one.page.getByText(/^Room /).innerText()).slice('Room '.length)
  await two.page.getByPlaceholder('CODE').fill(code)
  await press(two.page, 'Join As Side Two')
  await button(two.page, /^Machines, .*, Side Two$/).click()
  await press(one.page, /^Wolves, .*, Side One$/)
  await one.page.getByRole('radio', { name: /^The Crossing/ }).click()
  // Side One's choices have arrived once this heading shows, and Side Two's own choice must have
  // outlasted them.
  await heading(two.page, 'Side One Chooses')
  await button(two.page, /^Machines, .*, Chosen, Side Two$/).waitFor()
  await two.shot('hh3/choices-own')
  await press(two.page, 'Quorvel QR code: Machines')
  await two.page.getByTestId('qr-code').waitFor()
  await press(two.page, 'Done')

  await one.shot('hh3/setup-import')
  await press(one.page, 'Import List')
  // Pastes the share code of the same force instead of scanning the picture.
  await one.page.getByRole('textbox', { name: 'Army list' }).fill(encodeHH3Share(machines))
  await press(one.page, 'Import This Force')
  await heading(one.page, 'Machines')
  await button(one.page, 'Back').last().click()
  // Nobody chooses the force here: once it is imported, it must take the place that Side Two has
  // already given it.
  await button(one.page, /^Machines, .*, Chosen, Side Two$/).waitFor()
  await button(two.page, 'Quorvel QR code: Machines').waitFor({ state: 'detached' })
  // Side Two changes its force to “Fourth”. Side One's phone doesn't have that force, so Side Two's phone offers a QR
  // code again.
  await button(two.page, /^Machines, .*, Chosen, Side Two$/).click()
  await button(two.page, /^Fourth, .*, Side Two$/).click()
  await button(two.page, 'Quorvel QR code: Fourth').waitFor()
  await button(one.page, 'Import List').waitFor()
  // Fourth hasn't been imported on this phone, yet the battle must begin on both.
  await press(one.page, 'Begin The Battle')
  for (const { page } of [one, two]) await heading(page, 'Wolves Acts')
  // This is the id of Wolves: the force of the phone's own side becomes the active one, and not
  // the imported one.
  await expect.poll(async () => (await stored(one.page)).active).toBe('a')
})

test('a spectator sees how the battle ended, and a spectator who joins afterwards is told that it is over', async () => {
  const player = await heresyDevice(product, [wolves, machines])
  const { page: watcher, open } = await heresyDevice(product)
  await player.open('/hh3/battle/setup')
  await press(player.page, 'Create A Link')
  const code = (await player.page.getByText(/^Room /).innerText()).slice('Room '.length)
  // Called twice with the same code: before the battle begins, and after it has been recorded.
  const watch = async () => {
    await open('/hh3/battle/setup')
    await watcher.getByPlaceholder('CODE').fill(code)
    await press(watcher, 'Watch')
  }
  await watch()
  await muster(player.page)
  await heading(watcher, 'Wolves Acts')
  await press(player.page, 'End Battle')
  await player.page.getByTestId('confirm').getByRole('button', { name: 'End Battle' }).click()
  // Points can still be changed after the end. The spectator must see this one, which makes it 1 :
  // 0.
  await press(player.page, 'VP of Wolves up')
  await heading(watcher, 'The Verdict')
  await watcher.getByText('Wolves wins, 1 : 0.').waitFor()
  await press(player.page, 'Record And End Battle')
  await watcher.getByText('The battle has ended.').waitFor()
  // The result must stay on the spectator's page after the player has recorded the battle and
  // left.
  await watcher.getByText('Wolves wins, 1 : 0.').waitFor()
  // The code still leads somewhere after the battle: whoever joins now gets the same notice.
  await watch()
  await watcher.getByText('The battle has ended.').waitFor()
})
