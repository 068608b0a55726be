import { useState } from 'react'
import { View } from 'react-native'
import { screenReaderLabelProps } from '@/platform/screenReaderLabelProps'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { SideScroll } from '@/ui/SideScroll'
import { Text } from '@/ui/Text'

interface ProfileTableProps {
  columns: readonly string[]
  rows: readonly TableRow[]
  /** The width that a column needs at the usual text size. */
  columnWidth: number
}

interface TableRow {
  label: string
  values: readonly string[]
  muted?: boolean
}

/**
 * Width of the last table. All tables on a page are equally wide, so the next one starts with this width and needn't
 * render twice.
 */
let lastWidth = 0

/**
 * A table with each row's name beside its figures, or above them if all columns only fit that way. If they never fit,
 * the figures scroll sideways beside the names.
 */
export function ProfileTable({ columns, rows, columnWidth }: ProfileTableProps) {
  useThemeRepaint()
  const textScale = useTextScale()
  const [width, setWidth] = useState(lastWidth)
  const scale = TextScales[textScale]
  const least = columnWidth * scale
  const beside = NAMES_WIDTH + columns.length * (least + FIGURE_SPACING) <= width
  const above = !beside && columns.length * least <= width
  const names = beside ? NAMES_WIDTH : width * 0.34
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => {
        lastWidth = layout.width
        setWidth(lastWidth)
      }}
    >
      {width === 0 ? null : above ? (
        <View>
          <Head columns={columns} />
          {rows.map((row, at) => (
            <View key={`${at} ${row.label}`} style={[styles.stacked, at % 2 === 1 && styles.washed]}>
              <Name row={row} />
              <Figures columns={columns} row={row} />
            </View>
          ))}
        </View>
      ) : (
        <View style={styles.row}>
          <View style={{ width: names }}>
            <Head columns={[]} />
            {rows.map((row, at) => (
              <View
                key={`${at} ${row.label}`}
                style={[styles.name, { height: ROW_HEIGHT * scale }, at % 2 === 1 && styles.washed]}
              >
                <Name row={row} />
              </View>
            ))}
          </View>
          <SideScroll style={styles.values}>
            <View style={{ width: columns.length * widthOf(columns.length, least, width - names) }}>
              <Head columns={columns} />
              {rows.map((row, at) => (
                <View
                  key={`${at} ${row.label}`}
                  style={[styles.name, { height: ROW_HEIGHT * scale }, at % 2 === 1 && styles.washed]}
                >
                  <Figures columns={columns} row={row} />
                </View>
              ))}
            </View>
          </SideScroll>
        </View>
      )}
    </View>
  )
}

/** The width of a column. If the columns don't all fit, half of one stays in view, to show that there are more. */
function widthOf(columns: number, least: number, room: number): number {
  if (columns * least <= room) return room / columns
  return room / (Math.max(1, Math.floor(room / least - 0.5)) + 0.5)
}

const NAMES_WIDTH = 148
/**
 * Extra column width if the rows' names are beside their numbers. Without it, the numbers in a row look like one long
 * number.
 */
const FIGURE_SPACING = 4
const HEAD_HEIGHT = 18
/** Row height, with room for a name of two lines. */
const ROW_HEIGHT = 40

function Head({ columns }: { columns: readonly string[] }) {
  const { faction } = useFactionTheme()
  const textScale = useTextScale()
  const height = HEAD_HEIGHT * TextScales[textScale]
  return (
    <View
      style={[styles.row, styles.head, { height, borderBottomColor: hexToRgba(faction.accent, 0.45) }]}
      aria-hidden
    >
      {columns.map((column) => (
        <Text
          key={column}
          variant="label"
          tone="accent"
          numberOfLines={1}
          style={[styles.cell, styles.column]}
        >
          {column}
        </Text>
      ))}
    </View>
  )
}

const Name = ({ row: { label, muted } }: { row: TableRow }) => (
  <Text variant="bodySm" tone={muted ? 'muted' : 'secondary'} numberOfLines={2} style={styles.label}>
    {label}
  </Text>
)

const Figures = ({ columns, row: { values, muted } }: { columns: readonly string[]; row: TableRow }) => (
  <View
    {...screenReaderLabelProps(columns.map((column, at) => `${column} ${values[at]}`).join(', '))}
    style={styles.row}
  >
    {columns.map((column, at) => (
      <Text
        key={column}
        variant="stat"
        tone={muted ? 'secondary' : 'primary'}
        numberOfLines={1}
        style={styles.cell}
      >
        {values[at]}
      </Text>
    ))}
  </View>
)

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center' },
  values: { flex: 1 },
  head: { borderBottomWidth: 1 },
  washed: { backgroundColor: hexToRgba(Palette.text, 0.04) },
  stacked: { paddingVertical: Spacing.half },
  name: { justifyContent: 'center' },
  label: { paddingRight: Spacing.one },
  cell: { flex: 1, textAlign: 'center', letterSpacing: 0 },
  column: { letterSpacing: 0 },
}))
