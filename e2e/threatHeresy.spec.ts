/*
 * Checks the Horus Heresy Threat Range page on a phone and a tablet against the real data pack.
 * `legionary` prepares storage and answers the request for the pack from a file before any page is
 * opened; `choose` then fills one field at a time through the shared picker. The test builds up
 * one attack, adds a second attacker, and changes their order.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, type Device, FIRST_START_DONE, PHONE, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

/** A device that downloads the data pack as it ships, not the test pack. */
async function legionary(viewport = PHONE): Promise<Device> {
  const device = await product.device(viewport)
  await device.seed(FIRST_START_DONE)
  await device.context.route('**/data/hh3.json', (route) =>
    route.fulfill({ body: readFileSync('server/files/data/hh3.json'), contentType: 'application/json' }),
  )
  return device
}

/**
 * Waits at the end until the picker is gone; otherwise the next call could find the closing picker
 * instead of its own. `field` is matched only at the start of the button's name.
 */
async function choose(page: Page, side: string, field: string, name: string) {
  await page
    .getByTestId(side)
    .getByRole('button', { name: new RegExp(`^${field}`) })
    .click()
  const picker = page.getByTestId('picker')
  await picker.getByLabel('Search').fill(name)
  await picker.getByText(name, { exact: true }).first().click()
  await picker.waitFor({ state: 'detached' })
}

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])(
  'the page calculates bolters against Terminators, then a second attacker after them: %s',
  async (size, viewport) => {
    const { page, open, shot, errors } = await legionary(viewport)
    await open('/hh3/threat?f=legiones-astartes&u=tactical-squad')
    await page.getByTestId('attacker').getByText('Tactical Squad').waitFor()
    await shot(`threat/hh3-empty-${size}`)
    await choose(page, 'attacker', 'Weapon', 'Bolter')
    await choose(page, 'defender', 'Unit', 'Cataphractii Terminator Squad')
    const summary = page.getByTestId('summary')
    await summary.waitFor()
    const more = page.getByTestId('attacker').getByRole('button', { name: /^More .* models attacking$/ })
    // The count starts at 1, so nine clicks make ten models, the number that 0.74 below belongs
    // to.
    for (let models = 1; models < 10; models++) await more.click()
    await summary.getByText('0.74').first().waitFor()
    await shot(`threat/hh3-${size}`)

    // The next attacker strikes at the models that are left.
    await button(page, 'Add Attacker').click()
    const picker = page.getByTestId('picker')
    await picker.getByLabel('Search').fill('Predator')
    await picker.getByText('Predator', { exact: true }).click()
    await page.getByRole('radio', { name: /^Attacker 2: Predator/ }).waitFor()
    await shot(`threat/hh3-two-${size}`)
    // The Predator was Attacker 2; moving it earlier must renumber it as Attacker 1.
    await button(page, /^Move Predator.* earlier$/).click()
    await page.getByRole('radio', { name: /^Attacker 1: Predator/ }).waitFor()
    await page.mouse.move(200, 500)
    await page.mouse.wheel(0, 20_000)
    await page.waitForTimeout(300)
    await shot(`threat/hh3-end-${size}`)
    expect(errors).toEqual([])
  },
)
