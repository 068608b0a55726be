import { useMemo, useState } from 'react'
import { normalizeSearch } from '@/basics/searching'
import { dataVersion } from '@/w40k/data/registry'

export interface TextSearch<T> {
  query: string
  setQuery: (query: string) => void
  /** The matching entries, in their usual order. Without a search, all of them. */
  found: readonly T[]
  total: number
}

/**
 * Searches entries by `textOf`, which must return normalised text. If nothing matches, tries the query in its `shorter`
 * form, such as "melta" for "melta 2".
 */
export function useTextSearch<T>(
  entries: readonly T[],
  textOf: (entry: T) => string,
  shorter?: (wanted: string) => string,
): TextSearch<T> {
  const [query, setQuery] = useState('')
  const version = dataVersion()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `version` also changes when translations have loaded
  const texts = useMemo(() => entries.map(textOf), [entries, textOf, version])
  const wanted = normalizeSearch(query)
  const found = useMemo(() => {
    if (!wanted) return entries
    const having = (typed: string) => entries.filter((_, at) => texts[at]!.includes(typed))
    const exact = having(wanted)
    return exact.length || !shorter ? exact : having(shorter(wanted))
  }, [entries, texts, wanted, shorter])
  return { query, setQuery, found, total: entries.length }
}
