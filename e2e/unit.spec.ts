import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  PHONE,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

const LIST = list(
  [
    entry('u0', {
      unitId: 'captain',
      name: 'Captain',
      points: 80,
      attachedToUid: 'u2',
      enhancementName: 'Artificer Armour',
      enhancementDetachment: 'Gladius Task Force',
    }),
    entry('u1', { unitId: 'lieutenant', name: 'Lieutenant', points: 65, attachedToUid: 'u2' }),
    entry('u2', { unitId: 'intercessor-squad', name: 'Intercessor Squad', tierIndex: 1, points: 150 }),
  ],
  {
    id: 'strike',
    name: 'Strike Force',
    factionId: 'space-marines',
    factionName: 'Space Marines',
    detachmentNames: ['Gladius Task Force'],
  },
)

async function sheet(path: string, viewport = PHONE) {
  const device = await product.device(viewport)
  await device.seed(deviceStorageWithLists([LIST]))
  await device.open(path)
  await end(device.page).waitFor()
  return device
}

/** The last row of a datasheet. Once it is there, all sections above it are rendered. */
const end = (page: Page) => button(page, 'Show or Hide Sections')

test('a long unit name has its final text size from the first frame on', async () => {
  const { page, seed, open } = await product.device()
  await seed(FIRST_START_DONE)
  await page.addInitScript(() => {
    const sizes = new Set<string>()
    Object.assign(window, { sizes })
    const look = () => {
      const title = document.querySelector('h1, [role="heading"]')
      if (title) sizes.add(getComputedStyle(title).fontSize)
      // Runs right after the frame, before anything is rendered for the next one.
      requestAnimationFrame(() => void scheduler.postTask(look, { priority: 'user-blocking' }))
    }
    look()
  })
  await open('/unit/captain-in-terminator-armour?faction=space-marines&edition=11e')
  await end(page).waitFor()
  await page.waitForTimeout(300)
  const sizes = await page.evaluate(() => [...(window as unknown as { sizes: Set<string> }).sizes])
  expect(sizes).toEqual(['16.8px'])
})

test('the datasheet of a squad in a list also shows the characters attached to it', async () => {
  const { page, shot, errors } = await sheet(
    '/unit/intercessor-squad?faction=space-marines&edition=11e&roster=strike&uid=u2',
  )
  await page.getByText('Led by Captain · Lieutenant in support').waitFor()
  // The characteristic that the Enhancement changes, and its price in this list.
  expect(await page.getByTestId('stat-Sv').first().innerText()).toMatch(/2\+\s*▲/)
  await page.getByText(/^Enhancement · \d+ pts$/).waitFor()
  await shot('unit/family')

  // Tapping a weapon's keyword explains it.
  await button(page, 'Rapid Fire 1').first().click()
  await page.getByTestId('keyword-card').waitFor()
  await shot('unit/keyword')
  await page.getByTestId('card-backdrop').click({ position: { x: 5, y: 5 } })

  // The detachment's rule is one sentence, so only the army's two rules are collapsed.
  expect(await button(page, 'Read the whole rule').count()).toBe(2)
  await button(page, 'Read the whole rule').first().click()
  await button(page, 'Show less of the rule').waitFor()
  await button(page, 'Stratagems').click()
  await button(page, /^Armour of Contempt/).click()
  await page.getByText(/^WHEN\s/).waitFor()
  await shot('unit/stratagems')
  expect(errors).toEqual([])
})

test('a section that the player hides stays hidden, on every datasheet and after a restart', async () => {
  const { page, open } = await sheet('/d/orks/boyz')
  await button(page, 'Ranged Weapons').click()
  await end(page).click()
  await page.getByRole('switch', { name: 'Hide Keywords' }).click()
  await button(page, 'Done').click()
  await expect.poll(() => page.getByText('Faction Keywords').count()).toBe(0)
  await page.waitForTimeout(500)

  await open('/unit/warboss?faction=orks')
  await end(page).waitFor()
  await page.getByText('Might Is Right').first().waitFor()
  expect(await page.getByText('Faction Keywords').count()).toBe(0)
  expect(await button(page, 'Ranged Weapons').getAttribute('aria-expanded')).toBe('false')
})

test('the wargear options follow the size of the unit', async () => {
  const { page, shot } = await sheet('/unit/proteus-kill-team?faction=imperial-agents')
  const biker = page.getByText('only in a unit of 10').first()
  await biker.scrollIntoViewIfNeeded()
  await shot('unit/options')
  await button(page, '10 models').click()
  await expect.poll(() => page.getByText('only in a unit of 10').count()).toBe(0)
})

test('no datasheet is wider than the screen of a narrow phone', async () => {
  const { page, open, shot, errors } = await sheet('/unit/captain?faction=space-marines', {
    width: 360,
    height: 800,
  })
  for (const [faction, unit] of [
    ['astra-militarum', 'cadian-command-squad'],
    ['aeldari', 'phantom-titan'],
    ['tyranids', 'ripper-swarms'],
    ['leagues-of-votann', 'ironkin-steeljacks-with-heavy-volkanite-disintegrators'],
  ]) {
    await open(`/unit/${unit}?faction=${faction}`)
    await page.getByText('Rules in play').waitFor()
    const beyond = await page.evaluate(() =>
      [...document.querySelectorAll('#root *')]
        .filter((element) => !element.childElementCount && element.getBoundingClientRect().right > 361)
        .map((element) => element.textContent),
    )
    expect({ unit, beyond }).toEqual({ unit, beyond: [] })
    await shot(`unit/${unit}`)
  }
  expect(errors).toEqual([])
})

test('core abilities of which only the name is printed are explained when tapped', async () => {
  const { page, shot } = await sheet('/unit/captain-in-terminator-armour?faction=space-marines')
  await button(page, 'Can lead').click()
  for (const [name, rule] of [
    ['Deep Strike', /start the battle in Reserves/],
    ['Leader', /can join one of the units/],
  ] as const) {
    await button(page, name).click()
    await page.getByTestId('keyword-card').getByText(rule).waitFor()
    await shot(`unit/${name}`)
    await page.keyboard.press('Escape')
    await page.getByTestId('keyword-card').waitFor({ state: 'detached' })
  }
})

test('the page of an unknown unit says that the datasheet could not be found', async () => {
  const device = await product.device(TABLET)
  await device.seed(FIRST_START_DONE)
  await device.open('/unit/nobody?faction=orks')
  await device.page.getByText('This datasheet could not be found.').waitFor()
})
