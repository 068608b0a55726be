// @vitest-environment happy-dom
import { useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ensureHH3, useHH3Data } from './pack'

/**
 * Hoisted because the mock's factory, which needs it, runs before ordinary constants of this file
 * are set.
 */
const download = vi.hoisted(() => {
  let arrive = (_pack: object) => {}
  const pack = new Promise<object>((resolve) => {
    arrive = resolve
  })
  return { pack, arrive }
})
vi.mock('@/backend/dataPack', () => ({ loadDataPack: () => download.pack }))

function Screen() {
  const { data, loading } = useHH3Data()
  // Layout effects run before the passive effect in which React subscribes to the store, so the
  // change signal can fire while the screen isn't listening yet.
  useLayoutEffect(() => download.arrive({ id: 'hh3', factions: [] }), [])
  return data && !loading ? 'There' : 'Loading'
}

test('a screen gets data that arrives between its first render and its effects', async () => {
  const page = document.body.appendChild(document.createElement('div'))
  void ensureHH3()
  createRoot(page).render(<Screen />)
  await vi.waitFor(() => expect(page.textContent).toBe('There'))
})
