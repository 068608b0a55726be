/*
 * Runs a battle store on an in-memory device and plays the part of another window, which changes
 * the stored text and then announces it. The tap must wait for the reread battle and be applied to
 * that, not to the state this window still shows.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createTextQueue } from '@/platform/textQueue'
import { createRunningBattle } from './runningBattle'

/**
 * Collects the store's message listeners, so that the test can call them directly.
 */
const windows = vi.hoisted(() => new Set<(message: unknown) => void>())
vi.mock('@/platform/windows', () => ({
  tellOtherWindows() {},
  onOtherWindow: (hear: (message: unknown) => void) => void windows.add(hear),
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

interface Battle {
  round: number
  points: number
}

test('the first tap in a window that was frozen builds on what another window has done since', async () => {
  const device = createMemoryStore({ 'battle:ann': '{"round":1,"points":0}' })
  const queue = createTextQueue(device)
  const { data, follow, update } = createRunningBattle<Battle>(
    {
      name: 'battle',
      keyOf: (identity) => `battle:${identity}`,
      undoKeyOf: (key) => `${key}.undo`,
      read: (text) => ({ session: JSON.parse(text), steps: [] }),
      write: (battle) => JSON.stringify(battle),
      startedAt: () => '',
      keepsStep: () => true,
    },
    device,
    queue,
    () => {},
  )
  follow('ann')
  await vi.waitFor(() => expect(data.getState().loaded).toBe(true))
  // Nothing is awaited between the messages, so each one outdates the load before it and only
  // round 4 is taken over.
  for (const round of [2, 3, 4]) {
    device.texts.set('battle:ann', JSON.stringify({ round, points: 0 }))
    for (const hear of windows) hear({ store: 'battle', identity: 'ann' })
  }
  // Held back while the load runs: applied at once, it would give round 1 with 5 points.
  update((battle) => ({ ...battle, points: battle.points + 5 }))
  await vi.waitFor(() => expect(data.getState().session).toEqual({ round: 4, points: 5 }))
  await queue.flush()
  expect(device.texts.get('battle:ann')).toBe('{"round":4,"points":5}')
})
