import { beforeEach, expect, test, vi } from 'vitest'
import { sessionFromUrl, signInWithGoogleNative, signInWithProvider } from './socialSignIn'

const auth = vi.hoisted(() => ({
  exchangeCodeForSession: vi.fn(async () => ({ error: null })),
  signInWithIdToken: vi.fn(async () => ({ error: null })),
  signInWithOAuth: async () => ({ data: { url: 'https://provider' }, error: null }),
}))
const browser = vi.hoisted(() => ({ open: vi.fn() }))
const google = vi.hoisted(() => ({ load: vi.fn() }))
vi.mock('@/backend/client', () => ({ backend: { auth } }))
vi.mock('@/platform/browserSignIn', () => ({
  finishBrowserSignIn: () => false,
  openBrowserSignIn: browser.open,
  redirectAddress: 'quorvel://auth-callback',
}))
vi.mock('@/platform/googleSignIn', () => ({ loadGoogleSignIn: google.load }))

beforeEach(() => {
  vi.clearAllMocks()
})

test.each([
  ['?code=c', {}, 1],
  ['?code=c&error_description=Access+denied', { error: 'Access denied' }, 0],
  ['#access_token=a&refresh_token=r', { error: 'Sign-in didn’t return a session.' }, 0],
  ['', { error: 'Sign-in didn’t return a session.' }, 0],
])('a sign-in link that ends in "%s" gives %j', async (rest, result, exchanges) => {
  expect(await sessionFromUrl(`quorvel://auth-callback${rest}`)).toEqual(result)
  expect(auth.exchangeCodeForSession).toHaveBeenCalledTimes(exchanges)
})

test.each([
  [{ type: 'cancel' }, {}],
  [{ type: 'dismiss' }, {}],
  [{ type: 'locked' }, { error: 'Sign-in didn’t complete.' }],
  [{ type: 'success', url: 'quorvel://auth-callback?code=c' }, {}],
])('a browser sign-in that ends with %j gives %j', async (end, result) => {
  browser.open.mockResolvedValue(end)
  expect(await signInWithProvider('discord')).toEqual(result)
})

test.each<[string, string, () => unknown, object | undefined]>([
  ['no identifier', 'TODO', () => ({}), undefined],
  ['no module', 'id', () => Promise.reject(new Error('Cannot find native module')), undefined],
  ['a user who backs out', 'id', () => Promise.reject({ code: 'CANCELLED' }), {}],
  ['no token', 'id', () => ({}), { error: 'Google didn’t return an identity token.' }],
  ['a token', 'id', () => ({ idToken: 't' }), {}],
])(
  'the device’s own Google sign-in with %s succeeds, fails, or leaves it to the browser',
  async (_, clientId, signIn, result) => {
    google.load.mockReturnValue({ signIn: async () => signIn() })
    expect(await signInWithGoogleNative(clientId)).toEqual(result)
  },
)
