/*
 * Draws a weapon profile as a card: name, sources of its changes, number carried, a row of figures
 * and the keywords. `Figures` lays out the columns that `weaponColumns` gives for the weapon's
 * kind, shrinks figures to the measured cell width and passes changed ones to `Boosted`. In
 * compact mode the cards carry no headings, so `WeaponLabelStrip` has to stand above them. Cell
 * width is shared between cards through the module variable `lastRoom`.
 */
import { memo, useState } from 'react'
import { type LayoutChangeEvent, StyleSheet, type TextStyle, View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { weaponLabel } from '@/i18n/weaponStrip'
import { screenReaderLabelProps } from '@/platform/screenReaderLabelProps'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale } from '@/theme/ThemeProvider'
import { buffColor, Palette, Radius, Spacing, scaledType, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { WeaponKind } from '@/w40k/data/records'
import { buffGlyph } from '@/w40k/datasheets/statRows'
import { weaponColumns } from '@/w40k/datasheets/weaponColumns'
import type { Boost } from '@/w40k/lists/stats/characteristics'
import type { BuffedWeapon } from '@/w40k/lists/stats/weaponBuffs'
import { fittedFigureSize } from './figures'

/**
 * Font size of a compact figure before the player's text scale. A scale of 1.1 would give 17.6,
 * which is rounded to 18.
 */
const COMPACT_SIZE = 16

/** Column headings, shown once above cards that have none of their own. */
export function WeaponLabelStrip({ kind }: { kind: WeaponKind }) {
  // Headings line up with the figures because both rows use the `strip` style and the same
  // `weaponColumns(kind)`. The strip is hidden from screen readers, since each figure below
  // already announces its own label.
  return (
    <View style={[styles.strip, styles.heads]} aria-hidden>
      {weaponColumns(kind).map(({ key, label }) => (
        <Text key={key} variant="label" tone="muted" numberOfLines={1} style={styles.columnHead}>
          {weaponLabel(label)}
        </Text>
      ))}
    </View>
  )
}

interface WeaponCardProps {
  /**
   * Holds the weapon with its changes applied, the names of the rules behind them, and a boost for
   * each changed characteristic.
   */
  buffed: BuffedWeapon
  /** Set for the first card of a group, which has no line above it. */
  first: boolean
  /** Number of models that carry the weapon. */
  count?: number
  /**
   * Leaves out the labels inside the cells and uses the smaller figures.
   */
  compact: boolean
}

/** One profile of a weapon, with all changes to it applied. */
export const WeaponCard = memo(function WeaponCard(props: WeaponCardProps) {
  const { buffed, first, count, compact } = props
  const { weapon, sources } = buffed
  const { accent } = useFactionTheme().faction
  return (
    <View style={[styles.card, !first && styles.next]}>
      <View style={styles.head}>
        <View style={styles.names}>
          <Text variant="subheading" numberOfLines={2}>
            {tg(titleCaseWeapon(weapon.name))}
          </Text>
          {sources.length > 0 && (
            <Text variant="label" color={buffColor('up', accent)} style={styles.label}>
              {`▲ ${sources.map(tg).join(', ')}`}
            </Text>
          )}
        </View>
        {count !== undefined && (
          <View style={styles.count}>
            <Text variant="stat" tone="accent">{`×${count}`}</Text>
          </View>
        )}
      </View>
      <Figures buffed={buffed} compact={compact} />
      {weapon.keywords.length > 0 && (
        <View style={styles.keywords}>
          {weapon.keywords.map((keyword, at) => (
            <KeywordChip
              key={`${keyword} ${at}`}
              label={keyword}
              chipStyle={[
                styles.keyword,
                { borderColor: hexToRgba(accent, 0.5), backgroundColor: hexToRgba(accent, 0.1) },
              ]}
              textStyle={styles.keywordText}
            />
          ))}
        </View>
      )}
    </View>
  )
})

/**
 * The last measured width of a cell. The cards of a page are equally wide, so a new card starts with this width and
 * renders only once.
 */
let lastRoom = 0

function Figures({ buffed: { weapon, boosts }, compact }: Pick<WeaponCardProps, 'buffed' | 'compact'>) {
  const textScale = useTextScale()
  // `lastRoom` is read only when the card mounts. Before the first measurement it is 0, and that
  // card renders again once its layout is known.
  const [room, setRoom] = useState(lastRoom)
  const size = compact
    ? Math.round(COMPACT_SIZE * TextScales[textScale])
    : scaledType('stat', textScale).fontSize
  // The line height follows the font size: 16 gives 20. In the full layout the `stat` variant's
  // own size and line height stay in force.
  const look = compact ? { fontSize: size, lineHeight: Math.round(size * 1.25) } : undefined
  // All cells are equally wide, so it is enough to measure one.
  const measure = ({ nativeEvent }: LayoutChangeEvent) => {
    // Whole pixels keep tiny differences in layout from counting as a new width. The shared value
    // is written for cards that mount later, the state for this one.
    lastRoom = Math.round(nativeEvent.layout.width)
    // React skips the update if the width is the one the card started with, which is what saves
    // the second render.
    setRoom(lastRoom)
  }
  // Gives a smaller font only if `fittedFigureSize` returns one. Otherwise the result is `false`,
  // which a style array ignores, so the styles before it apply. A fitted size of 14 gets a line
  // height of 17 (16.52 rounded). It must stay last in the array to override `look`.
  const shrunk = (text: string) => {
    const fitted = fittedFigureSize(text, room, size)
    return fitted !== undefined && { fontSize: fitted, lineHeight: Math.round(fitted * 1.18) }
  }
  return (
    <View style={styles.strip}>
      {weaponColumns(weapon.kind).map(({ key, label }) => {
        // An empty or missing value is shown as a dash, so the column keeps its place in the row.
        const text = tg(weapon[key] || '-')
        const boost = boosts[key]
        // These props go on the outermost element of the cell, whichever form it takes, so the
        // label is read together with the value. Only the range column reports its width.
        const cell = {
          ...screenReaderLabelProps(`${weaponLabel(label)} ${text}`),
          onLayout: key === 'range' ? measure : undefined,
        }
        // Text without white space, such as `2D6`, is held to one line, where shrinking makes it
        // fit. Text with a space may wrap instead.
        const figure = {
          variant: 'stat',
          numberOfLines: /\s/.test(text) ? undefined : 1,
          children: text,
        } as const
        // Show a compact value without a wrapping `View` if no rule has changed it: a datasheet has dozens of such
        // values.
        return compact && !boost ? (
          <Text key={key} {...cell} {...figure} style={[styles.lone, look, shrunk(text)]} />
        ) : (
          <View key={key} {...cell} style={styles.cell}>
            {!compact && (
              <Text variant="label" tone="muted" numberOfLines={1} style={styles.label}>
                {weaponLabel(label)}
              </Text>
            )}
            {boost ? (
              <Boosted text={text} boost={boost} look={look} />
            ) : (
              <Text {...figure} style={[styles.figure, look, shrunk(text)]} />
            )}
          </View>
        )
      })}
    </View>
  )
}

function Boosted({ text, boost, look }: { text: string; boost: Boost; look?: TextStyle }) {
  const { accent } = useFactionTheme().faction
  // Every boost other than `down` takes the colour for an improvement; the glyph is chosen from
  // the exact boost.
  const colour = buffColor(boost === 'down' ? 'down' : 'up', accent)
  return (
    <View style={styles.boosted}>
      <Text variant="stat" color={colour} style={look}>
        {text}
      </Text>
      <Text color={colour} style={styles.glyph}>
        {buffGlyph(boost)}
      </Text>
    </View>
  )
}

/**
 * `columnHead`, `cell` and `lone` share `flex: 1` and `minWidth: 0`, which keeps columns equally
 * wide whatever they contain. Both the alignment under the headings and the measuring of a single
 * cell depend on that, so change them together.
 */
const styles = themedSheet(() => ({
  card: { gap: Spacing.two },
  next: {
    marginTop: Spacing.two + 2,
    paddingTop: Spacing.two + 2,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: Palette.lineStrong,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  names: { flex: 1, minWidth: 0, gap: 2 },
  count: {
    paddingHorizontal: Spacing.two,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceHigh,
  },
  strip: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  heads: { marginBottom: Spacing.one + 2 },
  cell: { flex: 1, minWidth: 0, alignItems: 'center' },
  columnHead: { flex: 1, minWidth: 0, textAlign: 'center', fontSize: 10, lineHeight: 13, letterSpacing: 1.2 },
  label: { fontSize: 10, lineHeight: 13, letterSpacing: 1.2 },
  lone: { flex: 1, minWidth: 0, textAlign: 'center' },
  figure: { alignSelf: 'stretch', textAlign: 'center' },
  boosted: { flexDirection: 'row', alignItems: 'center' },
  glyph: { fontSize: 10, lineHeight: 22 },
  // Keywords matter while the dice are rolled, so they are larger than the page's other tags.
  keyword: {
    paddingHorizontal: Spacing.two,
    paddingVertical: 3,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.xs,
  },
  keywordText: { letterSpacing: 0.8 },
  keywords: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
}))
