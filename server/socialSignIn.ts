import { Refusal } from './database.ts'
import { ExpiringMap } from './expiring.ts'
import { RateLimiter } from './rateLimiter.ts'
import { randomToken } from './tokens.ts'

/** An outside identity provider: its three OAuth addresses, and what matters in its user record. */
interface Provider {
  authorize: string
  token: string
  user: string
  scope: string
  /** The field that tells whether the email address was confirmed; an unconfirmed one proves nothing. */
  confirmed: string
}

export interface ProviderKeys {
  id: string
  secret: string
}

export const PROVIDERS: Record<string, Provider> = {
  google: {
    authorize: 'https://accounts.google.com/o/oauth2/v2/auth',
    token: 'https://oauth2.googleapis.com/token',
    user: 'https://openidconnect.googleapis.com/v1/userinfo',
    scope: 'openid email',
    confirmed: 'email_verified',
  },
  discord: {
    authorize: 'https://discord.com/oauth2/authorize',
    token: 'https://discord.com/api/oauth2/token',
    user: 'https://discord.com/api/users/@me',
    scope: 'identify email',
    confirmed: 'verified',
  },
}

interface Attempt {
  provider: string
  back: string
  challenge: string
  ownAddress: string
}

const ATTEMPT_MS = 600_000
/** Sign-ins that a network address may begin in 15 minutes. Each unfinished one takes up memory. */
const MOST_ATTEMPTS = 300

/**
 * Whether an address leads to the app. The sign-in code must not be sent anywhere else, since another site could open
 * the account with it. Both http and https count, since a proxy may be in front.
 */
function leadsToApp(address: string, asked: URL, names: readonly string[]): boolean {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:')
    return url?.protocol === 'quorvel:' || url?.protocol === 'exp:'
  if (url.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(url.hostname)) return true
  return url.host === asked.host || (names.includes(url.hostname) && ['', asked.port].includes(url.port))
}

function withParameter(address: string, name: string, value: string): string {
  const url = new URL(address)
  url.searchParams.set(name, value)
  return url.href
}

export function createSocialSignIn(
  keys: Record<string, ProviderKeys | undefined>,
  admit: (email: string, provider: string, challenge: string) => Promise<string>,
  providers = PROVIDERS,
  hostNames: readonly string[] = [],
) {
  const attempts = new ExpiringMap<Attempt>(ATTEMPT_MS)
  const tries = new RateLimiter(MOST_ATTEMPTS, MOST_ATTEMPTS)

  async function addressAt(
    provider: Provider,
    { id, secret }: ProviderKeys,
    code: string,
    ownAddress: string,
  ) {
    const answer = await fetch(provider.token, {
      method: 'POST',
      headers: { accept: 'application/json' },
      body: new URLSearchParams({
        grant_type: 'authorization_code',
        code,
        client_id: id,
        client_secret: secret,
        redirect_uri: ownAddress,
      }),
    })
    const { access_token } = (await answer.json()) as { access_token?: string }
    if (!answer.ok || !access_token) throw new Error('The provider refused the sign-in.')
    const userAnswer = await fetch(provider.user, { headers: { authorization: `Bearer ${access_token}` } })
    const user = (await userAnswer.json()) as Record<string, unknown>
    if (typeof user.email !== 'string' || user[provider.confirmed] !== true)
      throw new Error('Your account there has no confirmed email address.')
    return user.email
  }

  return {
    /** Whether this server is set up for each provider. */
    offered: Object.fromEntries(Object.keys(providers).map((name) => [name, !!keys[name]])),

    /**
     * Returns the address to which the browser goes first: the provider's own page, or back to the app with an error.
     */
    start(query: URLSearchParams, callback: string, caller: string): string {
      const back = query.get('redirect_to') ?? ''
      const asked = new URL(callback)
      if (!leadsToApp(back, asked, hostNames))
        throw new Refusal(400, 'validation_failed', 'This return address is not the app.')
      const name = query.get('provider') ?? ''
      const provider = Object.hasOwn(providers, name) ? providers[name] : undefined
      const key = provider && keys[name]
      if (!key)
        return withParameter(back, 'error_description', 'This server is not set up for this way to sign in.')
      tries.spend(caller, '')
      if (back.startsWith('https:') && new URL(back).host === asked.host) asked.protocol = 'https:'
      const ownAddress = asked.href
      const state = randomToken()
      const challenge = query.get('code_challenge') ?? ''
      attempts.set(state, { provider: name, back, challenge, ownAddress })
      const url = new URL(provider.authorize)
      url.search = new URLSearchParams({
        response_type: 'code',
        client_id: key.id,
        redirect_uri: ownAddress,
        scope: provider.scope,
        state,
      }).toString()
      return url.href
    },

    /** Returns the address to which the browser goes when it comes back from the provider. */
    async finish(query: URLSearchParams): Promise<string> {
      const attempt = attempts.take(query.get('state') ?? '')
      if (!attempt)
        throw new Refusal(400, 'bad_oauth_state', 'This sign-in has expired. Please start again in the app.')
      const { provider, back, challenge, ownAddress } = attempt
      try {
        const code = query.get('code')
        if (!code) throw new Error(query.get('error_description') ?? 'The sign-in was not completed.')
        const email = await addressAt(providers[provider]!, keys[provider]!, code, ownAddress)
        return withParameter(back, 'code', await admit(email, provider, challenge))
      } catch (error) {
        return withParameter(back, 'error_description', (error as Error).message)
      }
    },
  }
}
