import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'

/** The device's storage, which survives a restart of the app. */
const storage = createMemoryStore()
vi.mock('@/platform/storage', () => ({
  get storage() {
    return storage
  },
}))

let answer: () => Promise<unknown>
vi.mock('@/backend/client', () => {
  const query = { select: () => query, eq: () => query, maybeSingle: () => answer() }
  return { backend: { from: () => query } }
})

const KEY = 'quorvel.rulesRef.v1'
const PDF = 'https://example.com/rules.pdf'
const says = (value: unknown) => async () => ({ data: value === undefined ? null : { value }, error: null })

/** Simulates a start of the app, and returns the settings that it has then. */
async function started() {
  vi.resetModules()
  const settings = await import('./rulesSettings')
  await settings.loadRulesRef()
  return settings
}

beforeEach(() => storage.remove(KEY))

test.each<[string, unknown, (defaults: { pdfUrl: string; downloadsUrl: string }) => string]>([
  ['another document', { pdfUrl: PDF }, () => `${PDF}#page=30`],
  ['no document', { pdfUrl: '' }, ({ downloadsUrl }) => downloadsUrl],
  ['a script', { pdfUrl: 'javascript:alert(1)' }, ({ pdfUrl }) => `${pdfUrl}#page=30`],
  ['a number', 7, ({ pdfUrl }) => `${pdfUrl}#page=30`],
  ['nothing', undefined, ({ pdfUrl }) => `${pdfUrl}#page=30`],
])('the rules open at the right address if the backend names %s', async (_, value, expected) => {
  answer = says(value)
  const { officialRulesUrl, DEFAULT_RULES_REF } = await started()
  expect(officialRulesUrl(30)).toBe(expected(DEFAULT_RULES_REF))
})

test('the last settings loaded are used offline, and damaged ones are ignored', async () => {
  answer = says({ pdfUrl: PDF })
  await started()
  answer = async () => {
    throw new TypeError('Network request failed')
  }
  expect((await started()).officialRulesUrl(0)).toBe(PDF)
  for (const damaged of ['{', '{"pdfUrl":"javascript:alert(1)"}']) {
    await storage.set(KEY, damaged)
    const settings = await started()
    expect(settings.rulesRefConfig()).toEqual(settings.DEFAULT_RULES_REF)
  }
})
