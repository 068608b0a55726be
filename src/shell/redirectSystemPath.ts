import { readLink } from '@/basics/links'

/** The system hands over links to this app alone, whatever the name of its server. */
const ORIGIN = /^[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i

/** Turns a link from outside into the route of its page; every other path stays as it is. */
export function redirectSystemPath({ path }: { path: string; initial?: boolean }): string {
  return readLink(String(path).replace(ORIGIN, ''))?.route ?? path
}
