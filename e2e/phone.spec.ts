import { afterEach, expect, test } from 'vitest'
import { ktTeam } from '@/killteam/data/teams'
import { newRoster } from '@/killteam/lists/roster'
import { testGang } from '@/necromunda/testing'
import { entry, list } from '@/w40k/lists/testing'
import { testForce } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { type Phone, startPhone } from '../tools/phone/phone'
import { emptyDisk } from '../tools/phone/storage'
import { SETTLED } from './deviceTexts'
import { greenTideBattle } from './greenTide'

let phone: Phone
afterEach(() => phone.close())

test('a list that is made at the first start is there at the next', async () => {
  const disk = emptyDisk()
  phone = startPhone(disk)
  await phone.press('11th Edition')
  await phone.press('Continue')
  await phone.press('Forge New List')
  await phone.press('Aeldari')
  await phone.press('Create List')
  await phone.press('Add Unit')
  await phone.press('Add Asurmen')
  phone.back()
  await phone.see('Asurmen')
  expect(phone.complaints).toEqual([])

  await phone.close()
  phone = startPhone(disk)
  await phone.press('Lists')
  await phone.press('Aeldari 2000')
  await phone.see('Asurmen')
  expect(phone.complaints).toEqual([])
})

test('the pages of all games open, and each of their texts is seen', async () => {
  const disk = emptyDisk()
  const boyz = entry('boyz', { unitId: 'boyz', name: 'Boyz' })
  const texts = {
    ...SETTLED,
    'quorvel.rosters.v1:anon': [list([boyz], { id: 'mine', name: 'Green Tide' })],
    'quorvel.battleSession.v1:anon': greenTideBattle(),
    'quorvel.killteam.rosters.v1': [newRoster('blades', ktTeam('angels-of-death')!, 'Blades', '2026-05-01')],
    'quorvel.necromunda.gangs.v1': [testGang('Rust Kin')],
    'quorvel.hh3rosters.v1': [testForce({ id: 'wolves', name: 'Wolves' })],
  }
  for (const [key, value] of Object.entries(texts))
    disk.texts.set(key, typeof value === 'string' ? value : JSON.stringify(value))
  disk.files.set('file:///documents/hh3-data.json', JSON.stringify(TEST_PACK))
  disk.files.set('file:///documents/hh3-meta.json', JSON.stringify({ sha256: 'invented' }))

  phone = startPhone(disk)
  await phone.see('Resume Battle')
  // Each with words that the page before it hasn't.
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
    await expect.poll(phone.unseen, { message: page }).toEqual([])
  }
  expect(phone.complaints).toEqual([])
})
