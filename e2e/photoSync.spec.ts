/*
 * Syncs one banner picture between a phone and a tablet signed in to the same account, then syncs
 * its removal. The phone picks and frames the picture before Photo Sync is on anywhere, so
 * everything the tablet shows must have come across afterwards. Both devices stay open to the end,
 * since the removal is made on the tablet and observed on the phone.
 */
import { expect, test } from 'vitest'
import { button, type Device, restart, startServerAndBrowser, TABLET } from './harness'
import { drawnPicture, ownPictureSources, pickPicture } from './ownPictures'
import { player, signedInDevice } from './players'

const product = startServerAndBrowser()

async function turnOn({ page, open }: Device) {
  await open('/account')
  await page.getByRole('radio', { name: 'Turn Photo Sync on' }).click()
  await button(page, /Sync Now|Syncing…/).waitFor()
}

test('a banner picture of 3 MB reaches the player’s other device, where the chosen part of it is shown', async () => {
  const kim = await player(product, 'Kim')
  const [phone, tablet] = [await signedInDevice(product, kim), await signedInDevice(product, kim, TABLET)]
  await phone.open('/faction/orks')
  const noisy = { width: 3000, height: 1800, noisy: true }
  // Proves that the drawn file really exceeds 3,000,000 bytes; a picture that compressed well
  // would make the transfer too small for this test.
  expect((await drawnPicture(phone.page, noisy)).buffer.length).toBeGreaterThan(3_000_000)
  await pickPicture(button(phone.page, 'Use your own art for Orks'), noisy)
  const band = phone.page.getByTestId('photo-band-window')
  await band.locator('img').waitFor()
  await phone.page.waitForTimeout(400)
  const { x, y, width, height } = (await band.boundingBox())!
  await phone.page.mouse.move(x + width / 2, y + height / 2)
  await phone.page.mouse.down()
  // Drags the picture 200 pixels up, in four moves, so that the chosen part differs clearly from
  // the untouched framing. The check of `top` on the tablet relies on this.
  await phone.page.mouse.move(x + width / 2, y + height / 2 - 200, { steps: 4 })
  await phone.page.mouse.up()
  await button(phone.page, 'Done').click()
  await button(phone.page, 'Your art for Orks').waitFor()

  await turnOn(phone)
  await turnOn(tablet)
  const progress = tablet.page.getByText(/receiving 1 of 1/)
  await progress.waitFor()
  for (const { page } of [phone, tablet]) await page.getByText(/^Syncing with/).scrollIntoViewIfNeeded()
  await phone.shot('photos/syncing')
  await tablet.shot('photos/syncing-tablet')
  // The tablet has already reported receiving the photo, so the restarted app has to reach the
  // finished state by itself.
  await restart(tablet.page)
  await tablet.page.getByText('Up to date with your browser.').waitFor()
  await tablet.page.getByText(/^1 photo on this device/).waitFor()
  await tablet.shot('photos/synced')

  await tablet.open('/faction/orks')
  await expect.poll(() => ownPictureSources(tablet.page.locator('body'))).toHaveLength(1)
  // Divides the image's offset by its height, both read from the parent's inline style. A top of
  // -30 and a height of 120 give -0.25, which passes; -6 and 120 give -0.05, which fails.
  const place = (device: Device) =>
    device.page.locator('img[src^="blob:"]').evaluate((image) => {
      const { top, height } = (image.parentElement as HTMLElement).style
      return Number.parseFloat(top) / Number.parseFloat(height) < -0.1
    })
  expect([await place(tablet)]).toEqual([true])
  await tablet.shot('photos/synced-faction')

  // Deletions are synced, too.
  await button(tablet.page, 'Your art for Orks').click()
  await button(tablet.page, 'Remove').click()
  await button(tablet.page, 'Remove photo').click()
  await phone.page.getByText(/^0 photos on this device/).waitFor()
  expect([...phone.errors, ...tablet.errors]).toEqual([])
})
