import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

const code = readFileSync(join(import.meta.dirname, 'asyncRequire.js'), 'utf8')

test('what has come is there without a network, also after something else could not be fetched', async () => {
  let isOnline = true
  const load = vi.fn(async (_address: string) => {
    if (!isOnline) throw new Error('no network')
  })
  const library = async (id: number, paths?: Record<number, string>) => {
    if (paths) await load(paths[id]!)
    return `module ${id}`
  }
  const module = { exports: library }
  new Function('require', 'module', code)(() => library, module)
  const come = (id: number) => module.exports(id, { [id]: `/${id}.js` }).catch(() => 'failed')

  expect(await come(1)).toBe('module 1')
  isOnline = false
  expect([await come(2), await come(1)]).toEqual(['failed', 'module 1'])
  isOnline = true
  expect(await come(2)).toBe('module 2')
  // A page may have come in its place.
  expect(load).toHaveBeenLastCalledWith('/2.js?1')
})
