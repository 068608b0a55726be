/*
 * Shows the characteristics of a set of models as up to three stacked sections, each of which
 * derives its own data from the same `models`. The statlines and the structures of vehicles become
 * rows of strings for ProfileTable, which fits them to the width; the type lines and the chips are
 * laid out here. A section that has no data renders nothing, so the parent mounts all three
 * without checking what kind of models it has.
 */
import { StyleSheet, View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { TextScales } from '@/theme/appearance'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { HH3Model } from '../../data/records'
import {
  deriveModelProfile,
  HH3_STAT_COLS,
  type HH3Characteristic,
  type HH3ModelProfile,
  statRows,
  unitTypeLines,
} from '../../datasheets/profiles'
import { ProfileTable } from './ProfileTable'

interface ModelsProps {
  /** The unit's models, followed by those of its crews. */
  models: readonly HH3Model[]
}

/** The characteristics and types of the models, and the armour and notes of vehicles. */
export function Profile({ models }: ModelsProps) {
  useThemeRepaint()
  return (
    <View style={styles.profile}>
      <StatTable models={models} />
      <TypeLines models={models} />
      <Vehicles models={models} />
    </View>
  )
}

/**
 * The values are read in the order of HH3_STAT_COLS, so each figure stands under its heading
 * whatever the order in the statline. A missing or empty figure becomes "-", while the text "0" is
 * kept. Variant rows are passed on as muted, which makes ProfileTable draw them fainter.
 */
function StatTable({ models }: ModelsProps) {
  const rows = statRows(models)
  // With an empty list ProfileTable would still draw its header row, so the table is left out
  // altogether.
  if (!rows.length) return null
  return (
    <ProfileTable
      columns={HH3_STAT_COLS}
      columnWidth={21}
      rows={rows.map(({ label, statline, variant }) => ({
        label: tg(label),
        values: HH3_STAT_COLS.map((column) => statline[column] || '-'),
        muted: variant,
      }))}
    />
  )
}

/**
 * The word "TYPE" appears beside the first line alone. The later lines keep the same narrow view,
 * empty, so that all type texts start at the same left edge.
 */
function TypeLines({ models }: ModelsProps) {
  // The fixed first column must grow with the text: at a scale of 1.5 it is 66 wide instead of 44.
  const textScale = useTextScale()
  const lines = unitTypeLines(models)
  if (!lines.length) return null
  return (
    <View>
      {lines.map(({ label, type }, at) => (
        <View key={`${at} ${label}`} style={styles.type}>
          <View style={{ width: 44 * TextScales[textScale] }}>
            {at === 0 && (
              <Text variant="label" tone="accent">
                {tr('TYPE')}
              </Text>
            )}
          </View>
          <Text variant="bodySm" tone="secondary" style={styles.typeText}>
            {label === undefined ? type : `${tg(label)} · ${type}`}
          </Text>
        </View>
      ))}
    </View>
  )
}

/**
 * Structures takes its columns from the first part, so `structures` has to be either undefined or
 * a list with at least one part.
 */
const isShown = ({ chipRows, structures, notes }: HH3ModelProfile) =>
  chipRows.length > 0 || structures !== undefined || notes.length > 0

function Vehicles({ models }: ModelsProps) {
  // The filter runs before the models are counted. Of three models with one that has something to
  // show, that one appears without its name; if two have something, both get their name as a
  // heading.
  const vehicles = models
    .map((model) => ({ name: model.name, profile: deriveModelProfile(model) }))
    .filter(({ profile }) => isShown(profile))
  // The position is part of the key because two models may share a name.
  return vehicles.map(({ name, profile }, at) => (
    <View key={`${at} ${name}`} style={styles.vehicle}>
      {vehicles.length > 1 && <Text variant="subheading">{tg(name)}</Text>}
      {profile.chipRows.map(({ label, chips }) => (
        <View key={label ?? ''} style={styles.chipRow}>
          {label !== undefined && (
            <Text variant="label" tone="muted">
              {tg(label)}
            </Text>
          )}
          <Chips chips={chips} />
        </View>
      ))}
      {profile.structures && <Structures parts={profile.structures} />}
      {profile.notes.map((note) => (
        <Text key={note} variant="caption" tone="muted">
          {note}
        </Text>
      ))}
    </View>
  ))
}

/**
 * Each chip is a single element for screen readers: label "M" with value "12" is read as "M 12",
 * not as two separate texts. The label is also the key, so the labels within a row must differ.
 */
function Chips({ chips }: { chips: readonly HH3Characteristic[] }) {
  // The border colour depends on the faction theme around the component, so it is set while
  // rendering and not in the sheet below.
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.chips}>
      {chips.map(({ label, value }) => (
        <View
          key={label}
          accessible
          accessibilityLabel={`${label} ${value}`}
          style={[styles.chip, { borderColor: hexToRgba(accent, 0.35) }]}
        >
          <Text variant="label" tone="accent" style={styles.chipLabel}>
            {label}
          </Text>
          <Text variant="stat">{value}</Text>
        </View>
      ))}
    </View>
  )
}

/** A row for each part of a model such as a Titan. The first part determines the columns. */
const Structures = ({ parts }: { parts: NonNullable<HH3ModelProfile['structures']> }) => (
  <ProfileTable
    columns={parts[0]!.cells.map(({ label }) => label)}
    columnWidth={52}
    rows={parts.map(({ label, cells }) => ({ label: tg(label), values: cells.map(({ value }) => value) }))}
  />
)

/**
 * The minimum width of a chip keeps short figures as wide as their neighbours, and a longer one
 * can still grow.
 */
const styles = themedSheet(() => ({
  profile: { gap: Spacing.two + 2 },
  type: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  typeText: { flex: 1 },
  vehicle: { gap: Spacing.two },
  chipRow: { gap: Spacing.one },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
  chip: {
    minWidth: 52,
    alignItems: 'center',
    paddingVertical: Spacing.one,
    paddingHorizontal: Spacing.two,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.sm,
    backgroundColor: hexToRgba(Palette.text, 0.03),
  },
  chipLabel: { fontSize: SMALLEST_TEXT, lineHeight: 13, letterSpacing: 1 },
}))
