import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { HH3, W40K } from '@/collection/records'
import { parts } from './parts'

const HeresyNames = parts.hh3.page('HH3CsvNames')
const Import = parts.w40k.page('CollectionImportScreen')

/**
 * The page that imports a collection from a spreadsheet. It is in this folder because a spreadsheet may list the models
 * of two games, and neither game's code knows the other.
 */
export function CollectionImport() {
  const { edition } = useLocalSearchParams<{ edition?: string }>()
  const [sheet, setSheet] = useState('')
  const usual = edition === HH3 ? HH3 : W40K
  return (
    <HeresyNames sheet={sheet} isUsual={usual === HH3}>
      {(heresy) => <Import heresy={heresy} edition={usual} sheet={sheet} onSheet={setSheet} />}
    </HeresyNames>
  )
}
