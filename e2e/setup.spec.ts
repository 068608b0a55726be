/*
 * Plays through the setup of a battle in a real browser, from its size to round 1, for the
 * different kinds of game. Most tests start with atHome, which seeds two lists and opens the HQ;
 * they then move with `next` or the step buttons, and choose from a sheet with the test id
 * 'picker'. The unfinished setup is kept on the device as text, so one test reads it there and
 * another seeds it to skip the typing. Screenshots are taken on the way, and nearly all tests end
 * by expecting no page errors.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { patrolRosterTx } from '../src/w40k/lists/formats/patrolLists'
import { patrolsFor } from '../src/w40k/lists/formats/patrols'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import {
  button,
  deviceStorageWithLists,
  PHONE,
  SAVED_LISTS_KEY,
  startServerAndBrowser,
  TABLET,
  typeOnceFocused,
} from './harness'

const product = startServerAndBrowser()

/**
 * Two armies of different factions: the first is the active one, and the second serves as an
 * opponent's list. Only the second has a folder, so the picker has to group lists both with and
 * without one.
 */
const LISTS = [
  list([entry('u1', { unitId: 'boyz', name: 'Boyz', points: 80 })], {
    id: 'green',
    name: 'Da Green Wave',
    detachmentNames: ['War Horde'],
    disposition: 'Take and Hold',
  }),
  list([entry('u2', { unitId: 'necron-warriors', name: 'Necron Warriors', points: 90 })], {
    id: 'tomb',
    name: 'Tomb Guard',
    folder: 'Club night',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
  }),
]

/** Opens the HQ (40k's home page) on a device with two lists. */
async function atHome(more: Record<string, string> = {}, size = PHONE) {
  // `more` is spread last when seeding, so a test can add stored texts or replace the lists
  // themselves through SAVED_LISTS_KEY.
  const device = await product.device(size)
  device.page.setDefaultTimeout(30_000)
  await device.seed({
    ...deviceStorageWithLists(LISTS),
    'quorvel.activeRoster.v1:anon': 'green',
    ...more,
  })
  await device.open('/')
  return device
}

/**
 * The name of the button goes on with where it leads, so only its beginning is matched.
 */
const next = (page: Page) => button(page, /^Next · /).click()

/** Goes from the armies through both roll-offs, up to the button that begins the battle. */
async function settleAndBegin(page: Page) {
  // Must start on step 2. Three presses lead through mission and battlefield to step 5, where the
  // defender is chosen; two more lead past the secondaries to step 7, where the first turn is. The
  // battle itself is begun by the caller.
  for (let step = 0; step < 3; step++) await next(page)
  await page.getByRole('radio', { name: 'Opponent' }).click()
  await next(page)
  await next(page)
  await page.getByRole('radio', { name: 'You' }).click()
}

