// `npx tsx tools/benchmarks/photos.ts`: measures how long the Lists tab, the editor and the battle sheets take to open,
// first without pictures, then with the player's own pictures of 30 units and 30 lists. Each picture has 3000 × 3000
// pixels, and the processor is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Locator, Page } from 'playwright-core'
import { copyPhotoKey, listCoverKey } from '../../src/basics/photoKeys'
import { PHOTO_INDEX_KEY } from '../../src/photos/photoStore'
import { benchmarkPageActions, storedList, type TapPosition, timeTap } from './taps'

const COUNT = 30
const list = {
  ...storedList((units) =>
    Array.from({ length: COUNT }, () => units.find(({ id }) => id === 'intercessor-squad')!),
  ),
  openPlay: true,
}
/**
 * These 29 lists have no units; together with the main list they make the 30 covers.
 */
const others = Array.from({ length: COUNT - 1 }, (_, at) => ({
  ...list,
  id: `other-${at}`,
  name: `Other ${at}`,
  units: [],
}))
/**
 * The order counts. Positions 0 to 29 are pictures of units and 30 to 59 are covers, and
 * storePictures relies on this split when it chooses a small copy. The position also gives the
 * file name that links an index entry to its stored record.
 */
const keys = [
  ...list.units.map(({ uid, unitId }) => copyPhotoKey('space-marines', unitId, uid)),
  ...[list, ...others].map(({ id }) => listCoverKey(id)),
]
const EDGE = 3000
/** Sizes of the small copies that the app stores: of pictures of units, and of covers. */
const SMALL = [640, 1200]
const photo = (key: string, at: number) => ({
  key,
  file: `${at}.jpg`,
  bytes: 1e6,
  addedAt: 1,
  width: EDGE,
  height: EDGE,
  band: 0.4,
})

/** Runs in the page: stores the pictures as the app does, large and small. */
async function storePictures({ count, edge, small }: { count: number; edge: number; small: number[] }) {
  // The rectangles are placed by multiplication and remainder, so every run draws the same
  // picture. They give the encoder detail to work on, where an empty canvas would shrink to a tiny
  // file.
  const drawn = (size: number, type: string) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
    const context = canvas.getContext('2d')!
    for (let at = 0; at < 4000; at++) {
      context.fillStyle = `hsl(${(at * 47) % 360} 60% ${20 + (at % 60)}%)`
      context.fillRect((at * 733) % size, (at * 389) % size, size / 9, size / 14)
    }
    return new Promise<Blob | null>((done) => canvas.toBlob(done, type, 0.82))
  }
  const original = await drawn(edge, 'image/jpeg')
  const copies = await Promise.all(small.map((size) => drawn(size, 'image/webp')))
  // The object store is created only if the database does not exist yet at this version; otherwise
  // the existing one is opened as it is.
  const database = await new Promise<IDBDatabase>((resolve) => {
    const request = indexedDB.open('quorvel-photos', 1)
    request.onupgradeneeded = () => request.result.createObjectStore('files')
    request.onsuccess = () => resolve(request.result)
  })
  const transaction = database.transaction('files', 'readwrite')
  // Writes 60 records for a count of 30. Record 29 gets the first small size, 640, and record 30
  // the second, 1200. With an empty list of sizes there is no copy to take, so "small" stays
  // undefined and only the original is stored.
  for (let at = 0; at < 2 * count; at++)
    transaction
      .objectStore('files')
      .put({ original: original?.slice(), small: copies[at < count ? 0 : 1]?.slice(), at: 0 }, `${at}.jpg`)
  // The records are certain to be written only once the transaction completes, so the page must
  // not go on before. The handler is set in the same task as the writes, so the event cannot come
  // too early.
  await new Promise<void>((resolve) => {
    transaction.oncomplete = () => resolve()
  })
  database.close()
}

/**
 * The argument has three cases: undefined stores no pictures and leaves the index empty, a list of
 * sizes stores originals with small copies, and an empty list stores originals alone.
 */
async function measure(title: string, small?: number[]) {
  console.log(`\n${title}`)
  const index = small === undefined ? {} : Object.fromEntries(keys.map((key, at) => [key, photo(key, at)]))
  await benchmarkPageActions(
    list,
    (page) => page.getByText('Active Force').first(),
    async ({ page, note }) => {
      // The pause lets work from the step before settle, so that it is not counted in the next
      // tap.
      const tap = async (what: string, done: string, target: Locator, place?: TapPosition) => {
        await page.waitForTimeout(1200)
        note(what, await timeTap(page, done, target, place))
      }
      const tab = (name: string) => page.getByRole('tab', { name, exact: true })
      await tap('open the Lists tab', 'count(//*[@data-testid="list-card"]) > 4', tab('Lists'))
      await tap('open the battle sheets', 'count(//*[.="Intercessor Squad"]) > 8', tab('Battle Sheets'))
      // Goes back to the lists without timing it, because the card of the next step is on that
      // tab.
      await tab('Lists').click()
      const card = page.getByRole('button', { name: 'List', exact: true }).first()
      await tap('open the editor', 'count(//*[starts-with(@data-testid, "unit-u")]) > 3', card, {
        x: 30,
        y: 20,
      })
      const first = page.getByTestId('unit-u0')
      await first.scrollIntoViewIfNeeded()
      const row = first.getByRole('button').first()
      await tap('open a unit', 'count(//*[@data-testid="unit-u0"]//*[@aria-expanded="true"]) > 0', row, {
        x: 20,
        y: 15,
      })
      // The total is read before the tap, since the tap counts as done when no points field shows
      // this old text any more. For that, the copied unit has to change the total.
      const points = await page.getByTestId('points-used').innerText()
      const copy = first.getByRole('button', { name: 'Duplicate Intercessor Squad' })
      await tap('duplicate it', `not(//*[@data-testid="points-used"][.="${points}"])`, copy)
    },
    {
      path: '/',
      texts: {
        'quorvel.rosters.v1:anon': JSON.stringify([list, ...others]),
        [PHOTO_INDEX_KEY]: JSON.stringify(index),
      },
      prepare: async (page: Page) => {
        // The function is sent to the page as text and cannot reach the constants of this module
        // there, so it gets all it needs as arguments.
        if (small !== undefined) await page.evaluate(storePictures, { count: COUNT, edge: EDGE, small })
      },
    },
  )
}

async function measureAll() {
  await measure('without pictures')
  await measure('with pictures', SMALL)
  if (process.argv.includes('--originals')) await measure('with pictures that have no small copies', [])
}

void measureAll()
