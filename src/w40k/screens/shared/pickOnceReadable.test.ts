import { expect, test, vi } from 'vitest'
import { list } from '@/w40k/lists/testing'
import { pickOnceReadable } from './pickOnceReadable'

const coming = vi.hoisted(() => ({ done: () => {} }))
vi.mock('@/ui/confirm', () => ({ confirm: () => {} }))
vi.mock('@/w40k/data/downloads', () => ({
  ensureDatasheets: () => new Promise<void>((resolve) => Object.assign(coming, { done: resolve })),
}))

test('a list whose datasheets take long doesn’t replace the one picked after it', async () => {
  const picked: string[] = []
  const pick = (name: string, isReadable: boolean, side: 'me' | 'opponent' = 'me') =>
    pickOnceReadable(side, list([], { name }), isReadable, () => void picked.push(name))
  const slow = pick('Slow', false)
  void pick('Next', true)
  void pick('Theirs', true, 'opponent')
  coming.done()
  await slow
  expect(picked).toEqual(['Next', 'Theirs'])
})
