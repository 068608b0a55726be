import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { qrCodeFilm } from './cameraFilm'
import { FIRST_START_DONE, PHONE, startServerAndBrowser } from './harness'

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
writeFileSync(film, qrCodeFilm('https://example.org/builder/#/pretty?l=ABCDEFGH23'))
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startServerAndBrowser({
  browserArgs: [
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-video-capture=${film}`,
  ],
})

test('a short link can be scanned, and no foreign host is contacted', async () => {
  const { page, seed, open, shot } = await product.device(PHONE, { permissions: ['camera'] })
  const foreign: string[] = []
  page.on('request', (request) => {
    const url = request.url()
    if (!/^(?:blob|data):/.test(url) && !url.startsWith(product.url)) foreign.push(url)
  })
  await seed(FIRST_START_DONE)
  await page.route('**/rpc/list_link', (route) => route.fulfill({ json: null }))
  await open('/roster/import')
  await page.getByRole('button', { name: 'Scan a Quorvel QR code' }).click()
  await page.getByText('Point at a Quorvel army-list QR code').waitFor()
  await shot('import/scanner')
  await page.getByText(/^This link does not open a list/).waitFor()
  expect(foreign).toEqual([])
})