test('the setup of a battle against an opponent entered by name shows what is missing, begins only one battle, and survives a restart', async () => {
  const { page, shot, errors, open } = await atHome()
  await button(page, /Start Battle/).click()
  await page.getByText('BATTLE SETUP · STEP 1 OF 7').waitFor()
  await shot('setup/size')
  await button(page, 'Enter the opponent’s name').click()

  // The name is the text by which the stored draft is recognised further down.
  await typeOnceFocused(page.getByPlaceholder('Enter name'), 'Ana')
  await button(page, 'Select opponent faction').click()
  await shot('setup/factions')
  await page.getByTestId('picker').getByRole('button', { name: 'Necrons' }).click()
  await shot('setup/armies')

  // Leaving and coming back loses nothing, even if the browser has unloaded the page meanwhile.
  await page.getByTestId('picker').waitFor({ state: 'hidden' })
  await page.evaluate(() => history.back())
  await button(page, /Start Battle/).click()
  // Reads the draft from the device's storage, not from the page.
  const draft = async () => (await page.evaluate(readStoredTexts))['quorvel.battleSetup.v1:anon']
  // Polled because the draft may be written a little later than it is typed; opening the address
  // before that would lose it.
  await expect.poll(draft).toContain('Ana')
  await open('/battle/start')
  await button(page, 'Pick the opponent’s detachment').click()
  // The value has survived both leaving the setup and a fresh start of the app.
  expect(await page.getByPlaceholder('Enter name').inputValue()).toBe('Ana')
  await button(page, 'Select detachment(s)').click()
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /Awakened Dynasty/ })
    .click()
  await shot('setup/detachments')
  // The sheet for detachments is closed by hand here, unlike the one for factions, which goes away
  // after a choice.
  await page.keyboard.press('Escape')
  await button(page, 'Select disposition').click()
  // Any disposition will do, so the last button of the sheet is taken without naming it.
  await page.getByTestId('picker').getByRole('button').last().click()

  // The last step links to whatever is still missing in earlier steps.
  await button(page, /^Step 7/).click()
  await page.getByRole('radio', { name: 'You' }).click()
  await shot('setup/need')
  // The first turn is chosen, but the defender isn't, so this link has to lead back to that
  // roll-off.
  await page.getByTestId('begin-need').click()
  await page.getByText('Who Is Defender?').waitFor()
  // settleAndBegin counts its presses from step 2, so return there first.
  await button(page, /^Step 2/).click()

  await settleAndBegin(page)
  await shot('setup/begin')
  // The second click arrives while the first one is being handled; it must not begin another
  // battle.
  await page.getByTestId('begin-battle').dblclick()
  await page.waitForURL('**/battle/round/1')
  // A double click must not select the word below it.
  expect(await page.evaluate(() => String(getSelection()))).toBe('')
  // One step back from the round must not lead into a setup that could begin the battle again: the
  // button there now resumes it.
  await page.evaluate(() => history.back())
  await button(page, /Resume Battle/).waitFor()

  // Gives the battle time to be stored before the app is started afresh.
  await page.waitForTimeout(300)
  await open('/')
  await button(page, /Resume Battle/).waitFor()
  await shot('setup/resume-tile')
  // A tournament round has to wait until the running battle, which isn't part of the tournament, is over.
  await open('/events')
  await button(page, 'Start a Tournament').click()
  await page.getByPlaceholder(/^Tournament name/).fill('Spring GT')
  await button(page, 'Start').click()
  await button(page, 'Play Round 1').click()
  await page.getByText('STEP 7 · DEPLOY AND BEGIN').waitFor()
  // Counted only after the text of step 7 has appeared; on a page that is still empty the count
  // would be 0 in any case.
  expect(await page.getByText('Tournament Game').count()).toBe(0)
  await shot('setup/running')
  // Leads to the round that was already running, not to a new one for the tournament.
  await button(page, 'Resume Battle').click()
  await page.waitForURL('**/battle/round/1')
  expect(errors).toEqual([])
})

test('the buttons of the setup steps stay in the same place on every step', async () => {
  const { page } = await atHome()
  await button(page, /Start Battle/).click()
  const places: number[] = []
  for (let step = 1; step <= 7; step++) {
    await button(page, RegExp(`^Step ${step}`)).click()
    await page.getByText(`BATTLE SETUP · STEP ${step} OF 7`).waitFor()
    // The button of step 1 stands for the whole row: if anything above pushed the row down on one
    // step, its y would differ there.
    places.push((await button(page, /^Step 1/).boundingBox())!.y)
  }
  // A set keeps equal numbers once, so seven equal positions leave one entry, and a single shift
  // makes it two.
  expect(new Set(places).size).toBe(1)
})

/**
 * An army list as plain text, with name, faction, detachment and one unit. The tests recognise it
 * on the page by its first line.
 */
const PASTED = `Silent Court (90 Points)

Necrons
Awakened Dynasty
Strike Force (2,000 Points)

BATTLELINE

Necron Warriors (90 Points)
  • 10x Necron Warrior
`

