/*
 * Pins down how version numbers are compared, which files of required versions count, how the
 * running build is labelled, and what the app configuration refuses. Mocks replace the platform
 * modules before the tested code loads. The label cases fill one shared object, and the
 * configuration test adds environment variables step by step, so its order matters.
 */
import { createRequire } from 'node:module'
import { expect, test, vi } from 'vitest'
import { parseRequired, updateRequired } from './requiredVersion'
import { RETIRED_RUNTIMES } from './retiredBuild'

/**
 * Vitest moves `vi.mock` calls above the imports, so the object they hand out has to be created by
 * `vi.hoisted`.
 */
const build = vi.hoisted(() => ({}) as Record<string, unknown>)
vi.mock('@/platform/appUpdates', () => ({ appUpdates: build }))
vi.mock('@/platform/webApp', () => ({ isWebApp: false }))
vi.mock('@/platform/environment', () => ({ appVersion: '1.2' }))

// The parts compare as numbers: 10 is above 9, though "1.0.10" sorts before "1.0.9" as text. A
// missing part counts as 0.
test.each([
  ['1.0.9', '1.0.10', true],
  ['1.0.10', '1.0.9', false],
  ['1.0', '1.0.0', false],
  ['1.0.07', '1.0.7', false],
  [null, '1.0.7', false],
  ['1.0.4', '0', false],
])('with version %s installed and %s required, an update is needed: %s', (installed, required, due) => {
  expect(updateRequired(installed, required)).toBe(due)
})

test('a file of required versions is ignored unless it has valid versions for both iOS and Android', () => {
  expect(parseRequired({ required: { ios: '1.0', android: '1.0.5' } })).toEqual({
    ios: '1.0',
    android: '1.0.5',
  })
  for (const required of [{ ios: '1.0', android: '1.0.5-beta' }, { android: '1.0.5' }, '1.0', null])
    expect(parseRequired({ required })).toBeUndefined()
})

test.each([
  ['V1.2 · DEV', { enabled: false }],
  ['V1.2 · BASE', { enabled: true, embedded: true, runningId: null }],
  [
    'V1.2 · OTA AB12CD34 · 2026-09-25',
    { enabled: true, runningId: 'ab12cd34-ef56', createdAt: new Date('2026-09-25T23:59:00Z') },
  ],
  ['V1.2 · OTA AB12CD34', { enabled: true, runningId: 'ab12cd34-ef56', createdAt: null }],
])('the label of the running build reads "%s"', async (label, running) => {
  // Values merge into what earlier cases left. The default clears the `embedded: true` of the BASE
  // case, and `createdAt: null` clears the date before it.
  Object.assign(build, { embedded: false, ...running })
  const { buildLabel } = await import('./retiredBuild')
  expect(buildLabel()).toBe(label)
})

test('a build accepts neither a retired version nor unsigned updates', () => {
  const configure = createRequire(import.meta.url)('../../../app.config.js')
  const config = (version: string) => configure({ config: { version } })
  for (const version of RETIRED_RUNTIMES) expect(() => config(version)).toThrow('retired')
  // This must run before `UPDATES_URL` is set, as updates are off only without it.
  expect(config('1.0.5')).toMatchObject({ runtimeVersion: '1.0.5', updates: { enabled: false } })
  vi.stubEnv('UPDATES_URL', 'https://updates.example.com')
  expect(() => config('1.0.5')).toThrow('UPDATES_CERTIFICATE')
  vi.stubEnv('UPDATES_CERTIFICATE', 'package.json')
  expect(config('1.0.5').updates).toMatchObject({ codeSigningCertificate: 'package.json' })
})
