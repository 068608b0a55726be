import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { formatNumberLocal, tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, type TypeVariant, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { POINTS_LIMITS } from '@/w40k/lists/editions/eleventh'
import { KOTC, KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import { CUSTOM_POINTS_MAX, CUSTOM_POINTS_MIN, clampPointsLimit } from '@/w40k/lists/rules/sizes'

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
        {offerKotc && (
          <Chip
            {...chip}
            icon="laurel"
            label={`${tr(KOTC.name)}  ${format(KOTC.points)}`}
            accessibilityLabel={tr('{name}, {points} points', { name: tr(KOTC.name), points: KOTC.points })}
            on={kotc}
            onPress={() => chooseSpecial(KOTC_TYPE, kotc, KOTC.points)}
          />
        )}
        {offerPatrol && (
          <Chip
            {...chip}
            icon="banner"
            label={tr(PATROL.name)}
            on={patrol}
            onPress={() => chooseSpecial(PATROL_TYPE, patrol, PATROL.points)}
          />
        )}
      </View>
      {kotc && <KotcCredit accent={accent} />}
      {custom && !special && <CustomSize value={value} onChange={changeTo} />}
    </View>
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
