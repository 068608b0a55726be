import { memo } from 'react'
import { StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { listTheme } from '@/theme/factionThemes'
import { useAppearance, useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, DarkPalette, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { useFactionArt } from '@/ui/factionArt'
import { Icon, type IconName } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import { isKotc, KOTC } from '@/w40k/lists/formats/kotc'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { unitCount } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'

interface RosterCardProps {
  roster: Roster
  active: boolean
  showDisposition: boolean
  locked: boolean
  inFolder: boolean
  onSetActive: () => void
  onPress: () => void
  onDuplicate: () => void
  onRename: () => void
  onFolder: () => void
  onToggleLock: () => void
  onDelete: () => void
}

/** An army list among the others: what it is, and what can be done with it. */
export function RosterCard(props: RosterCardProps) {
  const { roster, active, locked, inFolder } = props
  const { look } = useAppearance()
  const { image, onError } = useFactionArt(roster.factionId)
  const theme = listTheme(roster.factionId, roster.colour)
  const onArt = Boolean(image)
  const accent = onArt ? theme.accentOnArt : accentOnPage(theme.accent)
  const minimalist = look === 'minimalist'
  const name = tg(roster.name)
  const shadow = onArt && styles.shadow
  const tags = [
    active && tr('ACTIVE'),
    isKotc(roster) && KOTC.short,
    roster.crusade ? tr('CRUSADE') : roster.crusadeArmyOf && tr('CRUSADE ARMY'),
  ].filter(Boolean) as string[]

  return (
    <View style={[styles.card, !minimalist && styles.framedCard]} testID="list-card">
      {image && <CoverImage source={image} style={StyleSheet.absoluteFill} onError={onError} />}
      {!minimalist && (
        <>
          {onArt && (
            <ThemedGradient
              style={StyleSheet.absoluteFill}
              start={{ x: 0, y: 0 }}
              end={{ x: 1, y: 1 }}
              locations={[0, 0.55, 1]}
              colors={[hexToRgba(theme.accentBright, 0.16), hexToRgba(theme.accent, 0.06), 'transparent']}
            />
          )}
          <View style={[styles.bar, { backgroundColor: theme.accent }]} />
        </>
      )}
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={name}
        onPress={props.onPress}
        style={({ pressed }) => [
          StyleSheet.absoluteFill,
          minimalist ? styles.underline : styles.frame,
          pressed && { borderColor: hexToRgba(theme.accent, 0.6) },
        ]}
      />
      <View style={[styles.body, minimalist && styles.plainBody]}>
        <View style={styles.words}>
          <View style={styles.nameRow}>
            <Text
              variant="heading"
              color={onArt ? Palette.onArt : undefined}
              numberOfLines={2}
              style={[styles.name, shadow]}
              testID="list-name"
            >
              {name}
            </Text>
            {tags.map((label) => (
              <Tag key={label} label={label} color={accent} onArt={onArt} />
            ))}
          </View>
          <Text
            variant="caption"
            tone="secondary"
            color={onArt ? Palette.onArtDim : undefined}
            numberOfLines={2}
            style={shadow}
          >
            {detailLine(roster, props.showDisposition)}
          </Text>
        </View>
        <View style={styles.foot}>
          <Size roster={roster} onArt={onArt} />
          <View style={styles.chips}>
            <Chip
              icon={active ? 'star' : 'star-outline'}
              color={active ? theme.accentOnArt : undefined}
              label={active ? tr('Active force') : tr('Set as active force')}
              onPress={props.onSetActive}
            />
            <Chip icon="copy" label={tr('Duplicate list')} onPress={props.onDuplicate} />
            <Chip icon="edit" label={tr('Rename List')} dim={locked} onPress={props.onRename} />
            <Chip
              icon="folder"
              color={inFolder ? theme.accentOnArt : undefined}
              label={tr('Move to Folder')}
              onPress={props.onFolder}
            />
            <Chip
              icon={locked ? 'lock' : 'lock-open'}
              label={tr('Lock list')}
              checked={locked}
              onPress={props.onToggleLock}
            />
            <Chip
              icon="close"
              color={DANGER_ON_DARK}
              label={tr('Delete list')}
              dim={locked}
              onPress={props.onDelete}
            />
          </View>
        </View>
      </View>
    </View>
  )
}

function detailLine(roster: Roster, showDisposition: boolean): string {
  const units = unitCount(roster)
  const parts = [`${units} ${trn(units, 'unit', 'units')}`, ...roster.detachmentNames.map((name) => tg(name))]
  if (showDisposition && roster.disposition) parts.push(tg(roster.disposition))
  return parts.join(' · ')
}

function Size({ roster, onArt }: { roster: Roster; onArt: boolean }) {
  const quiet = onArt ? Palette.onArtDim : Palette.textSecondary
  const shadow = onArt && styles.shadow
  if (isPatrol(roster)) {
    return (
      <View style={styles.size}>
        <Icon name="banner" size={15} color={quiet} />
        <Text variant="mono" color={quiet} style={shadow}>
          {tr(PATROL.name)}
        </Text>
      </View>
    )
  }
  const points = rosterPoints(roster)
  const over = points > roster.pointsLimit
  const line = (
    <Text variant="mono" color={quiet} style={[styles.points, shadow]}>
      <Text
        variant="stat"
        color={over ? (onArt ? DarkPalette.danger : Palette.danger) : onArt ? Palette.onArt : undefined}
        style={shadow}
      >
        {points}
      </Text>
      {` ${tr('/ {pointsLimit} pts', { pointsLimit: roster.pointsLimit })}`}
    </Text>
  )
  if (!over) return line
  return (
    <View style={styles.size}>
      <IssueMark severity="error" />
      {line}
    </View>
  )
}

interface ChipProps {
  icon: IconName
  label: string
  onPress: () => void
  color?: string
  /** Looks as if it were off, but explains itself when pressed. */
  dim?: boolean
  /** Makes it a switch. */
  checked?: boolean
}

const Chip = memo(function Chip({ icon, label, onPress, color, dim, checked }: ChipProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole={checked === undefined ? 'button' : 'switch'}
      accessibilityState={checked === undefined ? undefined : { checked }}
      accessibilityLabel={label}
      hitSlop={CHIP_SLOP}
      onPress={onPress}
      style={({ pressed }) => [styles.chip, pressed && styles.pressedChip, dim && styles.dim]}
    >
      <Icon name={icon} size={15} color={color ?? Palette.onArt} />
    </Pressable>
  )
})

const CHIP_SLOP = { top: 8, bottom: 8, left: 2, right: 2 }
/** The chips stay dark on a light page as well. */
const DANGER_ON_DARK = DarkPalette.danger

const styles = themedSheet(() => ({
  card: { overflow: 'hidden' },
  framedCard: { borderRadius: Radius.md, backgroundColor: Palette.surface },
  frame: { borderWidth: StyleSheet.hairlineWidth, borderRadius: Radius.md, borderColor: Palette.lineStrong },
  underline: { borderBottomWidth: StyleSheet.hairlineWidth, borderColor: Palette.lineStrong },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 5 },
  body: {
    gap: Spacing.two,
    paddingVertical: Spacing.twoAndHalf,
    paddingRight: Spacing.twoAndHalf,
    paddingLeft: Spacing.three + 5,
    pointerEvents: 'box-none',
  },
  plainBody: { paddingLeft: Spacing.two + 3, paddingRight: 0 },
  words: { gap: Spacing.one, pointerEvents: 'none' },
  nameRow: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  name: { flexShrink: 1 },
  foot: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: Spacing.two,
    pointerEvents: 'box-none',
  },
  size: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one, pointerEvents: 'none' },
  points: { pointerEvents: 'none' },
  chips: { flexDirection: 'row', gap: Spacing.one, marginLeft: 'auto', pointerEvents: 'box-none' },
  chip: {
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.pill,
    backgroundColor: hexToRgba(Palette.scrim, 0.7),
  },
  pressedChip: { backgroundColor: Palette.scrim },
  dim: { opacity: 0.4 },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 4 },
}))
