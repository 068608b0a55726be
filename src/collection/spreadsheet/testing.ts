import { expect } from 'vitest'
import { groupBy } from '@/basics/grouping'
import { shuffle } from '@/basics/shuffle'
import { playRandomCourses } from '@/platform/testing/courses'
import { type CollectionEdition, EMPTY_COLLECTION, entryKey } from '../records'
import { TEST_TIME } from '../testing'
import { applyCsvRows } from './importing'
import { type CsvNameLookup, readCollectionCsv } from './reading'

/** A unit with the names that players use for it and its faction. */
interface CalledUnit {
  factionId: string
  unitId: string
  factions: readonly string[]
  names: readonly string[]
}

/** The columns of a sheet, with the headers that players give them. */
const HEADERS = {
  faction: ['Faction', 'Army'],
  unit: ['Unit', 'Datasheet', 'Name'],
  count: ['Qty', 'Owned', 'Models', 'Number', 'Anzahl'],
  painted: ['Painted', 'Bemalt'],
  points: ['Points', 'Pts'],
  notes: ['Notes', 'Where'],
}
type Column = keyof typeof HEADERS

interface Line {
  cells: Record<Column, string>
  unit: CalledUnit
  models: number
  painted: number
}

interface Sheet {
  /** Rows above the data: a title, a header, both or neither. */
  above: string[][]
  columns: readonly Column[]
  separator: string
  lines: Line[]
}

const TITLES = [['My models'], ['Total', '715', 'models']]
const NOTES = ['', '"', '1" base', 'from Tom, 2019', '12 in a drawer; top']

const countsOf = (models: number): string[] => [
  `${models}`,
  `${models} models`,
  `${models}x`,
  `x${models}`,
  `${models}.0`,
  ...(models > 5 ? [`5 + ${models - 5}`] : []),
  ...(models % 5 ? [] : [`${models / 5}x5`]),
]

/**
 * Writes the sheet like a spreadsheet program: with quotes around cells with special characters, except in
 * tab-separated text.
 */
function textOf({ above, columns, separator, lines }: Sheet): string {
  const cellText = (cell: string) =>
    separator !== '\t' && /[",;]/.test(cell) ? `"${cell.replace(/"/g, '""')}"` : cell
  const rows = [...above, ...lines.map(({ cells }) => columns.map((column) => cells[column]))]
  return rows.map((row) => columns.map((_, at) => cellText(row[at] ?? '')).join(separator)).join('\n')
}

/**
 * Imports random sheets like those that players keep. Each row has to be imported as it was written, or reported by
 * name.
 */
export function importRandomSheets(
  units: readonly CalledUnit[],
  names: Readonly<Record<CollectionEdition, CsvNameLookup>>,
  edition: CollectionEdition,
): void {
  playRandomCourses<Sheet>('each row of a sheet is imported as it was written, or reported as a problem', {
    times: 500,
    length: 12,
    begin(chance) {
      const separator = chance.oneOf([',', ';', '\t'])
      const above = chance.oneIn(3) ? [chance.oneOf(TITLES)] : []
      if (chance.oneIn(4)) return { above, columns: ['faction', 'unit', 'count'], separator, lines: [] }
      const others = (['painted', 'points', 'notes'] as const).filter(() => chance.oneIn(2))
      const counted = shuffle<Column>(['count', ...others])
      const isUsual = chance.oneIn(2)
      const columns: Column[] = isUsual
        ? ['faction', 'unit', ...counted]
        : shuffle(['faction', 'unit', ...counted])
      const header = columns.map((column) =>
        column === 'unit' && isUsual && chance.oneIn(4) ? 'Squad' : chance.oneOf(HEADERS[column]),
      )
      return { above: [...above, header], columns, separator, lines: [] }
    },
    moves: [
      [
        1,
        ({ columns, lines }, chance) => {
          // A unit may have a row for each of its boxes.
          const unit = lines.length && chance.oneIn(5) ? chance.oneOf(lines).unit : chance.oneOf(units)
          const models = 1 + chance.below(30)
          const painted = columns.includes('painted') ? chance.below(models + 1) : 0
          const cells = {
            faction: chance.oneOf(unit.factions),
            unit: chance.oneOf(unit.names),
            count: chance.oneOf(countsOf(models)),
            painted: painted ? `${painted}` : chance.oneOf(['', '0', 'no']),
            points: `${5 * (1 + chance.below(60))}`,
            notes: chance.oneOf(NOTES),
          }
          lines.push({ cells, unit, models, painted })
          return `${cells.count} of ${unit.factionId}/${unit.unitId}`
        },
      ],
    ],
    end(sheet) {
      const text = textOf(sheet)
      const { rows, problems } = readCollectionCsv(text, names, edition)
      const told = new Set(problems.map(({ faction, unit }) => `${faction}/${unit}`))
      // Rows whose models the import has to add: all rows with the unit's own name, and rows with another name unless
      // they were reported as a problem.
      const unheard = sheet.lines.filter(
        ({ cells, unit }) => cells.unit === unit.names[0] || !told.has(`${cells.faction}/${cells.unit}`),
      )
      const written = groupBy(unheard, ({ unit }) => entryKey({ ...unit, edition }))
      const { entries } = applyCsvRows(EMPTY_COLLECTION, rows, TEST_TIME)
      const arrived = entries.map((entry) => [entryKey(entry), entry.models, entry.hobby?.painted ?? 0])
      expect(arrived, text).toEqual(
        [...written].map(([key, lines]) => [
          key,
          lines.reduce((sum, { models }) => sum + models, 0),
          lines.reduce((sum, { painted }) => sum + painted, 0),
        ]),
      )
    },
  })
}
