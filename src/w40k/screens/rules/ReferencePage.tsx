/*
 * Frames the searchable reference pages: header, search box with a count, the caller's entries and
 * an optional note. It does no filtering itself; the caller owns the search, passes it in and
 * draws the hits as children.
 */
import type { ReactNode } from 'react'
import { tr } from '@/i18n/tr'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SearchBox } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import { useEditionId } from '@/w40k/data/edition'
import { isBuiltInEdition } from '@/w40k/data/registry'
import type { TextSearch } from './useTextSearch'

interface ReferencePageProps {
  title: string
  overline?: string
  placeholder: string
  /**
   * The type of the entries does not matter here, since only the number of hits is read from them.
   */
  search: TextSearch<unknown>
  /** Shown at the foot of the page, whatever the search finds. */
  note?: string
  children: ReactNode
}

/** A reference page with a search through its entries. */
export function ReferencePage({ title, overline, placeholder, search, note, children }: ReferencePageProps) {
  const { query, setQuery, found, total } = search
  // The notice appears when the edition in use is not a built-in one, because the pages show 11th
  // edition rules regardless.
  const isOfEdition = isBuiltInEdition(useEditionId())
  return (
    <Screen>
      <ScreenHeader title={title} overline={overline} />
      {!isOfEdition && <Text tone="muted">{tr('These are the rules of the 11th Edition.')}</Text>}
      <SearchBox
        sought={query}
        onSearch={setQuery}
        placeholder={placeholder}
        hint={tr('Showing {shown} of {total}', { shown: found.length, total })}
      />
      {children}
      {!found.length && <Text tone="muted">{tr('Nothing matches “{query}”.', { query })}</Text>}
      {note && (
        <Text variant="caption" tone="muted" style={CENTRED}>
          {note}
        </Text>
      )}
    </Screen>
  )
}

const CENTRED = { textAlign: 'center' } as const
