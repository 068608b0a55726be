import { tr, trk } from '@/i18n/tr'
import type { SearchableKinds, SearchHit, SearchResults } from './globalSearch'
import { HIT_TEXTS, type SearchHitTexts } from './searchHitTexts'

type Kind = keyof SearchableKinds

const GROUPS: readonly { kind: Kind; title: string }[] = [
  { kind: 'units', title: trk('Units') },
  { kind: 'detachments', title: trk('Detachments') },
  { kind: 'stratagems', title: trk('Stratagems') },
  { kind: 'enhancements', title: trk('Enhancements') },
  { kind: 'armyRules', title: trk('Army Rules') },
  { kind: 'coreRules', title: trk('Keywords & Abilities') },
]

/** Number of hits shown in each group until the player asks for all. */
const GROUP_PREVIEW = 8

interface Part {
  key: string
  last: boolean
}

export interface SearchHitRowData extends Part {
  type: 'hit'
  /** Returns the title, caption and details of the search hit. Called only when its row is rendered. */
  texts: () => SearchHitTexts
}

export type SearchRow =
  | SearchHitRowData
  | (Part & { type: 'group'; title: string })
  | (Part & { type: 'more'; kind: Kind; count: number })

interface Group {
  kind: Kind
  head: SearchRow
  hits: SearchRow[]
}

/**
 * All rows of the results, even those not shown yet. They are created once, so that showing more of a group doesn't
 * re-render its first rows.
 */
export const searchGroups = (results: SearchResults, own: string | undefined): Group[] =>
  GROUPS.filter(({ kind }) => results[kind].length > 0).map(({ kind, title }) => ({
    kind,
    head: { type: 'group', key: kind, last: false, title: `${tr(title)} · ${results[kind].length}` },
    hits: hitRows(kind, results[kind], own),
  }))

const hitRows = <K extends Kind>(kind: K, hits: SearchHit<SearchableKinds[K]>[], own: string | undefined) =>
  hits.map(
    (hit, at): SearchRow => ({
      type: 'hit',
      key: `${kind}${at}`,
      last: at === hits.length - 1,
      texts: () => HIT_TEXTS[kind](hit, own),
    }),
  )

export const shownSearchRows = (groups: readonly Group[], whole: ReadonlySet<Kind>): SearchRow[] =>
  groups.flatMap(({ kind, head, hits }) =>
    hits.length <= GROUP_PREVIEW || whole.has(kind)
      ? [head, ...hits]
      : [
          head,
          ...hits.slice(0, GROUP_PREVIEW),
          { type: 'more', key: `${kind} more`, last: true, kind, count: hits.length },
        ],
  )

export const hitCount = (groups: readonly Group[]): number =>
  groups.reduce((count, { hits }) => count + hits.length, 0)
