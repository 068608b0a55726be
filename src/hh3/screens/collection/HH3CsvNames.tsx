import { type ReactNode, useMemo } from 'react'
import { type CsvNameLookup, isHeresy } from '@/collection/spreadsheet/reading'
import { getHH3, useHH3Data, useHH3Swap } from '../../data/pack'
import { hh3CsvNames } from './csvNames'

interface HH3CsvNamesProps {
  sheet: string
  /** Whether spreadsheet rows that name no game belong to the Horus Heresy. */
  isUsual: boolean
  children: (names: CsvNameLookup) => ReactNode
}

/**
 * Finds the Horus Heresy units in an imported spreadsheet. Only fetches the game data if the spreadsheet can have any.
 */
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
