/*
 * Plays one battle between two mustered forces, from setup through to the victory screenshot, at
 * phone and at tablet size, saving pictures along the way. Both forces are built once from the
 * server's data file and seeded into each device before its page opens. There are no assertions: a
 * click or wait that finds nothing within ten seconds ends the run, and the collected errors are
 * printed at the end.
 */
import { readFileSync } from 'node:fs'
import { test } from 'vitest'
import type { HH3Data } from '../src/hh3/data/records'
import { newHH3Roster } from '../src/hh3/lists/force'
import { fillSlot } from '../src/hh3/lists/slotFilling'
import { slotsOf } from './scratchSlots'
import { button, PHONE, SETTLED, startProduct, TABLET } from './harness'

const product = startProduct()
const data: HH3Data = JSON.parse(readFileSync('server/files/data/hh3.json', 'utf8'))

/**
 * Each fill returns the force that the next slot search works on, so the order of the names
 * decides who gets which slot. An unknown name throws, while a unit without a slot is logged and
 * skipped, so a force can end up smaller than its list.
 */
function muster(name: string, legion: string, allegiance: 'loyalist' | 'traitor', units: string[]) {
  let force = newHH3Roster(data, { name, legion, allegiance, pointsLimit: 3000 })
  for (const unitName of units) {
    const faction = data.factions.find((f) => [legion, 'legiones-astartes'].includes(f.id) && f.units.some((u) => u.name === unitName))
    const unit = faction?.units.find((u) => u.name === unitName)
    if (!unit || !faction) throw new Error(unitName)
    const slot = slotsOf(data, force, unit)
    if (!slot) { console.log('no slot for', unitName); continue }
    force = fillSlot(data, force, slot.det, slot.key, faction.id, unit.id)
  }
  return force
}

const forces = [
  { ...muster('Hounds of Angron', 'world-eaters', 'traitor', ['Praetor', 'Librarian', 'Tactical Squad', 'Assault Squad', 'Despoiler Squad', 'Rhino', 'Rhino', 'Angron']), id: 'a' },
  { ...muster('First Company', 'sons-of-horus', 'traitor', ['Praetor', 'Centurion', 'Tactical Squad', 'Tactical Squad', 'Rhino', 'Horus Lupercal']), id: 'b' },
]

test.each([['phone', PHONE], ['tablet', TABLET]] as const)('look %s', async (name, size) => {
  const device = await product.device(size)
  await device.seed({ ...SETTLED, 'quorvel.hh3rosters.v1': JSON.stringify(forces) })
  const { page, open, errors } = device
  page.setDefaultTimeout(10_000)
  const shot = (n: string) => page.screenshot({ path: `e2e/shots/hh3b/${name}-${n}.png` })
  // A plain screenshot covers just the viewport, so the window is stretched to 3600 pixels, given
  // time to lay out again, and then put back for the steps that follow.
  const full = async (n: string) => {
    await page.setViewportSize({ width: size.width, height: 3600 })
    await page.waitForTimeout(300)
    await shot(n)
    await page.setViewportSize(size)
  }
  await open('/hh3')
  await button(page, /Start Battle/).click()
  await page.getByRole('heading', { name: 'Muster For War' }).waitFor()
  await button(page, /^Hounds of Angron/).first().click()
  await button(page, /^First Company/).nth(1).click()
  await button(page, /^Core Mission 1/).click()
  await full('1-setup')
  await button(page, 'Begin The Battle').click()
  await page.getByRole('heading', { name: 'Hounds of Angron Acts' }).waitFor()
  await full('2-start')
  // The number of clicks counts from the sub-phase the battle is in now. Changing one of these
  // loops shifts every later stop.
  for (let i = 0; i < 2; i++) await button(page, 'Next Sub-Phase').click()
  await full('3-move')
  await button(page, /^Rhino/).first().click()
  await page.getByText('Unit Condition').waitFor()
  await page.waitForTimeout(400)
  await shot('4-rhino')
  await full('4-rhino-full')
  await button(page, 'Done').click()
  await page.waitForTimeout(400)
  await button(page, /^Reposition/).first().click()
  await page.waitForTimeout(500)
  await shot('5-declare')
  await page.keyboard.press('Escape')
  await page.waitForTimeout(400)
  for (const unit of ['Praetor']) {
    // Each force musters one Praetor, so the indexes 0 and 1 reach one on each side, and both are
    // marked as locked before the challenge.
    for (const at of [0, 1]) {
      await button(page, new RegExp(`^${unit}`)).nth(at).click()
      await button(page, /^Locked In Combat/).click()
      await page.waitForTimeout(200)
      await button(page, 'Done').click()
      await page.waitForTimeout(400)
    }
  }
  for (let i = 0; i < 5; i++) await button(page, 'Next Sub-Phase').click()
  await full('6-challenge')
  await button(page, 'Walk A Challenge').click()
  await page.waitForTimeout(400)
  await button(page, /Champion: /).first().click()
  await button(page, /Champion: /).nth(1).click()
  await shot('7-challenge')
  await full('7-challenge-full')
  await page.keyboard.press('Escape')
  await page.waitForTimeout(400)
  for (let i = 0; i < 5; i++) await button(page, 'Next Sub-Phase').click()
  await full('8-victory')
  console.log(errors)
}, 120_000)
