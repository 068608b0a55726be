/*
 * Checks that a faction whose data arrives only after a suspended render still has Combat Patrol
 * detachments. Importing './patrols' for its side effect registers the installer with the
 * registry, which the test relies on.
 */
import { expect, test, vi } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import './patrols'

vi.mock('@/w40k/data/packedFactions', () => import('@/w40k/data/packedFactions.web'))

/** Repeats a render that suspends, as React does. */
async function drawn<T>(draw: () => T): Promise<T> {
  try {
    return draw()
  } catch (thrown) {
    if (!(thrown instanceof Promise)) throw thrown
    await thrown
    return drawn(draw)
  }
}

test('a faction whose data is fetched during a render has its Combat Patrols', async () => {
  const detachments = await drawn(() => getFactionData('11e', 'orks')?.detachments)
  expect(detachments?.some(({ combatPatrol }) => combatPatrol)).toBe(true)
})
