/*
 * Decides which items belong to the rules of today, to a previewed Codex or to both, from three
 * optional fields on each item. `codexGameOf` sorts an item into one of these groups, and the
 * pairing check builds on it; the view filter reads the same fields directly. The rest compares
 * Enhancements and faction keywords, and works out the keywords that a datasheet has once an
 * Enhancement swaps one of them.
 */
import { foldName } from '@/basics/names'
import type { Datasheet, Enhancement } from '@/w40k/data/records'

export type CodexAvailability = 'codex' | 'current' | 'both'
export type CodexViewMode = 'all' | 'codex' | 'current'

export const CODEX_VIEWS: readonly CodexViewMode[] = ['all', 'codex', 'current']

/** Suffix that distinguishes a preview item from the current item of the same name. */
export const CODEX_SUFFIX = ' (Codex)'

interface CodexItem {
  name?: string
  codexPreview?: string
  codexSupersededBy?: string
  codexRetiredBy?: string
}

/**
 * Such an item is legal today but has no place beside the new Codex, whether something replaces it
 * or it is simply dropped.
 */
const leavesWithCodex = (item: CodexItem) => Boolean(item.codexSupersededBy || item.codexRetiredBy)

/**
 * The preview is tested first because a preview can itself be superseded and must still count as
 * `codex`.
 */
export function codexGameOf(item: CodexItem): CodexAvailability {
  if (item.codexPreview) return 'codex'
  return leavesWithCodex(item) ? 'current' : 'both'
}

/**
 * A missing value counts as `both`, so an item without this information is never kept apart from
 * another.
 */
export const codexGamesMeet = (a: CodexAvailability = 'both', b: CodexAvailability = 'both'): boolean =>
  a === 'both' || b === 'both' || a === b

/**
 * Whether two items, such as a leader and its bodyguard, are ever allowed together: not if a new codex adds one and
 * drops the other.
 */
export const shareCodexGame = (a: CodexItem, b: CodexItem): boolean =>
  codexGamesMeet(codexGameOf(a), codexGameOf(b))

/**
 * An item that the new Codex leaves alone passes in every view. A superseded one passes in
 * `current` and `all`, a preview in `codex` and `all`.
 */
export function isInCodexView(item: CodexItem, view: CodexViewMode): boolean {
  if (view === 'all') return true
  return view === 'codex' ? Boolean(item.codexPreview) || !leavesWithCodex(item) : !item.codexPreview
}

export const filterCodexView = <T extends CodexItem>(items: readonly T[], view: CodexViewMode): T[] =>
  items.filter((item) => isInCodexView(item, view))

export function splitCodexStaged<T extends CodexItem>(items: readonly T[] | undefined) {
  return {
    current: (items ?? []).filter((item) => !item.codexPreview),
    codex: (items ?? []).filter((item) => item.codexPreview),
    label: codexViewLabel(items),
  }
}

/**
 * The first preview found, in the order of the lists, gives the label; without one the result is
 * undefined.
 */
export const codexViewLabel = (...lists: (readonly CodexItem[] | undefined)[]): string | undefined =>
  lists.flatMap((list) => list ?? []).find((item) => item.codexPreview)?.codexPreview

export const codexBaseName = (name: string): string =>
  name.endsWith(CODEX_SUFFIX) ? name.slice(0, -CODEX_SUFFIX.length) : name

/**
 * The separator is a control character, so that neighbouring fields cannot run together. Missing
 * points give an empty part and so differ from 0, while a missing text equals a blank one.
 */
export const enhancementCardKey = ({ name, points, text }: Enhancement): string =>
  [name, points ?? '', text?.trim() ?? ''].join('\u0001')

export const sameEnhancementCard = (a: Enhancement, b: Enhancement): boolean =>
  enhancementCardKey(a) === enhancementCardKey(b)

const FACTION_KEYWORD_SWAPS = [
  {
    factionId: 'world-eaters',
    enhancement: 'Disciple of Khorne',
    replaces: 'World Eaters',
    with: 'Blood Legions',
  },
] as const

export const sameFactionKeyword = (a: string, b: string): boolean => foldName(a) === foldName(b)

/**
 * Keeps the order and spelling of the keywords that remain.
 */
export function withoutFactionKeywords(keywords: readonly string[], drop: readonly string[]): string[] {
  return keywords.filter((keyword) => !drop.some((other) => sameFactionKeyword(other, keyword)))
}

/** The datasheet's faction keywords once its character has the Enhancement, which can replace one of them. */
export function factionKeywordLine(
  datasheet: Pick<Datasheet, 'cardFactionKeywords'> | null | undefined,
  enhancement?: string | null,
): { keywords: string[]; granted: string[] } {
  const card = datasheet?.cardFactionKeywords ?? []
  // A row applies only if the card has the keyword to be replaced. A null or empty Enhancement
  // leaves `swap` falsy, which the next check handles.
  const swap =
    enhancement &&
    FACTION_KEYWORD_SWAPS.find(
      (row) =>
        sameFactionKeyword(row.enhancement, enhancement) &&
        card.some((keyword) => sameFactionKeyword(keyword, row.replaces)),
    )
  if (!swap) return { keywords: [...card], granted: [] }
  // The new keyword takes the place of the old one, so the order of the line stays the same.
  return {
    keywords: card.map((keyword) => (sameFactionKeyword(keyword, swap.replaces) ? swap.with : keyword)),
    granted: [swap.with],
  }
}
