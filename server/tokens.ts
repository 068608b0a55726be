import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Refusal, type TokenClaims } from './database.ts'

/** Creates a secret for one use: a refresh token, or an authorisation code. */
export const randomToken = () => randomBytes(24).toString('base64url')

export const digest = (text: string) => createHash('sha256').update(text).digest('base64url')

export function isSameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)]
  return left.length === right.length && timingSafeEqual(left, right)
}

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}.${(await derive(password, salt, 32)).toString('hex')}`
}

let nobody: Promise<string> | undefined

/** Takes just as long without a stored hash, so that the time doesn't reveal who has an account. */
export async function passwordMatches(password: string, stored: string | null | undefined): Promise<boolean> {
  nobody ??= hashPassword(randomToken())
  const [salt, key] = (stored ?? (await nobody)).split('.').map((part) => Buffer.from(part, 'hex'))
  return timingSafeEqual(await derive(password, salt!, 32), key!) && !!stored
}

const signature = (text: string, secret: string) =>
  createHmac('sha256', secret).update(text).digest('base64url')

/**
 * The refresh token that replaces `token`. The same `token` always gives the same result, so a client that missed the
 * answer can ask again. The part before the dot is the session's id.
 */
export const nextRefreshToken = (token: string, secret: string) =>
  `${sessionIdIn(token)}.${signature(`refresh ${token}`, secret)}`

export const sessionIdIn = (refreshToken: string) => refreshToken.split('.')[0]!

export function signToken(claims: object, secret: string): string {
  const parts = [{ alg: 'HS256', typ: 'JWT' }, claims]
  const text = parts.map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
  return `${text}.${signature(text, secret)}`
}

export function readToken(token: string, secret: string): TokenClaims {
  const end = token.lastIndexOf('.')
  if (end < 0 || !isSameText(token.slice(end + 1), signature(token.slice(0, end), secret)))
    throw new Refusal(401, 'PGRST301', 'JWT is not valid')
  const claims = JSON.parse(Buffer.from(token.split('.')[1]!, 'base64url').toString())
  if (claims.exp < Date.now() / 1000) throw new Refusal(401, 'PGRST301', 'JWT expired')
  return claims
}
