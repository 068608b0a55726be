import { tr } from '@/i18n/tr'
import { cleanLabel } from '../edits'
import { type CollectionEdition, type CollectionTarget, HH3, W40K } from '../records'
import { cleanShelfName } from '../shelves'
import { parseCsv } from './cells'
import { normalizeCell } from './names'

const HEADERS = {
  faction: 'faction army',
  unit: 'unit datasheet name',
  models: 'owned models count qty quantity',
  // These headers may also mean row numbers or prices. They count as `models` only if the sheet has no `models` header.
  number: 'number amount anzahl modelle menge quantite nombre cantidad quantita modelli liczba ilosc',
  built: 'built assembled gebaut montees montadas montati zlozone',
  painted: 'painted bemalt peintes peint pintadas pintado dipinti pomalowane',
  want: 'wishlist want wanted wish wunschliste',
  edition: 'edition game system',
  also: 'also alsoas alsofieldsas alternates alternate builds',
  shelf: 'shelf',
  label: 'label',
  points: 'points pts cost punkte punti puntos punkty',
}
type Column = keyof typeof HEADERS

const COLUMNS = new Map(
  (Object.keys(HEADERS) as Column[]).flatMap((column) =>
    HEADERS[column].split(' ').map((header) => [header, column] as const),
  ),
)
const WITHOUT_HEADER: readonly Column[] = ['faction', 'unit', 'models', 'built', 'painted', 'want']
/** How many rows are searched for the header, since a title or totals may come before it. */
const HEADER_WITHIN = 20

/** Finds the columns of a sheet, and the row of its header. */
function columnsOf(sheet: readonly (readonly string[])[]) {
  const told = sheet
    .slice(0, HEADER_WITHIN)
    .map((cells) => cells.map((cell) => COLUMNS.get(normalizeCell(cell).replace(/ /g, ''))))
  const whole = told.findIndex((columns) => columns.includes('faction') && columns.includes('unit'))
  if (whole >= 0) return { header: whole, columns: told[whole]! }
  // Look for a header in another language, such as "Armee, Einheit, Punkte, Anzahl". A row with a number, such as
  // "Orks, Boyz, 12, owned", isn't a header. "3D-Druck" doesn't count as a number.
  const header = told.findIndex(
    (columns, at) =>
      (columns[2] === 'points' || columns.includes('models', 2) || columns.includes('number', 2)) &&
      !sheet[at]!.some((cell) => /^\s*\d(?!d)/i.test(cell)),
  )
  const counted = told[header]?.slice(2) ?? WITHOUT_HEADER.slice(2)
  return { header, columns: [...WITHOUT_HEADER.slice(0, 2), ...counted] }
}

/** A row that can be imported, with the numbers that the sheet gives. */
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
  /** Number of the row in the sheet, counting the header but no blank rows. */
  line: number
  faction: string
  unit: string
  reason: string
}

export interface CsvReading {
  rows: CsvRow[]
  problems: CsvProblem[]
}

/** How a game finds the factions and units that a sheet names. */
export interface CsvNameLookup {
  target(faction: string, unit: string): CollectionTarget | undefined
  knowsFaction(faction: string): boolean
}

/** Whether a text names the Horus Heresy. */
export const isHeresy = (text: string): boolean => /\bhh|heresy|30k|horus/i.test(text)

/** A count at the beginning of a cell: "10", "12 models", "x3", "2x5", "10 + 5". A percentage isn't a count. */
const COUNT = /^(?:[x×]\s*)?([-+]?\d+(?:\s*[x×*+]\s*\d+)*)([\d.,]*\s*%)?/i
const product = (text: string): number =>
  text.split(/[x×*]/i).reduce((all, factor) => all * Number(factor), 1)

function numberIn(cell: string): number | undefined {
  const [, sum, share] = COUNT.exec(cell) ?? []
  if (!sum || share) return undefined
  return Math.max(
    0,
    sum.split('+').reduce((all, part) => all + product(part), 0),
  )
}

function whyUnknown(game: CsvNameLookup, faction: string, unit: string): string {
  if (!faction) return tr('no faction')
  if (!unit) return tr('no unit')
  return game.knowsFaction(faction) ? tr('no such datasheet in that faction') : tr('no faction by that name')
}

/** Reads the rows of a sheet. `usual` is the game of rows that don't name one. */
export function readCollectionCsv(
  text: string,
  names: Readonly<Record<CollectionEdition, CsvNameLookup>>,
  usual: CollectionEdition,
): CsvReading {
  const rows: CsvRow[] = []
  const problems: CsvProblem[] = []
  const sheet = parseCsv(text)
  const { columns, header } = columnsOf(sheet)
  const place = new Map(columns.map((column, at) => [column, at] as const).reverse())
  const owned = place.has('models') ? 'models' : 'number'
  sheet.forEach((cells, at) => {
    if (at === header) return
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
    const [models, want] = [numberIn(cell(owned)), numberIn(cell('want'))]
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
