import { setTimeout as pause } from 'node:timers/promises'
import { onTestFinished, test } from 'vitest'
import { startServer } from '../server/server'
import { hasWebKit } from '../tools/workshop/chromium.mjs'
import { FIRST_START_DONE, writeStoredTexts } from './deviceTexts'
import { WEB_DIR } from './harness'
import { startWebKit } from './webkit'

/**
 * Runs only where WebKit is installed. Unlike other browsers, Safari keeps pages that were left, and shows them again
 * on Back.
 */
const inSafari = test.skipIf(!hasWebKit())

async function settledDevice() {
  const server = await startServer({ port: 0, webDir: WEB_DIR })
  onTestFinished(server.close)
  const webkit = await startWebKit()
  const open = (path: string) => webkit.go(server.url + path)
  await open('/favicon.ico')
  await webkit.run(writeStoredTexts, FIRST_START_DONE)
  return {
    ...webkit,
    open,
    async makeList(name: string) {
      await open('/roster/new')
      await webkit.type('List name', name)
      await webkit.press('Necrons')
      await webkit.press('Create List')
      await webkit.sees('+ ADD UNIT')
    },
  }
}

/** Keeps the app's database busy, so that every read waits until the page is left. */
const holdStore = () =>
  new Promise<void>((resolve) => {
    const opening = indexedDB.open('quorvel')
    opening.onsuccess = () => {
      const writing = opening.result.transaction('texts', 'readwrite')
      const goOn = () => {
        writing.objectStore('texts').count().onsuccess = goOn
        resolve()
      }
      goOn()
      addEventListener('pagehide', () => writing.abort())
    }
  })

inSafari(
  'leaving the app while it is still starting blocks neither the next start nor a new list',
  async () => {
    const { run, aside, open, makeList, sees } = await settledDevice()
    await run(holdStore)
    await aside(async () => {
      await open('/rosters')
      await open('/favicon.ico')
    })
    await makeList('Tomb World')
    await open('/rosters')
    await sees('Tomb World')
  },
)

inSafari('a player who goes back to an earlier page finds the list that was made since', async () => {
  const { run, open, makeList, sees } = await settledDevice()
  await open('/rosters')
  await sees('New List')
  const left = await run(() => history.length)
  await makeList('Tomb World')
  await run((to) => history.go(to - history.length), left)
  await sees('Tomb World')
})

inSafari('going back to a page with an unsaved note doesn’t remove a list that was made since', async () => {
  const { run, open, makeList, type, sees } = await settledDevice()
  await makeList('Tomb World')
  await type('Links, reminders, anything you want to keep with this list.', 'Bring dice')
  const left = await run(() => history.length)
  await makeList('Silent King')
  await run((to) => history.go(to - history.length), left)
  await sees('+ ADD UNIT')
  await open('/rosters')
  await sees('Silent King')
})

inSafari('typed text is still there after the player has followed a link away and come back', async () => {
  const { run, open, makeList, type, sees } = await settledDevice()
  const leave = () => open('/favicon.ico')
  await makeList('Tomb World')
  await type('Links, reminders, anything you want to keep with this list.', 'Bring dice')
  await pause(1500)
  const list = await run(() => location.pathname)
  await leave()
  await open(list)
  await sees('Bring dice')
  await open('/report-bug')
  await type('Discord handle or email', 'ann')
  await leave()
  await open('/report-bug')
  await sees('You filled this in earlier, but didn’t finish.')
})
