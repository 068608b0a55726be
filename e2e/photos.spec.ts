/*
 * Exercises a player's own pictures on a single device: sharing between units, framing a banner,
 * refused files and stored pictures that no longer decode. The tests tell pictures apart by the
 * image sources found in the page, and poll them because a picture appears some time after it was
 * picked. Several restart or reload the page to show that the result comes from the device's
 * storage and not from memory.
 */
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { button, deviceStorageWithLists, PHONE, restart, startServerAndBrowser, TABLET } from './harness'
import { corruptStoredPictures, drawnPicture, ownPictureSources, pickPicture } from './ownPictures'

const product = startServerAndBrowser({ pagesAhead: true })

const boyz = (uid: string) => entry(uid, { unitId: 'boyz', name: 'Boyz', points: 75 })
const WAAAGH = list([boyz('u0'), boyz('u1')], { id: 'waaagh', name: 'Da Green Wave' })

/**
 * Seeds the storage before a test opens its first page, so the app already finds the list with two
 * Boyz units when it starts.
 */
async function device(viewport = PHONE) {
  const opened = await product.device(viewport)
  await opened.seed(deviceStorageWithLists([WAAAGH]))
  return opened
}

test('two units share a picture until one of them gets its own', async () => {
  const { page, open, shot, errors } = await device()
  await open('/roster/waaagh')
  const unit = (uid: string) => page.getByTestId(`unit-${uid}`)
  // Gives the first picture source in the unit's row, or undefined while the row has none, which
  // is why callers poll it.
  const art = async (uid: string) => (await ownPictureSources(unit(uid).getByTestId('row-art')))[0]
  await unit('u0').getByRole('button', { name: 'Boyz', exact: true }).click()
  await pickPicture(button(page, 'Add your photo of this model'), { width: 1500, height: 1500 })
  // The picture was added through u0, so its appearance on u1 shows that copies of a unit share
  // it.
  await expect.poll(() => art('u1')).toBeTruthy()
  expect(await art('u0')).toBe(await art('u1'))
  await shot('photos/editor')

  await unit('u0').getByRole('button', { name: 'Boyz', exact: true }).click()
  await unit('u1').getByRole('button', { name: 'Boyz', exact: true }).click()
  await unit('u1').getByRole('button', { name: 'Change your photo of this model' }).click()
  await page.getByText('Shared by all 2 copies in this list.').waitFor()
  await page.waitForTimeout(400)
  await shot('photos/viewer')
  // Different colours and size make this a different picture from the shared one, and it is meant
  // for u1 alone.
  await pickPicture(button(page, 'This Copy Only'), {
    width: 900,
    height: 900,
    colours: ['#22336f', '#7a2a6f'],
  })
  await page.getByTestId('photo-viewer').waitFor({ state: 'detached' })
  await expect.poll(async () => (await art('u0')) !== (await art('u1'))).toBe(true)
  await shot('photos/own-copy')

  await restart(page)
  // Requires a source for u0 first. Right after the restart u0 may have none yet, and undefined
  // would differ from u1's source and end the poll too early.
  await expect.poll(async () => (await art('u0')) && (await art('u0')) !== (await art('u1'))).toBe(true)
  await unit('u1').getByRole('button', { name: 'Boyz', exact: true }).click()
  await unit('u1').getByRole('button', { name: 'Change your photo of this model' }).click()
  await page.getByText('UNIT PHOTO · THIS COPY').waitFor()
  await button(page, 'Remove').click()
  await button(page, "Remove this copy's photo").click()
  // With its own picture removed, u1 falls back to the shared one, so both rows have the same
  // source again.
  await expect.poll(async () => (await art('u0')) === (await art('u1'))).toBe(true)
  expect(errors).toEqual([])
})

