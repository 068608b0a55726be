import { expect, test, vi } from 'vitest'
import { makeOwner } from './clubPage'
import { createPageLoader } from './pageLoader'
import type { LookupResult } from './service/answers'

const service = vi.hoisted(() => {
  const state = { calls: [] as string[], refused: '' }
  const answer = (name: string) => async () => {
    state.calls.push(name)
    return state.refused === name ? { data: null, error: `${name} refused` } : { data: true, error: null }
  }
  return { state, answer }
})
vi.mock('./service/members', () => ({ setClubRole: service.answer('role') }))
vi.mock('./service/clubs', () => ({ transferClubOwnership: service.answer('owner') }))

const ok = (data: string): LookupResult<string> => ({ data, error: null })

/** A page whose requests are answered by hand. */
function reading() {
  const answers: ((result: LookupResult<string>) => void)[] = []
  const page = createPageLoader<string>(() => new Promise((resolve) => answers.push(resolve)))
  return { page, answers, state: () => page.store.getState() }
}

test('if two loads overlap, the later one wins, and a failed load keeps the page as it was', async () => {
  const { page, answers, state } = reading()
  const both = [page.load(), page.load()]
  answers[1]!(ok('new'))
  answers[0]!(ok('old'))
  await Promise.all(both)
  expect(state().page).toBe('new')

  const failing = page.load()
  answers[2]!({ data: null, error: 'offline' })
  await failing
  expect(state()).toMatchObject({ page: 'new', problem: 'offline' })

  const gone = page.load()
  answers[3]!({ data: null, error: 'none', missing: true })
  await gone
  expect(state()).toMatchObject({ page: null, problem: undefined })
})

test('a second action is ignored until the first has finished and the page is reloaded', async () => {
  const { page, answers, state } = reading()
  const ran: string[] = []
  const action = (name: string, error: string | null) => async () => {
    ran.push(name)
    return error === null ? { data: true, error } : { data: null, error }
  }
  const first = page.run(action('let in', 'too late'))
  expect(await page.run(action('remove', null))).toBe(false)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  expect(await page.act(action('remove', null))).toBeUndefined()
  answers[0]!(ok('read'))
  expect(await first).toBe(false)
  expect(ran).toEqual(['let in'])
  expect(state()).toMatchObject({ page: 'read', message: 'too late', busy: false })
})

test.each([
  ['a member becomes an admin first', 'member', '', ['role', 'owner'], null],
  ['an admin becomes the owner directly', 'admin', '', ['owner'], null],
  ['a member who can’t become an admin doesn’t become the owner', 'member', 'role', ['role'], 'role refused'],
  ['a refusal of the second step is reported too', 'member', 'owner', ['role', 'owner'], 'owner refused'],
] as const)('handing a club over: %s', async (_, role, refused, calls, error) => {
  Object.assign(service.state, { calls: [], refused })
  expect((await makeOwner('club', { userId: 'u', role })).error).toBe(error)
  expect(service.state.calls).toEqual(calls)
})
