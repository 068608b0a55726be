/*
 * Measures how quickly a tablet reacts to taps on its tabs before, during and after the time when
 * a phone turns on Photo Sync with a large picture. It asserts nothing about the times but prints
 * them, sorted, for someone to compare.
 */
import { test } from 'vitest'
import { timed } from '../tools/benchmarks/taps'
import { button, startProduct, type Device } from './harness'
import { pick } from './ownPictures'
import { deviceOf, player } from './players'
const product = startProduct()
test('taps while a photo of 8 MB arrives', async () => {
  const kim = await player(product, 'Kim')
  const [phone, tablet] = [await deviceOf(product, kim), await deviceOf(product, kim)]
  await phone.open('/faction/orks')
  await pick(button(phone.page, 'Use your own art for Orks'), { width: 5000, height: 1833, noisy: true })
  await button(phone.page, 'Your art for Orks').waitFor()
  const on = async ({ page, open }: Device) => {
    await open('/account')
    await page.getByRole('radio', { name: 'Turn Photo Sync on' }).click()
    await button(page, /Sync Now|Syncing…/).waitFor()
  }
  // Init scripts run before the page's own scripts on each navigation. `watch` is sent as source
  // text and can't reach this module's scope, so the helper that it may refer to has to be a
  // global, registered first.
  await tablet.page.addInitScript('globalThis.__name = (named) => named')
  await tablet.page.addInitScript(`(${watch})()`)
  await on(tablet)
  await tablet.open('/')
  const { page } = tablet
  await page.waitForTimeout(2500)
  const slow = await tablet.context.newCDPSession(page)
  // Slows the tablet's processor to a quarter of its speed, so that blocking work shows up in the
  // times.
  await slow.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const taps = async () => {
    const times: number[] = []
    // Even rounds tap Lists and odd rounds HQ, so each tap changes the selected tab and the XPath
    // condition starts out false.
    for (let at = 0; at < 8; at++) {
      const [name, done] = at % 2 ? ['HQ', 'ACTIVE'] : ['Lists', 'NEW']
      times.push(await timed(page, 'click', `count(//*[@role="tab" and @aria-selected="true"]//*[.="${name}"]) > 0`, () => page.getByRole('tab', { name }).click()))
      void done
      await page.waitForTimeout(900)
    }
    // The first number printed is the fastest tap and the eighth the slowest.
    return times.sort((a, b) => a - b).map(Math.round)
  }
  // The times of this first round are dropped; it only warms up the page.
  await taps()
  console.log('IDLE', await taps())
  // Not awaited, so that the phone starts syncing while the tablet is being tapped.
  void on(phone)
  await page.waitForTimeout(3000)
  console.log('BUSY', await taps())
  console.log('BUSY', await taps())
  await phone.page.waitForTimeout(100)
  console.log(await phone.page.getByText(/Syncing with|Up to date|Looking/).first().innerText())
  await page.waitForTimeout(20000)
  console.log('IDLE', await taps())
  console.log(await phone.page.getByText(/Syncing with|Up to date|Looking/).first().innerText(), await phone.page.getByText(/on this device/).first().innerText())
})
function watch() {
  const page = window as any
  // Waits for the next event of this type, then checks the XPath condition once per frame until it
  // holds. The result is the milliseconds since the event's own timestamp, so a delay before the
  // listener ran counts too. The posted task runs after the frame callback has returned.
  page.effect = (type: string, done: string) =>
    new Promise((resolve) => {
      window.addEventListener(type, ({ timeStamp }) => {
        const look = () => {
          if (!document.evaluate(done, document, null, XPathResult.BOOLEAN_TYPE).booleanValue) { requestAnimationFrame(look); return }
          void (globalThis as any).scheduler.postTask(() => resolve(performance.now() - timeStamp), { priority: 'user-blocking' })
        }
        requestAnimationFrame(look)
      }, { capture: true, once: true })
    })
}
