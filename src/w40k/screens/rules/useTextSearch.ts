import { useMemo, useState } from 'react'
import { normalizeSearch } from '@/basics/searching'
import { dataVersion } from '@/w40k/data/registry'

export interface TextSearch<T> {
  query: string
  setQuery: (query: string) => void
  /** In the order of the entries; all of them while nothing is looked for. */
  found: readonly T[]
  total: number
}

/**
 * Finds entries by their texts, which come in search form and are made once, when the page opens. What no text has as
 * it was typed is looked for in the `shorter` form.
 */
export function useTextSearch<T>(
  entries: readonly T[],
  textOf: (entry: T) => string,
  shorter?: (wanted: string) => string,
): TextSearch<T> {
  const [query, setQuery] = useState('')
  const version = dataVersion()
  // biome-ignore lint/correctness/useExhaustiveDependencies: translations can come late, which counts as newer data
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
