import { webHost } from '@/platform/webHost'

const SLUG = '[a-z0-9]+(?:-[a-z0-9]+)*'
/** The web service's address as a pattern; matches nothing if there is no web service. */
const HOST = webHost.replace(/[.*+?^${}()|[\]\\]/g, '\\$&') || '(?!)'
/** Matches only where a name in a link ends. */
const NAME_END = '(?![^/?#])'

interface Link {
  /** Matches the link; most patterns also find it in the middle of a text. */
  pattern: RegExp
  /** The app's page for the link; `parts` are the pattern's groups. */
  route: (...parts: string[]) => string
}

/** All links into the app; the first match counts. */
const LINKS = {
  datasheet: {
    pattern: new RegExp(`^(?:https?://${HOST})?/d/(${SLUG})/(${SLUG})/?(?:[?#].*)?$`, 'i'),
    route: (faction, unit) => `/unit/${unit}?faction=${faction}`.toLowerCase(),
  },
  shortList: {
    pattern: new RegExp(`(?:(?<!\\w)${HOST}/l/|#/pretty\\?(?:[^#\\s]*&)?l=)([a-z0-9]{10})(?![a-z0-9])`, 'i'),
    route: (id) => `/l/${id.toUpperCase()}`,
  },
  list: {
    pattern: /#\/pretty\?(?:[^#\s]*&)?c=([^&\s#]+)/,
    route: (code) => `/builder#/pretty?c=${code}`,
  },
  event: {
    pattern: /#\/events\/([a-z0-9]{4,10})(?!\w)/i,
    route: (code) => `/events/${code.toUpperCase()}`,
  },
  newEvent: {
    pattern: /#\/events\/new(?!\w)/i,
    route: () => '/events/new',
  },
  clubCode: {
    pattern: new RegExp(`#/community/join/([a-z0-9]{6})${NAME_END}`, 'i'),
    route: (code) => `/community/join/${code.toUpperCase()}`,
  },
  club: {
    pattern: new RegExp(`#/community/clubs/(\\w{3,24})${NAME_END}`, 'i'),
    route: (handle) => `/community/club/${handle.toLowerCase()}`,
  },
  player: {
    pattern: new RegExp(`#/u/@?(\\w{3,24})${NAME_END}`, 'i'),
    route: (handle) => `/u/${handle.toLowerCase()}`,
  },
  sharedCollection: {
    pattern: /#\/collection\/shared\/([a-z0-9]{6,16})(?!\w)/i,
    route: (token) => `/collection/shared/${token.toUpperCase()}`,
  },
} satisfies Record<string, Link>

export interface FoundLink {
  kind: keyof typeof LINKS
  /** What the link refers to, as it was written: an id, a code or a handle. */
  parts: string[]
  route: string
}

/** Finds a link into the app in an address or a scanned text. */
export function readLink(text: string): FoundLink | undefined {
  for (const [kind, { pattern, route }] of Object.entries<Link>(LINKS)) {
    const parts = pattern.exec(text)?.slice(1)
    if (parts) return { kind: kind as FoundLink['kind'], parts, route: route(...parts) }
  }
  return undefined
}
