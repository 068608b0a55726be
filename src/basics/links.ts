import { webHost } from '@/platform/webHost'

const SLUG = '[a-z0-9]+(?:-[a-z0-9]+)*'
/** Matches nothing where there is no web service. */
const HOST = webHost.replace(/[.*+?^${}()|[\]\\]/g, '\\$&') || '(?!)'
/** Nothing more of the same name follows. */
const END = '(?![^/?#])'

interface Link {
  /** Finds the link in an address, or in any text that holds one. */
  pattern: RegExp
  /** The page that it opens, made from what the pattern's groups found. */
  route: (...parts: string[]) => string
}

/** All links into the app; the first that fits counts. */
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
    pattern: new RegExp(`#/community/join/([a-z0-9]{6})${END}`, 'i'),
    route: (code) => `/community/join/${code.toUpperCase()}`,
  },
  club: {
    pattern: new RegExp(`#/community/clubs/(\\w{3,24})${END}`, 'i'),
    route: (handle) => `/community/club/${handle.toLowerCase()}`,
  },
  player: {
    pattern: new RegExp(`#/u/@?(\\w{3,24})${END}`, 'i'),
    route: (handle) => `/u/${handle.toLowerCase()}`,
  },
  sharedCollection: {
    pattern: /#\/collection\/shared\/([a-z0-9]{6,16})(?!\w)/i,
    route: (token) => `/collection/shared/${token.toUpperCase()}`,
  },
} satisfies Record<string, Link>

export interface FoundLink {
  kind: keyof typeof LINKS
  /** What the link names: an id, a code or a handle, as it was written. */
  parts: string[]
  route: string
}

/** The link into the app that an address or a scanned text holds. */
export function readLink(text: string): FoundLink | undefined {
  for (const [kind, { pattern, route }] of Object.entries<Link>(LINKS)) {
    const parts = pattern.exec(text)?.slice(1)
    if (parts) return { kind: kind as FoundLink['kind'], parts, route: route(...parts) }
  }
  return undefined
}
