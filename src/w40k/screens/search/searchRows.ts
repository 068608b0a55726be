import { tr, trk } from '@/i18n/tr'
import type { Findable, SearchHit, SearchResults } from './globalSearch'
import { HIT_TEXTS, type HitTexts } from './hitTexts'

type Kind = keyof Findable

const GROUPS: readonly { kind: Kind; title: string }[] = [
  { kind: 'units', title: trk('Units') },
  { kind: 'detachments', title: trk('Detachments') },
  { kind: 'stratagems', title: trk('Stratagems') },
  { kind: 'enhancements', title: trk('Enhancements') },
  { kind: 'armyRules', title: trk('Army Rules') },
  { kind: 'coreRules', title: trk('Keywords & Abilities') },
]

/** How many hits of a group show until the player asks for all. */
const GROUP_PREVIEW = 8

export type SearchRow = { key: string; last: boolean } & (
  | { type: 'group'; title: string }
  | { type: 'hit'; texts: () => HitTexts }
  | { type: 'more'; kind: Kind; count: number }
)

export function searchRows(
  results: SearchResults,
  whole: ReadonlySet<Kind>,
  own: string | undefined,
): SearchRow[] {
  return GROUPS.flatMap(({ kind, title }) => {
    const count = results[kind].length
    if (!count) return []
    const cut = count > GROUP_PREVIEW && !whole.has(kind)
    const hits = hitRows(kind, results[kind], own).slice(0, cut ? GROUP_PREVIEW : count)
    const rows: SearchRow[] = [
      { type: 'group', key: kind, last: false, title: `${tr(title)} · ${count}` },
      ...hits,
    ]
    if (cut) rows.push({ type: 'more', key: `${kind} more`, last: false, kind, count })
    return rows.map((row, at) => (at === rows.length - 1 ? { ...row, last: true } : row))
  })
}

const hitRows = <K extends Kind>(kind: K, hits: SearchHit<Findable[K]>[], own: string | undefined) =>
  hits.map(
    (hit, at): SearchRow => ({
      type: 'hit',
      key: `${kind}${at}`,
      last: false,
      texts: () => HIT_TEXTS[kind](hit, own),
    }),
  )

export const hitCount = (results: SearchResults): number =>
  GROUPS.reduce((count, { kind }) => count + results[kind].length, 0)
