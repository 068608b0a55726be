import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

const code = readFileSync(join(import.meta.dirname, 'asyncRequire.js'), 'utf8')

test('a loaded module needs no network, even after another one could not be fetched', async () => {
  let network: 'open' | 'none' | 'sends a page' = 'open'
  const load = vi.fn(async (_address: string) => {
    if (network === 'none') throw Object.assign(new Error('no network'), { name: 'AsyncRequireError' })
    if (network === 'sends a page') throw new Error('Requiring unknown module')
  })
  const library = async (id: number, paths?: Record<number, string>) => {
    if (paths) await load(paths[id]!)
    return `module ${id}`
  }
  const module = { exports: library }
  new Function('require', 'module', code)(() => library, module)
  const come = (id: number) => module.exports(id, { [id]: `/${id}.js` }).catch(() => 'failed')

  expect(await come(1)).toBe('module 1')
  network = 'none'
  expect([await come(2), await come(1)]).toEqual(['failed', 'module 1'])
  network = 'sends a page'
  expect([await come(2), await come(1)]).toEqual(['failed', 'module 1'])
  network = 'open'
  expect(await come(2)).toBe('module 2')
  expect(load.mock.calls.flat()).toEqual(['/1.js', '/2.js', '/2.js', '/2.js?1'])
})
