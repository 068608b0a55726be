import type { ReactElement } from 'react'
import { ListScreen } from '@/ui/ListScreen'
import type { SearchRow } from './searchRows'

export interface ResultListProps {
  rows: readonly SearchRow[]
  renderRow: (row: SearchRow) => ReactElement
  head: ReactElement
}

/** The page with the search results. */
export function ResultList(props: ResultListProps) {
  return <ListScreen {...props} keyOf={keyOf} typeOf={typeOf} />
}

const keyOf = (row: SearchRow) => row.key
const typeOf = (row: SearchRow) => row.type