test('the player can choose which part of a banner picture is shown, and the picture is available offline', async () => {
  const { page, context, open, shot, errors } = await device()
  await open('/')
  const camera = button(page, 'Use your own art for Da Green Wave')
  await pickPicture(camera, { width: 4000, height: 3000 })
  await page.getByText('Choose The Band').waitFor()
  await page.waitForTimeout(400)
  await shot('photos/band')
  await button(page, 'Cancel').click()
  // The button has its first name again, so cancelling the framing has saved nothing.
  await camera.waitFor()

  await pickPicture(camera, { width: 4000, height: 3000 })
  const band = page.getByTestId('photo-band-window')
  await band.locator('img').waitFor()
  await page.waitForTimeout(400)
  const { x, y, width, height } = (await band.boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  // Moves 200 pixels down in four steps, so the page receives several move events as in a real
  // drag and not a single jump.
  await page.mouse.move(x + width / 2, y + height / 2 + 200, { steps: 4 })
  await page.mouse.up()
  await button(page, 'Done').click()
  await button(page, 'Your art for Da Green Wave').waitFor()
  await page.getByTestId('photo-band').waitFor({ state: 'detached' })
  await shot('photos/hq')

  await restart(page)
  const own = button(page, 'Your art for Da Green Wave')
  await own.waitFor()
  // The network goes only after the restarted page has loaded. The Lists tab must then show the
  // picture without fetching it.
  await context.setOffline(true)
  await page.getByRole('tab', { name: 'Lists' }).click()
  await expect.poll(() => ownPictureSources(page.getByTestId('list-card'))).toHaveLength(1)
  await shot('photos/lists')
  await context.setOffline(false)
  await page.getByRole('tab', { name: 'HQ' }).click()
  await own.click()
  await button(page, 'Reframe').waitFor()
  await page.waitForTimeout(400)
  await shot('photos/banner-viewer')
  // Requests that failed while the context was offline are expected; every other error still fails
  // the test.
  expect(errors.filter((error) => !error.includes('ERR_INTERNET_DISCONNECTED'))).toEqual([])
})

test('the app says so if the first picture is too large, or if the device has no room for it', async () => {
  const { page, open, shot } = await device(TABLET)
  await open('/faction/orks')
  const camera = button(page, 'Use your own art for Orks')
  const file = await drawnPicture(page, { width: 300, height: 110 })
  // Starts listening before the click, because a chooser that opened earlier than the listener
  // would be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), camera.click()])
  // Appends 8,000,000 zero bytes to a picture that was drawn properly, so its size is the reason
  // for the refusal and not its content.
  await chooser.setFiles({ ...file, buffer: Buffer.concat([file.buffer, Buffer.alloc(8_000_000)]) })
  await page.getByText('That image is too large. Crop it or pick a smaller one.').waitFor()
  await shot('photos/too-large')
  await button(page, 'OK').click()

  const [again] = await Promise.all([page.waitForEvent('filechooser'), camera.click()])
  // Has the name and type of a JPEG but holds plain text, so it passes as an image until it is
  // decoded.
  await again.setFiles({ name: 'x.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('no picture') })
  await page.getByText('That image could not be loaded. Try another one.').waitFor()
  await button(page, 'OK').click()

  // Makes every IndexedDB `put` in this page throw as if the disk were full. The replacement lasts
  // as long as the page does, so this case comes last in the test.
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await pickPicture(camera, { width: 300, height: 110 })
  await page.getByText('This device could not save the photo. Free some space and try again.').waitFor()
})

test('a picture that can no longer be drawn is replaced by the app’s own art, until there is a new one', async () => {
  const { page, open } = await device(TABLET)
  await open('/faction/orks')
  await pickPicture(button(page, 'Use your own art for Orks'), { width: 300, height: 110 })
  const own = button(page, 'Your art for Orks')
  await own.waitFor()
  await expect.poll(() => ownPictureSources(page.locator('body'))).toHaveLength(1)
  await page.evaluate(corruptStoredPictures)
  // The reload makes the app read the damaged pictures from storage instead of going on with those
  // it had already loaded.
  await page.reload()
  await own.waitFor()
  // The button still says that there is own art, yet no own picture is drawn.
  await expect.poll(() => ownPictureSources(page.locator('body'))).toEqual([])
  await own.click()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Replace').click()])
  await chooser.setFiles({ name: 'x.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('no picture') })
  const refusal = page.getByText('That image could not be loaded. Try another one.')
  await refusal.waitFor()
  await page.getByTestId('photo-viewer').getByRole('button', { name: 'Close' }).click()
  await own.click()
  await button(page, 'Replace').waitFor()
  // `count` doesn't wait, so the reopened viewer must be there first. The message from the earlier
  // attempt may not come back with it.
  expect(await refusal.count()).toBe(0)
  await pickPicture(button(page, 'Replace'), { width: 330, height: 121 })
  await expect.poll(() => ownPictureSources(page.locator('body'))).toHaveLength(1)
})
