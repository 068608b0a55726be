import { type ReactNode, useMemo } from 'react'
import { type CsvNameLookup, isHeresy } from '@/collection/spreadsheet/reading'
import { getHH3, useHH3Data, useHH3Swap } from '../../data/pack'
import { hh3CsvNames } from './csvNames'

interface HH3CsvNamesProps {
  sheet: string
  /** Whether rows that name no game belong to this one. */
  isUsual: boolean
  children: (names: CsvNameLookup) => ReactNode
}

/** Tells the import of a spreadsheet what its Heresy rows mean. The data is only fetched for a sheet that has some. */
export function HH3CsvNames({ sheet, isUsual, children }: HH3CsvNamesProps) {
  useHH3Swap()
  const data = getHH3()
  const names = useMemo(() => hh3CsvNames(data), [data])
  return (
    <>
      {(isUsual || isHeresy(sheet)) && <Fetch />}
      {children(names)}
    </>
  )
}

function Fetch() {
  useHH3Data()
  return null
}
