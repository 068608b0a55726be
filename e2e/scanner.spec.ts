import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { qrModules } from '../src/ui/qr'
import { PHONE, SETTLED, startProduct } from './harness'

/** A film of one grey picture that shows a QR code, as a camera might see it. */
function filmOf(text: string): Buffer {
  const [width, height, scale] = [640, 480, 6]
  const { size, data } = qrModules(text, 'M')!
  const light = Buffer.alloc(width * height, 235)
  const [left, top] = [width, height].map((side) => Math.floor((side - size * scale) / 2)) as [number, number]
  for (let y = 0; y < size * scale; y++) {
    for (let x = 0; x < size * scale; x++) {
      const dark = data[Math.floor(y / scale) * size + Math.floor(x / scale)]
      if (dark) light[(top + y) * width + left + x] = 16
    }
  }
  const noColour = Buffer.alloc((width * height) / 2, 128)
  const head = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip C420jpeg\n`)
  return Buffer.concat([
    head,
    ...Array.from({ length: 10 }, () => [Buffer.from('FRAME\n'), light, noColour]).flat(),
  ])
}

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
writeFileSync(film, filmOf('https://example.org/builder/#/pretty?l=ABCDEFGH23'))
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startProduct([
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-video-capture=${film}`,
])

test('a short link is scanned, and nothing is asked of foreign hosts', async () => {
  const { page, seed, open, shot } = await product.device(PHONE, { permissions: ['camera'] })
  const foreign: string[] = []
  page.on('request', (request) => {
    const url = request.url()
    if (!/^(?:blob|data):/.test(url) && !url.startsWith(product.url)) foreign.push(url)
  })
  await seed(SETTLED)
  await page.route('**/rpc/list_link', (route) => route.fulfill({ json: null }))
  await open('/roster/import')
  await page.getByRole('button', { name: 'Scan a Quorvel QR code' }).click()
  await page.getByText('Point at a Quorvel army-list QR code').waitFor()
  await shot('import/scanner')
  await page.getByText(/^This link does not open a list/).waitFor()
  expect(foreign).toEqual([])
})
