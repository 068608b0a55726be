import type { ReactNode } from 'react'
import { View } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPageFor, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import { Tag } from './Tag'
import { Text } from './Text'
import { ThemedGradient } from './ThemedGradient'

interface SheetEyebrowProps {
  label: string
  accent?: string
  tone?: 'accent' | 'danger'
  trailing?: ReactNode
}

/** The small line of text above a sheet's title, with a coloured mark before it. */
export function SheetEyebrow({ label, accent, tone = 'accent', trailing }: SheetEyebrowProps) {
  const { faction, mode } = useFactionTheme()
  const tick = accent ?? (tone === 'danger' ? Palette.danger : faction.accent)
  const labelColour = accent && tone === 'accent' ? accentOnPageFor(accent, mode) : undefined
  return (
    <View style={styles.eyebrow}>
      <View style={[styles.tick, { backgroundColor: tick }]} />
      <Text variant="label" tone={tone} color={labelColour} style={styles.label}>
        {label}
      </Text>
      {trailing}
    </View>
  )
}

export function SheetRule({ accent }: { accent?: string }) {
  const { faction } = useFactionTheme()
  return (
    <ThemedGradient
      colors={[hexToRgba(accent ?? faction.accent, 0.55), 'rgba(0,0,0,0)']}
      start={{ x: 0, y: 0 }}
      end={{ x: 1, y: 0 }}
      style={styles.rule}
    />
  )
}

interface SheetHeaderProps {
  eyebrow: string
  title: string
  icon?: IconName
  chip?: string
  caption?: string
  accent?: string
  danger?: boolean
}

export function SheetHeader({ eyebrow, title, icon, chip, caption, accent, danger }: SheetHeaderProps) {
  const { faction } = useFactionTheme()
  const colour = accent ?? (danger ? Palette.danger : faction.accent)
  return (
    <View style={styles.header}>
      <SheetEyebrow
        label={eyebrow}
        accent={colour}
        tone={danger ? 'danger' : 'accent'}
        trailing={icon && <Icon name={icon} size={15} color={hexToRgba(colour, 0.9)} />}
      />
      <Text variant="heading" accessibilityRole="header">
        {title}
      </Text>
      {chip !== undefined && (
        <View style={styles.chip}>
          <Tag label={chip} accent />
        </View>
      )}
      {caption !== undefined && (
        <Text variant="caption" tone="secondary">
          {caption}
        </Text>
      )}
      <SheetRule accent={colour} />
    </View>
  )
}

const styles = themedSheet(() => ({
  eyebrow: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  tick: { width: 3, height: 12, borderRadius: 2 },
  label: { flex: 1 },
  rule: { height: 2, borderRadius: 1, marginTop: Spacing.one },
  header: { gap: 6, alignSelf: 'stretch' },
  chip: { flexDirection: 'row' },
}))