test('a pasted opponent can be replaced by one of the player’s own lists, and the typed name stays', async () => {
  const { page, shot, errors } = await atHome()
  await button(page, /Start Battle/).click()
  await next(page)
  await button(page, 'Paste Their List').click()
  await page.getByPlaceholder('Paste their army list here…').fill(PASTED)
  await button(page, 'Use This List').click()
  await page.getByText('Silent Court').first().waitFor()
  // Clearing asks first. Cancelling has to keep the army, so its name is looked for again before
  // it is really removed.
  await button(page, 'CLEAR').click()
  await button(page, 'Cancel').click()
  await page.getByText('Silent Court').first().waitFor()
  await button(page, 'CLEAR').click()
  await shot('setup/clear')
  await button(page, 'Remove').click()
  // Typed before the own list is chosen, so that the choice could overwrite it; the check below
  // expects that it doesn't.
  await page.getByPlaceholder('Enter name').fill('Ben')
  await button(page, 'Choose From My Lists').click()
  const picker = page.getByTestId('picker')
  // The points must not start with 0: “Necrons · 90 pts” matches, “Necrons · 0 pts” doesn't.
  await picker.getByText(/^Necrons · [1-9]\d* pts$/).waitFor()
  // The list in the folder “Club night” stands under the folder's name, the other one under its
  // faction. Further headings are allowed, and the order doesn't matter.
  expect(await picker.getByRole('heading').allInnerTexts()).toEqual(
    expect.arrayContaining(['CLUB NIGHT', 'ORKS']),
  )
  await page.waitForTimeout(500)
  await shot('setup/own-lists')
  await picker.getByRole('button', { name: /Tomb Guard/ }).click()
  await page.getByText('CLEAR').waitFor()
  expect(await page.getByPlaceholder('Enter name').inputValue()).toBe('Ben')
  await shot('setup/known-army')
  // The setup is still on step 2 here, as settleAndBegin requires.
  await settleAndBegin(page)
  await page.getByTestId('begin-battle').click()
  await page.waitForURL('**/battle/round/1')
  expect(errors).toEqual([])
})

test('in doubles, each partner is listed with their army, and the pair picks one Warlord', async () => {
  // Builds an army in the form in which a player shares it with the app. It has one unit and no
  // mark for a Warlord, which is what brings up the message the test waits for.
  const army = (factionId: string, factionName: string, unitId: string, name: string) => ({
    app: 'quorvel',
    v: 1,
    displayName: `${factionName} player`,
    name: `${factionName} army`,
    listId: factionId,
    faction: factionId,
    factionName,
    edition: '11e',
    points: 500,
    limit: 1000,
    detachments: [],
    disposition: 'Disruption',
    units: [{ name, points: 500, uid: 'w', unitId }],
  })
  // Holds the three other armies; the player's own is the active list. Seeding the draft spares
  // the test from needing three more devices to send them.
  const draft = {
    linkedCode: 'ROOM',
    doubles: true,
    myPartnerArmy: army('drukhari', 'Drukhari', 'archon', 'Archon'),
    opponentArmy: army('space-wolves', 'Space Wolves', 'ragnar-blackmane', 'Ragnar Blackmane'),
    opponentPartnerArmy: army('dark-angels', 'Dark Angels', 'azrael', 'Azrael'),
  }
  // The draft is stored under the same key that the app uses for an unfinished setup, so the setup
  // resumes with it.
  const { page, shot, errors } = await atHome({ 'quorvel.battleSetup.v1:anon': JSON.stringify(draft) })
  await button(page, /Start Battle/).click()
  await next(page)
  // Two pairs are listed, and each of these labels has to appear for one of them.
  await page.getByText('FORCE OF CONVENIENCE').waitFor()
  await page.getByText('UNIFIED FORCE').waitFor()
  await page.getByText('No Warlord is marked. A team has one.').waitFor()
  await button(page, 'Pick your Warlord').click()
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /Archon/ })
    .click()
  // The choice shows the unit together with its player, as the Warlord may come from either
  // partner's army.
  await button(page, 'Archon · Drukhari player').waitFor()
  // Once a Warlord is picked, the message has to leave the document, not just be out of sight.
  await page.getByText('No Warlord is marked. A team has one.').waitFor({ state: 'detached' })
  await page.getByText('Team Disposition').scrollIntoViewIfNeeded()
  await shot('setup/pair')
  expect(errors).toEqual([])
})

