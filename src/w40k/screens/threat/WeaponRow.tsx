/*
 * Draws a weapon profile as a switch, with its characteristics, its keywords, the rules that
 * change it and the reason why it is blocked. The row keeps no state: it shows what the
 * calculation put into the profile, and a tap only reports the weapon's name to the caller. The
 * memo comparison decides when a new profile is worth a redraw.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { weaponLabel } from '@/i18n/weaponStrip'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { buffColor, Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { buffGlyph } from '@/w40k/datasheets/statRows'
import { weaponColumns } from '@/w40k/datasheets/weaponColumns'
import type { Boost } from '@/w40k/lists/stats/characteristics'
import type { ShownProfile } from '@/w40k/threat/run'
import { ruleSwitchText } from './texts'

interface WeaponRowProps {
  profile: ShownProfile
  /**
   * Compared by identity in the memo check, so a function created anew at each render would redraw
   * every row.
   */
  onPress: (name: string) => void
}

/** One profile of a weapon as the attack uses it; a tap switches it on or off. */
export const WeaponRow = memo(WeaponProfileRow, (before, after) => {
  // The same record passes without building any text. Two different records are compared by their
  // texts, so a recalculation that leaves the text equal doesn't redraw the row.
  const [a, b] = [before.profile, after.profile]
  return before.onPress === after.onPress && (a === b || drawnOf(a) === drawnOf(b))
})

/**
 * All that the row shows, as a text to compare. Each calculation creates new records, most of them with the same
 * content.
 */
const drawnOf = ({ input, enabled, blocked, notModelled, display }: ShownProfile): string =>
  JSON.stringify([input.name, input.count, enabled, blocked, notModelled, display])

function WeaponProfileRow({ profile, onPress }: WeaponRowProps) {
  // The accent comes from a hook and not from a prop, so the comparison above doesn't see it and
  // can't hold back a redraw that the hook asks for.
  const { accent } = useFactionTheme().faction
  const { input, enabled, blocked, notModelled, computable, display } = profile
  const { weapon, boosts, sources } = display
  // Either reason disables the tap and fades the row. `enabled` is independent of it: a blocked
  // weapon that is switched on keeps its accent frame.
  const inert = !computable || blocked !== undefined
  const changes = Object.values(boosts)
  // A mixed result counts as better: one "up" and one "down" give ▲, and only "down" throughout
  // gives ▼. The length check is needed because `every` is true for an empty list.
  const worse = changes.length > 0 && changes.every((boost) => boost === 'down')
  const { name, count } = input
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityState={{ checked: enabled, disabled: inert }}
      disabled={inert}
      onPress={() => onPress(name)}
      style={({ pressed }) => [
        styles.row,
        enabled && { borderColor: hexToRgba(accent, 0.55), backgroundColor: hexToRgba(accent, 0.1) },
        inert && styles.inert,
        pressed && styles.pressed,
      ]}
    >
      <Text variant="subheading" tone={enabled ? 'primary' : 'secondary'}>
        {tg(titleCaseWeapon(name)) + (count > 1 ? ` ×${count}` : '') + (notModelled.length ? ' *' : '')}
      </Text>
      <View style={styles.cells}>
        {weaponColumns(weapon.kind).map(({ key, label }) =>
          key === 'range' && weapon.kind === 'melee' ? null : (
            <Cell
              key={key}
              label={weaponLabel(label)}
              value={tg(weapon[key])}
              boost={boosts[key]}
              accent={accent}
            />
          ),
        )}
      </View>
      {weapon.keywords.length > 0 && (
        <Text variant="caption" tone="muted">
          {weapon.keywords.map((keyword) => `[${tg(keyword).toUpperCase()}]`).join(' ')}
        </Text>
      )}
      {sources.length > 0 && (
        <Text variant="caption" color={buffColor(worse ? 'down' : 'up', accent)}>
          {`${worse ? '▼' : '▲'} ${sources.map(ruleSwitchText).join(', ')}`}
        </Text>
      )}
      {blocked !== undefined && (
        <Text variant="caption" tone="warning">
          {blocked}
        </Text>
      )}
    </Pressable>
  )
}

interface CellProps {
  label: string
  value: string
  /**
   * Undefined for an unchanged characteristic, which then gets the plain text colour and no glyph.
   */
  boost?: Boost
  accent: string
}

function Cell({ label, value, boost, accent }: CellProps) {
  // Any boost other than "down" takes the "up" colour; the glyph still gets the exact boost.
  const colour = boost && buffColor(boost === 'down' ? 'down' : 'up', accent)
  return (
    <View style={styles.cell}>
      <Text variant="label" tone="muted" style={styles.label}>
        {label}
      </Text>
      <Text variant="mono" color={colour ?? Palette.text}>
        {(value || '-') + (boost ? buffGlyph(boost) : '')}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  row: {
    gap: Spacing.half,
    paddingVertical: Spacing.two,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  inert: { opacity: 0.55 },
  pressed: { opacity: 0.75 },
  cells: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.three },
  cell: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  label: { fontSize: SMALLEST_TEXT, letterSpacing: 0.8 },
}))
