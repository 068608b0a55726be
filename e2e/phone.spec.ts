/*
 * Runs the app on simulated phones, pressing and reading texts as a player would. A phone's
 * storage is a disk object that outlives it, so closing a phone and starting another on the same
 * disk amounts to a restart. Tests about accounts, linked battles and downloads start their own
 * server and pass its address to the phones; the others run without one. Several tests end by
 * checking that the phones have collected no complaints.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { ktTeam } from '@/killteam/data/teams'
import { newRoster } from '@/killteam/lists/roster'
import { testGang } from '@/necromunda/testing'
import { entry, list } from '@/w40k/lists/testing'
import { startServer } from '../server/server'
import { lastEmailedCode } from '../server/testing'
import { testForce } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { type Phone, startPhone } from '../tools/phone/phone'
import { createEmptyDisk } from '../tools/phone/storage'
import { FIRST_START_DONE } from './deviceTexts'
import { greenTideBattle } from './greenTide'
import { deviceStorageWithLists } from './harness'
import { linkedPhoneStorage } from './linkedBattle'

/**
 * Each test assigns its main phone here, and the hook closes the one assigned last. A test that
 * restarts must close the earlier phone itself, and a second phone needs its own cleanup.
 */
let phone: Phone
afterEach(() => phone.close())

function diskWith(texts: Record<string, string>) {
  const disk = createEmptyDisk()
  for (const [key, text] of Object.entries(texts)) disk.texts.set(key, text)
  return disk
}

/** Starts a server for one test, and stops it afterwards. */
async function ownServer() {
  // Port 0 lets the system pick a free port, so servers don't collide. Vitest calls onTestFinished
  // after the afterEach hooks, so the main phone is closed before its server stops.
  const server = await startServer({ port: 0 })
  onTestFinished(() => server.close())
  return server
}

test('a list created at the first start is still there at the next start', async () => {
  const disk = createEmptyDisk()
  phone = startPhone(disk)
  await phone.press('11th Edition')
  await phone.press('Continue')
  await phone.press('Forge New List')
  await phone.press('Aeldari')
  await phone.press('Create List')
  await phone.press('Add Unit')
  await phone.press('Add Asurmen')
  // Going back isn't awaited; the next line waits until the list shows the added unit.
  phone.back()
  await phone.see('Asurmen')
  expect(phone.complaints).toEqual([])

  // The first phone has to be gone before the second starts, so that only what reached the disk
  // can carry the list over.
  await phone.close()
  phone = startPhone(disk)
  await phone.press('Lists')
  await phone.press('Aeldari 2000')
  await phone.see('Asurmen')
  expect(phone.complaints).toEqual([])
})

test('the pages of all games open and show their texts', async () => {
  const disk = createEmptyDisk()
  const boyz = entry('boyz', { unitId: 'boyz', name: 'Boyz' })
  const texts = {
    ...FIRST_START_DONE,
    'quorvel.rosters.v1:anon': [list([boyz], { id: 'mine', name: 'Green Tide' })],
    'quorvel.battleSession.v1:anon': greenTideBattle(),
    'quorvel.killteam.rosters.v1': [newRoster('blades', ktTeam('angels-of-death')!, 'Blades', '2026-05-01')],
    'quorvel.necromunda.gangs.v1': [testGang('Rust Kin')],
    'quorvel.hh3rosters.v1': [testForce({ id: 'wolves', name: 'Wolves' })],
  }
  // Values that are already texts are stored unchanged. Encoding them again would wrap them in
  // quotes; only the objects and arrays built above need JSON.
  for (const [key, value] of Object.entries(texts))
    disk.texts.set(key, typeof value === 'string' ? value : JSON.stringify(value))
  disk.files.set('file:///documents/hh3-data.json', JSON.stringify(TEST_PACK))
  disk.files.set('file:///documents/hh3-meta.json', JSON.stringify({ sha256: 'invented' }))

  phone = startPhone(disk)
  await phone.see('Resume Battle')
  // Each page with words that the previous one doesn't have.
  for (const [page, words] of [
    ['/rosters', 'New lists become active'],
    ['/roster/mine', 'List Notes'],
    ['/roster/add?id=mine', 'Beastboss'],
    ['/faction/orks', '11th Edition'],
    ['/battle/track', 'Next Phase'],
    ['/threat-range', 'Defender'],
    ['/rules/stratagems', 'Insane Bravery'],
    ['/settings', 'App Theme'],
    ['/account', 'Welcome back'],
    ['/collection', 'Your Shelf'],
    ['/community', 'CLUBS & VENUES'],
    ['/events', 'Join an Event'],
    ['/killteam/roster/blades', 'Composition'],
    ['/necromunda/gang/Rust%20Kin', 'Reputation'],
    ['/hh3/force/wolves', 'Rite Of War'],
  ] as const) {
    phone.open(page)
    await phone.see(words)
    // Polls until nothing is left unseen on the page. The path serves as the message, so a failure
    // tells which page of the loop it was.
    await expect.poll(phone.unseen, { message: page }).toEqual([])
  }
  expect(phone.complaints).toEqual([])
})

