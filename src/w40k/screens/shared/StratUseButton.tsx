/*
 * Shows either a row that spends command points or a muted row that says why the stratagem can't
 * be used. `StratUseButton` picks the row from the verdict and holds the state of the adjustment,
 * which it lends to `SpendRow`. The chips there change the adjustment, the price is worked out
 * from it on each render, and a tap on the main button hands that price to `onUse`. The available
 * points are only compared with the price here; deducting them is left to the caller.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { StratagemVerdict } from '@/w40k/battle/rules/rows/stratagemVerdicts'

interface StratUseButtonProps {
  state: Omit<StratagemVerdict, 'reactive'>
  /** The command points of the side that pays. */
  available: number
  /** The printed cost. */
  cost: number
  /** Name of the side that pays, if the screen shows both. */
  payer?: string
  /**
   * Receives the adjusted price, not the printed cost: a cost of 2 lowered by 2 is reported as 0.
   */
  onUse: (cost: number) => void
}

/**
 * Matches the pair that `useState` returns, but takes only a plain value, not an updater function.
 */
type State<T> = readonly [value: T, change: (value: T) => void]

/** Spends command points on a stratagem. The player can raise or lower the cost if another rule says so. */
export function StratUseButton(props: StratUseButtonProps) {
  const { state, payer } = props
  // Both states live here and not in `SpendRow`, which is unmounted whenever the verdict switches
  // to the blocked row. The player's adjustment therefore survives such a switch.
  const adjusting = useState(false)
  const added = useState(0)
  // With the payer "Ben" the caption reads "Ben: 3 available". Without a payer nothing precedes
  // the number.
  const prefix = payer ? joinWithColon(payer, '') : ''
  // If only command points are missing, the player can still lower the cost.
  return state.usable || state.block === 'cp' ? (
    <SpendRow {...props} prefix={prefix} adjusting={adjusting} added={added} />
  ) : (
    <BlockedRow state={state} prefix={prefix} />
  )
}

function BlockedRow({ state, prefix }: Pick<StratUseButtonProps, 'state'> & { prefix: string }) {
  // A block whose name starts with "used" gets the check mark, any other the cross. `label` is
  // translated here, while `detail` is shown as it comes.
  const { block, label, detail } = state
  return (
    <View style={[styles.row, styles.blocked]}>
      <Icon name={block?.startsWith('used') ? 'check' : 'close'} size={13} color={Palette.textMuted} />
      <View style={styles.why}>
        <Text variant="label" tone="muted">
          {prefix + tg(label)}
        </Text>
        {detail && (
          <Text variant="caption" tone="muted">
            {detail}
          </Text>
        )}
      </View>
    </View>
  )
}

/**
 * Limits raising only: a printed cost of 1 can go up to 4. Lowering ends where the price reaches
 * 0.
 */
const MOST_ADDED = 3

interface SpendRowProps extends StratUseButtonProps {
  prefix: string
  adjusting: State<boolean>
  /** Added to the printed cost; negative if it is lowered. */
  added: State<number>
}

function SpendRow(props: SpendRowProps) {
  const { state, available, cost, onUse, prefix } = props
  const { accent } = useFactionTheme().faction
  const [adjusting, setAdjusting] = props.adjusting
  const [added, setAdded] = props.added
  // The adjustment outlives a change of `cost`, so the sum can drop below zero: −2 chosen at a
  // cost of 2 would give −1 once the cost is 1.
  const price = Math.max(0, cost + added)
  const affordable = price <= available
  // The verdict was made for the printed cost, so it counts only while nothing is adjusted. After
  // that the price alone decides: with 0 points and a cost of 2, the button is off at first, but
  // an adjustment of −2 gives 0 <= 0 and turns it on.
  const usable = affordable && (state.usable || added !== 0)
  const ink = usable ? accent : Palette.textMuted
  // Used only once the cost is adjusted; until then the button carries the label of the verdict.
  const spend = affordable ? tr('SPEND {eff} CP', { eff: price }) : tr('NEED {eff} CP', { eff: price })
  return (
    <View style={[styles.row, styles.spend, usable && { borderColor: accent }]}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ disabled: !usable }}
        disabled={!usable}
        onPress={() => onUse(price)}
        style={({ pressed }) => [styles.button, pressed && { backgroundColor: hexToRgba(accent, 0.12) }]}
      >
        <Icon name="spark" size={13} color={ink} />
        <Text variant="label" color={ink}>
          {added ? spend : state.label}
        </Text>
        <Text variant="caption" tone="muted">
          {trn(available, '· {v}{n} available', '· {v}{n} available', { v: prefix })}
        </Text>
        {added !== 0 && (
          <Text variant="caption" color={ink}>
            {tr('· {v} CP', { v: added > 0 ? `+${added}` : added })}
          </Text>
        )}
      </Pressable>
      {adjusting ? (
        <>
          <CostChip
            sign="−"
            label={tr('One command point less')}
            disabled={price === 0}
            onPress={() => setAdded(Math.max(-cost, added - 1))}
          />
          <CostChip
            sign="+"
            label={tr('One command point more')}
            disabled={added >= MOST_ADDED}
            onPress={() => setAdded(Math.min(MOST_ADDED, added + 1))}
          />
        </>
      ) : (
        <CostChip sign="±" label={tr('Change the cost')} onPress={() => setAdjusting(true)} />
      )}
    </View>
  )
}

interface CostChipProps {
  sign: string
  label: string
  disabled?: boolean
  onPress: () => void
}

/**
 * The chip is at least 34 high, and the hit slop of 5 on each side brings the touch area to 44,
 * the minimum height of the row.
 */
function CostChip({ sign, label, disabled = false, onPress }: CostChipProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={5}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        disabled ? styles.off : { borderColor: hexToRgba(accent, 0.55) },
        pressed && { backgroundColor: hexToRgba(accent, 0.12) },
      ]}
    >
      <Text variant="subheading" tone={disabled ? 'muted' : 'accent'}>
        {sign}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingHorizontal: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  blocked: { opacity: 0.6 },
  why: { flex: 1, paddingVertical: Spacing.one },
  spend: { gap: Spacing.three, paddingLeft: 0 },
  button: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: Spacing.one + 2,
    alignSelf: 'stretch',
    paddingLeft: Spacing.two,
  },
  chip: {
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 34,
    minHeight: 34,
    borderWidth: 1,
    borderRadius: Radius.xs,
  },
  off: { opacity: 0.5, borderColor: Palette.lineStrong },
}))
