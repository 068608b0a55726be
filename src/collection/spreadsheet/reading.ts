import { tr } from '@/i18n/tr'
import { cleanLabel } from '../edits'
import { type CollectionEdition, type CollectionTarget, HH3, W40K } from '../records'
import { cleanShelfName } from '../shelves'
import { parseCsv } from './cells'
import { foldCell } from './names'

type Column =
  'faction' | 'unit' | 'models' | 'built' | 'painted' | 'want' | 'edition' | 'also' | 'shelf' | 'label'

const HEADERS: Readonly<Record<Column, string>> = {
  faction: 'faction army',
  unit: 'unit datasheet name',
  models: 'owned models count qty quantity',
  built: 'built assembled',
  painted: 'painted',
  want: 'wishlist want wanted wish',
  edition: 'edition game system',
  also: 'also alsoas alsofieldsas alternates alternate builds',
  shelf: 'shelf',
  label: 'label',
}
const COLUMNS = new Map(
  (Object.keys(HEADERS) as Column[]).flatMap((column) =>
    HEADERS[column].split(' ').map((header) => [header, column] as const),
  ),
)
const WITHOUT_HEADER: readonly Column[] = ['faction', 'unit', 'models', 'built', 'painted', 'want']

/** A row that can be taken in. Of its numbers, those are there that the sheet names. */
export interface CsvRow extends Required<Pick<CollectionTarget, 'factionId' | 'unitId' | 'name'>> {
  edition?: typeof HH3
  models?: number
  built?: number
  painted?: number
  want?: number
  alsoAs?: string[]
  formerIds?: CollectionTarget['formerIds']
  shelf?: string
  label?: string
}

export interface CsvProblem {
  /** Counted without blank lines, the header among them. */
  line: number
  faction: string
  unit: string
  reason: string
}

export interface CsvReading {
  rows: CsvRow[]
  problems: CsvProblem[]
}

/** How a game finds what a sheet names. */
export interface CsvNames {
  target(faction: string, unit: string): CollectionTarget | undefined
  knowsFaction(faction: string): boolean
}

const isHeresy = (text: string) => /hh3|heresy|30k|horus/i.test(text)

/** The whole number with which a cell begins. */
function numberIn(cell: string): number | undefined {
  const value = Number.parseInt(cell, 10)
  return Number.isFinite(value) ? Math.max(0, value) : undefined
}

function whyUnknown(game: CsvNames, faction: string, unit: string): string {
  if (!faction) return tr('no faction')
  if (!unit) return tr('no unit')
  return game.knowsFaction(faction) ? tr('no such datasheet in that faction') : tr('no faction by that name')
}

/** `usual` is the game of rows that name none. */
export function readCollectionCsv(
  text: string,
  names: Readonly<Record<CollectionEdition, CsvNames>>,
  usual: CollectionEdition,
): CsvReading {
  const rows: CsvRow[] = []
  const problems: CsvProblem[] = []
  const sheet = parseCsv(text)
  const headers = (sheet[0] ?? []).map((cell) => COLUMNS.get(foldCell(cell).replace(/ /g, '')))
  const hasHeader = headers.includes('faction') && headers.includes('unit')
  const columns = hasHeader ? headers : WITHOUT_HEADER
  const place = new Map(columns.map((column, at) => [column, at] as const).reverse())

  sheet.forEach((cells, at) => {
    if (hasHeader && at === 0) return
    const cell = (column: Column) => cells[place.get(column) ?? -1]?.trim() ?? ''
    const [faction, unit] = [cell('faction'), cell('unit')]
    if (!faction && !unit) return
    const complain = (reason: string) => problems.push({ line: at + 1, faction, unit, reason })
    const named = cell('edition')
    const edition = named ? (isHeresy(named) ? HH3 : W40K) : usual
    const game = names[edition]
    const target = game.target(faction, unit)
    if (!target) {
      complain(whyUnknown(game, faction, unit))
      return
    }
    const { factionId, unitId } = target
    const [models, want] = [numberIn(cell('models')), numberIn(cell('want'))]
    if (models === undefined && want === undefined) {
      complain(tr('no count and no wishlist number'))
      return
    }
    const also = cell('also')
      .split(/[/;|]/)
      .flatMap((name) => name.trim() || [])
      .flatMap((name) => {
        const other = game.target(faction, name)
        if (other?.factionId === factionId) return other.unitId === unitId ? [] : other.unitId
        complain(tr('also fields as: no datasheet "{name}" in that faction', { name }))
        return []
      })
    rows.push({
      factionId,
      unitId,
      name: target.name ?? unitId,
      formerIds: target.formerIds,
      edition: edition === HH3 ? HH3 : undefined,
      models,
      built: numberIn(cell('built')),
      painted: numberIn(cell('painted')),
      want,
      alsoAs: place.has('also') ? [...new Set(also)] : undefined,
      shelf: (edition !== HH3 && cleanShelfName(cell('shelf'))) || undefined,
      label: cleanLabel(cell('label')),
    })
  })
  return { rows, problems }
}

export const summarizeCsv = ({ rows, problems }: CsvReading) => ({
  units: rows.length,
  models: rows.reduce((sum, { models = 0 }) => sum + models, 0),
  wished: rows.filter(({ want }) => want).length,
  problems: problems.length,
})
