import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { CUSTOM_POINTS_MAX, CUSTOM_POINTS_MIN, clampPointsLimit } from '@/basics/pointsLimit'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, type TextVariant, themedSheet } from '@/theme/tokens'
import { Chip } from './Chip'
import { Text } from './Text'
import { TextField } from './TextField'
import { useTypedText } from './typedText'

/** A game format with a size of its own. */
export interface SizedGameFormat<Type extends string> {
  type: Type
  name: string
  points: number
  icon: ComponentProps<typeof Chip>['icon']
  /** Shows the points limit of this game format beside its name. */
  showsPoints?: boolean
  /** Content shown below the game sizes while this format is selected. */
  about?: ReactNode
}

interface GameSizePickerProps<Type extends string> {
  /** The points limit. */
  value: number
  onChange: (points: number) => void
  accent: string
  /** The usual sizes. */
  sizes: readonly number[]
  /** Returns the label of a size. By default, that is just the number. */
  format?: (points: number) => string
  variant?: TextVariant
  dense?: boolean
  formats?: readonly SizedGameFormat<Type>[]
  gameType?: Type
  onGameType?: (type: Type | undefined) => void
}

/** Chooses a game size: a usual points limit, one of the player's own, or a format with a size of its own. */
export function GameSizePicker<Type extends string = never>(props: GameSizePickerProps<Type>) {
  const { value, onChange, accent, sizes, format = String, variant = 'mono', dense = false } = props
  const { formats = [], gameType, onGameType } = props
  useThemeRepaint()
  const special = formats.find(({ type }) => type === gameType)
  const unusual = !sizes.includes(value) && !special

  const [custom, setCustom] = useState(unusual)
  const chosen = useRef(value)
  useEffect(() => {
    if (unusual) setCustom(true)
    // Deselect “Custom” if the parent has changed the value, because a list was chosen or the form was reset.
    else if (value !== chosen.current) setCustom(false)
    chosen.current = value
  }, [unusual, value])

  const changeTo = (points: number) => {
    chosen.current = points
    if (points !== value) onChange(points)
  }
  const leaveSpecial = () => {
    if (special) onGameType?.(undefined)
  }
  const chip = { role: 'radio', small: dense, accent, variant, style: styles.chip } as const
  const rowStyle = [styles.row, dense && styles.denseRow]

  return (
    <View style={[styles.picker, dense && styles.densePicker]}>
      <View style={rowStyle}>
        {sizes.map((size) => (
          <Chip
            key={size}
            {...chip}
            label={format(size)}
            on={!special && !custom && size === value}
            onPress={() => {
              setCustom(false)
              leaveSpecial()
              changeTo(size)
            }}
          />
        ))}
      </View>
      <View style={rowStyle}>
        <Chip
          {...chip}
          label={tr('Custom')}
          on={!special && custom}
          onPress={() => {
            setCustom(true)
            leaveSpecial()
          }}
        />
        {formats.map(({ type, name, points, icon, showsPoints }) => (
          <Chip
            key={type}
            {...chip}
            icon={icon}
            label={showsPoints ? `${name}  ${format(points)}` : name}
            accessibilityLabel={showsPoints ? tr('{name}, {points} points', { name, points }) : undefined}
            on={type === gameType}
            onPress={() => {
              setCustom(false)
              if (type !== gameType) onGameType?.(type)
              changeTo(points)
            }}
          />
        ))}
      </View>
      {special?.about}
      {custom && !special && <CustomSize value={value} onChange={changeTo} />}
    </View>
  )
}

interface CustomSizeProps {
  value: number
  onChange: (points: number) => void
}

/**
 * The field for a custom size. It reports the nearest legal size at every keystroke: on a phone, another button can be
 * pressed while the field still has the focus.
 */
function CustomSize({ value, onChange }: CustomSizeProps) {
  const { typed, setTyped } = useTypedText(String(value))
  const before = useRef(value)

  const type = (text: string) => {
    const digits = text.replace(/\D/g, '')
    setTyped(digits)
    onChange(clampPointsLimit(Number(digits), before.current))
  }
  const settle = () => setTyped(String(value))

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
          onFocus={() => {
            before.current = value
          }}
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

const styles = themedSheet(() => ({
  picker: { gap: Spacing.two },
  densePicker: { gap: Spacing.one + 2 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  denseRow: { gap: Spacing.one + 2 },
  chip: { backgroundColor: Palette.well },
  custom: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  field: { width: 104 },
  digits: { textAlign: 'center' },
  hint: { flex: 1 },
}))