/** Chooses an option in the open sheet. */
const pick = (page: Page, name: string | RegExp) =>
  page.getByTestId('picker').getByRole('button', { name }).first().click()

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])(
  'a doubles battle against opponents entered by name can be set up, from its size to round 1: %s',
  async (name, size) => {
    const { page, shot, errors } = await atHome({}, size)
    // Puts the device into the name of the picture, so that the runs for phone and tablet don't
    // overwrite each other's.
    const step = (title: string) => shot(`setup/doubles-${name}-${title}`)
    await button(page, /Start Battle/).click()
    await page.getByRole('radio', { name: 'Doubles 2v2' }).click()
    // The limit counts for both partners together.
    await page.getByText(/4000 pts across the pair/).waitFor()
    await step('size')
    await next(page)

    await page.getByPlaceholder('Enter name').fill('Ana')
    await button(page, 'Select opponent faction').click()
    await pick(page, 'Necrons')
    await button(page, 'Select detachment(s)').click()
    await pick(page, /Awakened Dynasty/)
    await page.keyboard.press('Escape')
    await button(page, 'Select disposition').click()
    await page.getByTestId('picker').getByRole('button').last().click()
    // The first entry is the player's own partner, the second the partner of the opponent; `at` is
    // the position of their button on the page.
    for (const [at, player, faction] of [
      [0, 'Ben', 'Drukhari'],
      [1, 'Cleo', 'Necrons'],
    ] as const) {
      // Both labels are matched, because a button may change from “Fill In” to “Edit Details” once
      // its army is saved. With “Fill In” alone, position 1 would no longer exist in the second
      // round.
      await button(page, /^(Fill In|Edit Details)$/)
        .nth(at)
        .click()
      const sheet = page.getByTestId('typed-army')
      await sheet.getByPlaceholder('Their name').fill(player)
      await sheet.getByRole('button', { name: 'Pick a faction' }).click()
      await sheet.getByRole('button', { name: faction }).click()
      if (at === 0) await step('partner')
      await sheet.getByRole('button', { name: 'Save' }).click()
      // The sheet covers the page, so the next button can be pressed only when it has gone.
      await sheet.waitFor({ state: 'hidden' })
    }
    await page.getByText('FORCE OF CONVENIENCE').waitFor()
    await page.getByText('UNIFIED FORCE').scrollIntoViewIfNeeded()
    await step('armies')

    // These are the steps of settleAndBegin, written out so that a picture can be taken on each of
    // them.
    await next(page)
    await step('mission')
    await next(page)
    await step('battlefield')
    await next(page)
    await page.getByRole('radio', { name: 'Opponent' }).click()
    await step('defender')
    await next(page)
    await step('secondaries')
    await next(page)
    await page.getByRole('radio', { name: 'You' }).click()
    await step('begin')
    await page.getByTestId('begin-battle').click()
    await page.waitForURL('**/battle/round/1')
    // The partner of the opponent was entered by name only, and has to be known in the round too.
    await page.getByText(/Cleo/).first().waitFor()
    await step('round')
    expect(errors).toEqual([])
  },
)

test('a Combat Patrol list created from the setup is selected when the player returns', async () => {
  const { page, shot, errors } = await atHome()
  await button(page, /Start Battle/).click()
  await page.getByRole('radio', { name: 'Combat Patrol' }).click()
  await next(page)
  // The name of this button also contains the chosen army, so it is matched by its last words.
  await button(page, /Tap to change army/).click()
  await page.getByTestId('picker').getByRole('button', { name: 'New Combat Patrol List' }).click()
  await page.getByPlaceholder('List name').fill('Fresh Box')
  await button(page, /^Necrons/).click()
  await page.getByTestId('muster').getByRole('button', { name: 'Create List' }).click()
  await button(page, 'Rename List').waitFor()
  // Creating the list led away from the setup; going back has to find the setup again with the new
  // list in it.
  await page.evaluate(() => history.back())
  // Both parts are expected in one button: the new list is the chosen army, not merely one of
  // those on offer.
  await button(page, /Fresh Box.*Tap to change army/).waitFor()
  await shot('setup/patrol-made')
  expect(errors).toEqual([])
})

