import { readLink } from '@/basics/links'

/** The part of a link up to its host. It is ignored, as the system only passes on links that belong to this app. */
const ORIGIN = /^[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i

/** Turns a link from outside into the route of its page; every other path stays as it is. */
export function redirectSystemPath({ path }: { path: string; initial?: boolean }): string {
  return readLink(String(path).replace(ORIGIN, ''))?.route ?? path
}
