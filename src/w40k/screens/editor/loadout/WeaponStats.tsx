/*
 * Draws one weapon profile as a row of headed values with its keywords below. WeaponStats applies
 * the optional buff function first, then hands the resulting weapon and its boosts to the memoised
 * Profile, which picks the columns and gives each Cell its value and boost. The memo only helps
 * while these props keep their identity between renders.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { tg } from '@/i18n/content'
import { weaponLabel } from '@/i18n/weaponStrip'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { buffColor, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { WeaponProfile } from '@/w40k/data/records'
import { buffGlyph } from '@/w40k/datasheets/statRows'
import { weaponColumns } from '@/w40k/datasheets/weaponColumns'
import type { Boost, Boosts } from '@/w40k/lists/stats/characteristics'
import type { BuffedWeapon } from '@/w40k/lists/stats/weaponBuffs'

export type WeaponBuff = (weapon: WeaponProfile) => BuffedWeapon

interface WeaponStatsProps {
  weapon: WeaponProfile
  /** Name of the profile, if the weapon has several. */
  label?: string
  buff?: WeaponBuff
}

/** One profile of a weapon, including what the list changes about it for this unit. */
export function WeaponStats({ weapon: printed, label, buff }: WeaponStatsProps) {
  // Without a buff function the printed profile is shown unchanged.
  const { weapon, boosts } = buff?.(printed) ?? { weapon: printed, boosts: NO_BOOSTS }
  // An empty boosts object from the buff function is swapped for the shared constant, because memo
  // compares props by identity and a new empty object would force a render.
  const boosted = Object.keys(boosts).length > 0
  return <Profile weapon={weapon} label={label} boosts={boosted ? boosts : NO_BOOSTS} />
}

/**
 * Shared by all unboosted profiles, so it must not be mutated.
 */
const NO_BOOSTS: Boosts = {}

interface ProfileProps {
  /**
   * Its kind selects the columns, and the range column is dropped unless the kind is ranged. An
   * empty value is shown as "-", and repeated keywords appear once, as they also serve as React
   * keys.
   */
  weapon: WeaponProfile
  label?: string
  /**
   * Looked up with the same key as the column's value; a characteristic without an entry is drawn
   * plain.
   */
  boosts: Boosts
}

/** Memoised: a loadout has dozens of these, and a change leaves most of them as they are. */
const Profile = memo(function Profile({ weapon, label, boosts }: ProfileProps) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.weapon}>
      {label !== undefined && (
        <Text variant="caption" color={accent}>
          {label}
        </Text>
      )}
      <View style={styles.row}>
        {weaponColumns(weapon.kind)
          .filter(({ key }) => weapon.kind === 'ranged' || key !== 'range')
          .map(({ key, label: head }) => (
            <Cell key={key} head={weaponLabel(head)} value={tg(weapon[key] || '-')} boost={boosts[key]} />
          ))}
      </View>
      {weapon.keywords.length > 0 && (
        <View style={styles.keywords}>
          {[...new Set(weapon.keywords)].map((keyword) => (
            <KeywordChip key={keyword} label={keyword} small />
          ))}
        </View>
      )}
    </View>
  )
})

function Cell({ head, value, boost }: { head: string; value: string; boost?: Boost }) {
  const { accent } = useFactionTheme().faction
  // Stays undefined without a boost. Any boost other than "down" takes the "up" colour, while
  // buffGlyph still receives the original value.
  const colour = boost && buffColor(boost === 'down' ? 'down' : 'up', accent)
  return (
    <View style={styles.cell}>
      <Text variant="label" tone="muted" style={styles.head}>
        {head}
      </Text>
      <Text variant="mono" color={colour} numberOfLines={1}>
        {boost ? value + buffGlyph(boost) : value}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  weapon: { gap: Spacing.one },
  row: { flexDirection: 'row', gap: Spacing.two },
  cell: { flexGrow: 1, flexBasis: 30, maxWidth: 56 },
  head: { fontSize: SMALLEST_TEXT, lineHeight: 13, letterSpacing: 0.8 },
  keywords: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
}))