test('an account’s lists are synced between two phones, including changes made offline', async () => {
  const server = await ownServer()
  phone = startPhone(
    diskWith(deviceStorageWithLists([list([], { id: 'mine', name: 'Green Tide' })])),
    server.url,
  )
  // The second phone starts without any list, so the one it shows later must have come from the
  // server.
  const other = startPhone(diskWith(FIRST_START_DONE), server.url)
  onTestFinished(() => other.close())
  // The first press chooses signing in by code, and the second, after the address is filled in,
  // requests it. The code is then taken from the server's test helper instead of a mailbox.
  const signIn = async (on: Phone) => {
    await on.see('Lists')
    on.open('/account')
    await on.press('Email me a code')
    await on.see('Sign in with a code')
    await on.fill('Email', 'ana@example.com')
    await on.press('Email me a code')
    await on.see('Verify')
    await on.fill('Enter Code', lastEmailedCode(server, 'ana@example.com'))
    await on.press('Verify')
  }
  await signIn(phone)
  // Only the first sign-in passes through these steps and asks for a name. The second phone, on
  // the same account, goes straight to the profile.
  await phone.press('Got It')
  await phone.fill('Your name', 'Ana')
  await phone.press('Continue')
  await phone.see('Save Profile')
  phone.open('/rosters')
  await signIn(other)
  await other.see('Save Profile')
  other.open('/rosters')
  await other.see('Green Tide')
  expect([...phone.complaints, ...other.complaints]).toEqual([])

  other.network(false)
  await other.press('Duplicate list')
  // The copy must appear while the network is still off, so creating it can't depend on the
  // server.
  await other.see('Green Tide (copy)')
  other.network(true)
  const stored = async () => (await server.db.query('select id from rosters')).rows.length
  // Two rows mean that the copy has reached the server. Without this wait, the first phone could
  // reconnect too early and find nothing new.
  await expect.poll(stored).toBe(2)
  // Switching the network off and on makes the first phone reconnect, after which it must show the
  // copy.
  phone.network(false)
  phone.network(true)
  await phone.see('Green Tide (copy)')
})

test('a linked battle continues after one phone was in the background and the other offline', async () => {
  const server = await ownServer()
  // Both phones hold the same battle from opposite sides, hence the swapped names and the
  // different last argument.
  phone = startPhone(diskWith(linkedPhoneStorage('Green Tide', 'Tomb Guard', 'me')), server.url)
  const other = startPhone(diskWith(linkedPhoneStorage('Tomb Guard', 'Green Tide', 'opponent')), server.url)
  onTestFinished(() => other.close())
  const phones = [phone, other]
  for (const one of phones) {
    await one.see('Resume Battle')
    one.open('/battle/track')
  }
  // Both connections must be up before one is interrupted; otherwise the test would show a first
  // connection instead of a resumed one.
  for (const one of phones) await one.see('● LIVE')
  phone.show(false)
  // The first point is gained online while the other phone is in the background, the second
  // offline. The total of 2 therefore needs both: an update missed in the background and one held
  // back until the network returned.
  await other.press('Tomb Guard, CP Gained up')
  other.network(false)
  await other.press('Tomb Guard, CP Gained up')
  await other.see('Tomb Guard, 10 VP, Primary 0, Secondary 0, CP 2')
  other.network(true)
  phone.show(true)
  await phone.see('Tomb Guard, 10 VP, Primary 0, Secondary 0, CP 2')
  // Now in the other direction, to show that the phone back from the background can also send and
  // not just receive.
  await phone.press('Green Tide, CP Gained up')
  await other.see('Green Tide, 10 VP, Primary 0, Secondary 0, CP 1')
})

test('the Horus Heresy is downloaded once, and opens without a network from then on', async () => {
  const server = await ownServer()
  const disk = diskWith(FIRST_START_DONE)
  phone = startPhone(disk, server.url)
  await phone.press('Switch to The Horus Heresy')
  await phone.see('Forge New Force')
  await phone.close()
  // The same disk but no server address, so the forces must come from what the first start saved.
  phone = startPhone(disk)
  await phone.press('Browse Forces')
  await phone.see('Alpha Legion')
  expect(phone.complaints).toEqual([])
})
