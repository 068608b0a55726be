/*
 * Follows one force from the device that shares it to another that imports it. The sender shows a
 * code and downloads a picture, while the receiver is given texts built directly from the same
 * `FORCE`, so the two devices never exchange anything themselves. Two faulty texts come before the
 * good one, which shows that a failed attempt doesn't block the next.
 */
import { expect, test } from 'vitest'
import { hh3RosterToText } from '../src/hh3/sharing/listText'
import { encodeHH3Share } from '../src/hh3/sharing/shareCode'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { button, startServerAndBrowser } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

const FORCE = withUnits(testForce({ id: 'f', name: 'Pack' }), { 'primary/Troops#0': 'Line Squad' })

test('a force can be shared as text, code and picture, and imported on another device', async () => {
  const sender = await heresyDevice(product, [FORCE])
  await sender.open('/hh3/force/f')
  await button(sender.page, 'Quorvel QR code').click()
  await sender.page.getByTestId('qr-code').waitFor()
  await sender.shot('hh3/force-code')
  const picture = sender.page.waitForEvent('download')
  await button(sender.page, 'Share Image').click()
  expect((await picture).suggestedFilename()).toBe('quorvel-f.png')
  expect(sender.errors).toEqual([])

  const { page, open, shot, errors } = await heresyDevice(product)
  await open('/hh3/rosters')
  await button(page, 'Import List').click()
  const paste = page.getByRole('textbox', { name: 'Army list' })
  await paste.fill('Faction: Orks\nBoyz (80 pts)')
  await page.getByText(/^This does not read as a Quorvel Horus Heresy export/).waitFor()
  // Misspelling the one unit gives a text that is read as an export but names a unit the data
  // lacks, a different case from the foreign list above.
  await paste.fill(hh3RosterToText(TEST_PACK, FORCE).replace('Line Squad', 'Lime Squad'))
  await page.getByText(/^"Lime Squad": not found/).waitFor()
  await shot('hh3/import-issues')
  await paste.fill(encodeHH3Share(FORCE))
  await page.getByText('✓ Legal').waitFor()
  // The double click checks that a hasty player gets one copy: the list below must hold exactly
  // one card.
  await button(page, 'Import This Force').dblclick()
  await page.getByRole('heading', { name: 'Pack' }).waitFor()
  await page.getByText('Line Squad').first().waitFor()
  await button(page, 'Back').last().click()
  await button(page, 'New Force').waitFor()
  await expect.poll(() => page.getByTestId('list-card').count()).toBe(1)
  expect(errors).toEqual([])
})
