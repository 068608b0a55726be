import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, type TypeVariant, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import {
  CUSTOM_POINTS_MAX,
  CUSTOM_POINTS_MIN,
  clampPointsLimit,
  POINTS_LIMITS,
} from '@/w40k/lists/rules/sizes'

type GameType = Roster['gameType']

interface GameSizePickerProps {
  /** The points limit. */
  value: number
  onChange: (points: number) => void
  accent: string
  /** The label of a size; its digits when missing. */
  format?: (points: number) => string
  variant?: TypeVariant
  dense?: boolean
  sizes?: readonly number[]
  offerKotc?: boolean
  offerPatrol?: boolean
  gameType?: GameType
  onGameType?: (type: GameType) => void
}

/** Chooses a game size: a usual points limit, one of the player's own, or a format with a size of its own. */
export function GameSizePicker(props: GameSizePickerProps) {
  const { value, onChange, accent, format = String, variant = 'mono', dense = false } = props
  const { sizes = POINTS_LIMITS, offerKotc = false, offerPatrol = false, gameType, onGameType } = props
  useThemeRepaint()
  const kotc = offerKotc && gameType === KOTC_TYPE
  const patrol = offerPatrol && gameType === PATROL_TYPE
  const special = kotc || patrol
  const unusual = !sizes.includes(value) && !special

  const [custom, setCustom] = useState(unusual)
  useEffect(() => {
    if (unusual) setCustom(true)
  }, [unusual])

  const changeTo = (points: number) => {
    if (points !== value) onChange(points)
  }
  const leaveSpecial = () => {
    if (special) onGameType?.(undefined)
  }
  const chooseSpecial = (type: GameType, chosen: boolean, points: number) => {
    setCustom(false)
    if (!chosen) onGameType?.(type)
    changeTo(points)
  }
  const chip = { accent, variant, dense }
  const rowStyle = [styles.row, dense && styles.denseRow]

  return (
    <View style={[styles.picker, dense && styles.densePicker]}>
      <View style={rowStyle}>
        {sizes.map((size) => (
          <SizeChip
            key={size}
            {...chip}
            label={format(size)}
            selected={!special && !custom && size === value}
            onPress={() => {
              setCustom(false)
              leaveSpecial()
              changeTo(size)
            }}
          />
        ))}
      </View>
      <View style={rowStyle}>
        <SizeChip
          {...chip}
          label={tr('Custom')}
          selected={!special && custom}
          onPress={() => {
            setCustom(true)
            leaveSpecial()
          }}
        />
        {offerKotc && (
          <SizeChip
            {...chip}
            icon="laurel"
            label={tr(KOTC.name)}
            trailing={format(KOTC.points)}
            spoken={tr('{name}, {points} points', { name: tr(KOTC.name), points: KOTC.points })}
            selected={kotc}
            onPress={() => chooseSpecial(KOTC_TYPE, kotc, KOTC.points)}
          />
        )}
        {offerPatrol && (
          <SizeChip
            {...chip}
            icon="banner"
            label={tr(PATROL.name)}
            selected={patrol}
            onPress={() => chooseSpecial(PATROL_TYPE, patrol, PATROL.points)}
          />
        )}
      </View>
      {kotc && <KotcCredit accent={accent} />}
      {custom && !special && <CustomSize value={value} onChange={changeTo} />}
    </View>
  )
}

interface SizeChipProps {
  label: string
  selected: boolean
  onPress: () => void
  accent: string
  variant: TypeVariant
  dense: boolean
  icon?: IconName
  trailing?: string
  spoken?: string
}

function SizeChip(props: SizeChipProps) {
  const { label, selected, onPress, accent, variant, dense, icon, trailing, spoken } = props
  const colour = selected ? accent : Palette.textSecondary
  return (
    <Pressable
      accessibilityRole="radio"
      accessibilityState={{ checked: selected, selected }}
      accessibilityLabel={spoken}
      hitSlop={CHIP_SLOP}
      onPress={onPress}
      style={[
        styles.chip,
        dense && styles.denseChip,
        selected && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) },
      ]}
    >
      {icon && <Icon name={icon} size={dense ? 15 : 17} color={colour} />}
      <Text variant={variant} color={colour} numberOfLines={1}>
        {label}
      </Text>
      {trailing && (
        <Text variant={variant} color={colour}>
          {trailing}
        </Text>
      )}
    </Pressable>
  )
}

function KotcCredit({ accent }: { accent: string }) {
  return (
    <Text variant="caption" tone="muted">
      {tr('A Play On Tabletop format.')}
      {KOTC.rulesUrl ? (
        <>
          {' '}
          <Text
            variant="caption"
            color={accent}
            accessibilityRole="link"
            onPress={() => void openLink(KOTC.rulesUrl)}
          >
            {tr('Rules on their site')}
          </Text>
        </>
      ) : null}
    </Text>
  )
}

interface CustomSizeProps {
  value: number
  onChange: (points: number) => void
}

/** While it is typed, the size follows wherever it is legal; what is left in the end is made legal. */
function CustomSize({ value, onChange }: CustomSizeProps) {
  const [typed, setTyped] = useState(String(value))
  useEffect(() => setTyped(String(value)), [value])

  const type = (text: string) => {
    const digits = text.replace(/\D/g, '')
    setTyped(digits)
    const points = Number(digits)
    if (points && clampPointsLimit(points) === points) onChange(points)
  }
  const settle = () => {
    const points = clampPointsLimit(Number(typed), value)
    setTyped(String(points))
    onChange(points)
  }

  return (
    <View style={styles.custom}>
      <View style={styles.field}>
        <TextField
          accessibilityLabel={tr('Custom game size in points')}
          keyboardType="number-pad"
          maxLength={5}
          placeholder="750"
          returnKeyType="done"
          selectTextOnFocus
          value={typed}
          onChangeText={type}
          onBlur={settle}
          onSubmitEditing={settle}
          style={styles.digits}
        />
      </View>
      <Text variant="caption" tone="muted" style={styles.hint}>
        {tr('pts, any size from {CUSTOM_POINTS_MIN} to {toLocaleString}', {
          CUSTOM_POINTS_MIN,
          toLocaleString: formatNumberLocal(CUSTOM_POINTS_MAX),
        })}
      </Text>
    </View>
  )
}

const CHIP_SLOP = { top: 4, bottom: 4 }

const styles = themedSheet(() => ({
  picker: { gap: Spacing.two },
  densePicker: { gap: Spacing.one + 2 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  denseRow: { gap: Spacing.one + 2 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.two,
    minHeight: 40,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
  denseChip: { minHeight: 34, paddingHorizontal: Spacing.two + 2 },
  custom: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  field: { width: 104 },
  digits: { textAlign: 'center' },
  hint: { flex: 1 },
}))
