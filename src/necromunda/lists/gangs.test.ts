import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createSkirmishGameStore } from '@/lists/skirmishGameStore'
import { syncPhonesUntil } from '@/lists/testing/syncPhonesUntil'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { startServer } from '../../../server/server'
import { connect, signUp } from '../../../server/testing'
import { testBattle, testGang } from '../testing'
import { GANG_STORE_CONFIG } from './savedGangs'
import { decodeGang, encodeGang } from './shareCode'

const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient, online: true }))
vi.mock('@/backend/client', () => ({
  backend: {
    from(table: string) {
      if (!session.online) throw new TypeError('offline')
      return session.client.from(table)
    },
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterAll(() => server.close())

test('a gang changed on two offline phones is kept in both versions, a battle stays with the version in which it began, and the player is told', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'gang@example.com')
  const phones = [0, 1].map(() => createSkirmishGameStore(createMemoryStore(), GANG_STORE_CONFIG))
  const [a, b] = phones as [(typeof phones)[0], (typeof phones)[0]]
  const synced = (expected: () => void) => syncPhonesUntil(phones, user, expected)
  await synced(() => expect(phones.every((phone) => phone.view().loaded)).toBe(true))
  // A gang shared by another player reaches the account, whatever characters its name contains.
  const shared = testGang('r', { name: `Rust\0 Kin ${'x'.repeat(50)}🔥`, credits: 100 })
  const { gang } = decodeGang(encodeGang(shared), (prefix) => `${prefix}-1`, new Date().toISOString())
  a.add(gang!)
  await synced(() => expect(b.get('gang-1')?.name).toBe(`Rust Kin ${'x'.repeat(50)}`))

  session.online = false
  a.edit('gang-1', (now) => ({ ...now, name: 'Kin', credits: 10 }))
  a.setBattle(testBattle(a.get('gang-1')!))
  await new Promise((resolve) => setTimeout(resolve, 20))
  b.edit('gang-1', (now) => ({ ...now, name: 'Kin', credits: 20 }))
  session.online = true
  await synced(() => {
    for (const phone of phones) {
      const found = phone.view().items.map(({ name, credits }) => `${name}: ${credits}`)
      expect(found.sort()).toEqual(['Kin (other version): 10', 'Kin: 20'])
    }
  })
  expect(a.get(a.view().battle!.gangId)?.credits).toBe(10)
  expect(phones.map((phone) => phone.view().active?.credits)).toEqual([10, 20])
  expect(phones.flatMap((phone) => phone.view().setApart)).toEqual(['Kin (other version)'])

  // If a phone deletes the gang without having seen its latest version, that version stays as a single copy, with its
  // battle.
  a.edit('gang-1', (now) => ({ ...now, credits: 30 }))
  a.setBattle(testBattle(a.get('gang-1')!))
  const { updatedAt } = a.get('gang-1')!
  await syncPhonesUntil([a], user, () =>
    expect(a.data.getState().seen.get('gang-1')).toEqual({ version: updatedAt }),
  )
  b.remove('gang-1')
  await synced(() => {
    for (const phone of phones)
      expect(phone.view().items.map(({ credits }) => credits)).toEqual(expect.arrayContaining([10, 30]))
    expect(a.get('gang-1')).toBeUndefined()
  })
  expect(phones.map((phone) => phone.view().items.length)).toEqual([2, 2])
  expect(a.get(a.view().battle!.gangId)?.credits).toBe(30)
  for (const phone of phones) phone.stop()
})

test('if two phones change the same gang, its battle stays with the version in which it began, even if an older app has saved that version as a separate gang', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'earlier@example.com')
  const earlier: typeof GANG_STORE_CONFIG = {
    ...GANG_STORE_CONFIG,
    setApart: (gang) =>
      GANG_STORE_CONFIG.setApart!(gang, `${gang.id}-${Date.parse(gang.updatedAt).toString(36)}`),
  }
  const phones = [GANG_STORE_CONFIG, earlier].map((form) =>
    createSkirmishGameStore(createMemoryStore(), form),
  )
  const [a, b] = phones as [(typeof phones)[0], (typeof phones)[0]]
  await syncPhonesUntil(phones, user, () => expect(phones.every((phone) => phone.view().loaded)).toBe(true))
  a.add(testGang('gang-1', { credits: 0 }))
  await syncPhonesUntil(phones, user, () => expect(b.get('gang-1')).toBeDefined())
  a.edit('gang-1', (now) => ({ ...now, credits: 10 }))
  a.setBattle(testBattle(a.get('gang-1')!))
  const version = a.get('gang-1')!.updatedAt
  await syncPhonesUntil([a], user, () => expect(a.data.getState().seen.get('gang-1')).toEqual({ version }))
  b.edit('gang-1', (now) => ({ ...now, credits: 20 }))
  await syncPhonesUntil(phones, user, () => expect(a.get('gang-1')?.credits).toBe(20))
  expect(a.get(a.view().battle!.gangId)?.credits).toBe(10)
  for (const phone of phones) phone.stop()
})
