import { memo } from 'react'
import { View } from 'react-native'
import { wordWidthStyle } from '@/platform/wordWidthStyle'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { NECRO_STATS, type NecroProfile, type NecroStat, statText } from '../data/profile'

interface ProfileGridProps {
  profile: NecroProfile
  /** Whether to highlight a value. */
  isMarked: (key: NecroStat) => boolean
}

/** All thirteen characteristics at a glance. */
export const ProfileGrid = memo(function ProfileGrid({ profile, isMarked }: ProfileGridProps) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.grid}>
      {NECRO_STATS.map(({ key, label }) => {
        const colour = isMarked(key) ? accent : undefined
        return (
          <View key={key} style={[styles.cell, colour !== undefined && { borderColor: colour }]}>
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {label}
            </Text>
            <Text variant="stat" color={colour} numberOfLines={1}>
              {statText(key, profile[key])}
            </Text>
          </View>
        )
      })}
    </View>
  )
})

const styles = themedSheet(() => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  // Seven in a row on a phone, so that two rows are enough.
  cell: {
    flexGrow: 1,
    flexBasis: '13%',
    ...wordWidthStyle,
    alignItems: 'center',
    paddingVertical: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
}))