test('a battle of two Combat Patrol boxes can be set up, from its size to round 1', async () => {
  // Takes the first Orks box the data has, whichever that is; the `!` below relies on there being
  // one.
  const [box] = patrolsFor('11e', 'orks')
  let made = 0
  // The units of the box need ids. Counting gives p0, p1 and so on, the same in every run.
  const boxed = patrolRosterTx(list([], { id: 'box', name: 'Da Box' }), box!, () => `p${made++}`)
  const lists = JSON.stringify([...LISTS, boxed])
  // This replaces the stored lists of atHome, so LISTS has to be included again: “green” is still
  // the active list.
  const { page, shot, errors } = await atHome({ [SAVED_LISTS_KEY]: lists })
  await button(page, /Start Battle/).click()
  await page.getByRole('radio', { name: 'Combat Patrol' }).click()
  // This game has six steps instead of seven. There is none for secondaries, so a single press
  // leads from the defender to the last step.
  await page.getByText('BATTLE SETUP · STEP 1 OF 6').waitFor()
  await shot('setup/patrol-size')
  await next(page)
  // The active list is an ordinary one, and the setup has to object to it before the box is
  // chosen.
  await page.getByText('This list is not a Combat Patrol.').first().waitFor()
  await button(page, /Tap to change army/).click()
  await pick(page, /Da Box/)
  await page.getByPlaceholder('Enter name').fill('Ana')
  await button(page, 'Select opponent faction').click()
  await pick(page, 'Necrons')
  await shot('setup/patrol-armies')
  await next(page)
  await shot('setup/patrol-mission')
  await next(page)
  await button(page, 'Pick a layout at random').click()
  // The layout is random, so any number rolled is accepted.
  await page.getByText(/^Rolled \d: Layout/).waitFor()
  await shot('setup/patrol-battlefield')
  await next(page)
  await page.getByRole('radio', { name: 'Opponent' }).click()
  await next(page)
  await page.getByRole('radio', { name: 'You' }).click()
  // Ticks whatever is to be done before the battle, however many entries there are. The boxes are
  // collected once and then pressed in turn.
  for (const move of await page.getByRole('checkbox').all()) await move.click()
  await shot('setup/patrol-begin')
  await page.getByTestId('begin-battle').click()
  await page.waitForURL('**/battle/round/1')
  await page.waitForTimeout(300)
  await shot('setup/patrol-round')
  expect(errors).toEqual([])
})

test('a King of the Colosseum battle can be set up, from its size to round 1, and corrected while it runs', async () => {
  const { page, shot, errors, open } = await atHome()
  await button(page, /Start Battle/).click()
  await page.getByRole('radio', { name: /King of the Colosseum/ }).click()
  await shot('setup/kotc-size')
  await next(page)
  await button(page, 'Choose From My Lists').click()
  // One of the player's own lists is used as the opponent's army here.
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /Tomb Guard/ })
    .click()
  // Choosing an army replaces the name field, so wait for the new one.
  await button(page, 'Choose From My Lists').waitFor({ state: 'hidden' })
  await page.getByPlaceholder('Enter name').fill('Ana')
  await next(page)
  // More than one button may have this name, and the last one is used.
  await button(page, 'Choose the Twist').last().click()
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /Ruinscape/ })
    .click()
  await shot('setup/kotc-mission')
  await next(page)
  await button(page, 'Enlarge the arena').click()
  // The button to close exists only on the enlarged map, so this waits until the map is open.
  await button(page, 'Close the terrain layout').waitFor()
  await shot('setup/kotc-map')
  await button(page, 'Close the terrain layout').click()
  await shot('setup/kotc-battlefield')
  await next(page)
  await page.getByRole('radio', { name: 'Opponent' }).click()
  await next(page)
  await shot('setup/kotc-secondaries')
  await next(page)
  await page.getByRole('radio', { name: 'You' }).click()
  await shot('setup/kotc-begin')
  // Beginning the battle checks the armies first, from any step.
  await button(page, /^Step 1/).click()
  await page.getByTestId('begin-battle').click()
  // The armies chosen don't fit this game, so the battle must wait for an answer although the last
  // step was complete.
  await page.getByText('Army Not Legal For This Game').waitFor()
  await shot('setup/kotc-legality')
  // Like the button that begins a battle, this one must bear a double click.
  await button(page, 'Start Anyway').dblclick()
  await page.waitForURL('**/battle/round/1')

  // The running battle has to be stored before the next line starts the app afresh.
  await page.waitForTimeout(300)
  // While a battle runs, the setup shows that battle, and its changes are applied to it instead of
  // beginning another.
  await open('/battle/start')
  await page.getByRole('radio', { name: 'Other table' }).click()
  // The change is spelled out before it is applied.
  await page.getByText('• The battle moves to another table.').waitFor()
  await shot('setup/correction')
  await button(page, 'Apply to This Battle').click()
  await page.waitForURL('**/battle/round/1')
  await page.waitForTimeout(300)
  await open('/battle/start')
  // With nothing left to apply, the page offers to resume the battle.
  await button(page, 'Resume Battle').waitFor()
  // Reopened from storage, the setup has to show the corrected table, not the one the battle began
  // with.
  expect(await page.getByRole('radio', { name: 'Other table' }).getAttribute('aria-checked')).toBe('true')
  expect(errors).toEqual([])
})
