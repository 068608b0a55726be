import { useMemo } from 'react'
import { ImportPage, type ImportPageProps } from '@/collection/ImportPage'
import { HH3, W40K } from '@/collection/records'
import type { CsvNameLookup } from '@/collection/spreadsheet/reading'
import { useEdition } from '@/w40k/data/edition'
import { csvNames } from './csvNames'

interface CollectionImportScreenProps extends Omit<ImportPageProps, 'names'> {
  /** Matches the names in a spreadsheet to the units of the Horus Heresy. */
  heresy: CsvNameLookup
}

export function CollectionImportScreen({ heresy, ...page }: CollectionImportScreenProps) {
  const { edition } = useEdition()
  const names = useMemo(() => ({ [W40K]: csvNames(edition), [HH3]: heresy }), [edition, heresy])
  return <ImportPage {...page} names={names} />
}
