/*
 * Draws one wargear option with its price, its rules and the control that takes it. `OptionRow`
 * selects one of three controls, a radio mark, a tick or a stepper, and `RowFrame` supplies the
 * shared look. With the first two the whole line is pressed, while a stepper handles its own
 * presses. Either way the change leaves as an edit of the unit's configuration.
 */
import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceCheck } from '@/ui/ChoiceRow'
import { Stepper } from '@/ui/Stepper'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { HH3Option, HH3Unit } from '../../data/records'
import { HH3OptionDetail } from '../../datasheets/OptionDetail'
import { HH3RuleChips } from '../../datasheets/RuleChips'
import { chooseOne, setPick } from '../../lists/picks'
import type { EditConfig } from './editConfig'

interface RowFrameProps {
  name: string
  on: boolean
  price?: string
  tag?: string
  /** Selects or clears the whole row. A row with a count has a stepper instead. */
  onPress?: () => void
  role?: 'radio' | 'checkbox'
  control: ReactNode
  children?: ReactNode
}

/** A line of wargear that may be taken, with its rules below it. */
export function RowFrame(props: RowFrameProps) {
  const { name, on, price, tag, onPress, role, control, children } = props
  const { accent } = useFactionTheme().faction
  // Built once and placed either in a pressable or in a plain view, depending on `onPress`. The
  // rules in `children` stay outside the pressable, so touching them does not toggle the option.
  const line = (
    <>
      <View style={styles.texts}>
        <Text variant="subheading">{name}</Text>
        {price && (
          <Text variant="caption" tone="accent">
            {price}
          </Text>
        )}
      </View>
      {tag !== undefined && (
        <View>
          <Tag small accent label={tag} />
        </View>
      )}
      {control}
    </>
  )
  return (
    <View style={[styles.row, on && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.1) }]}>
      {onPress ? (
        <Pressable
          accessibilityRole={role}
          accessibilityState={{ checked: on }}
          accessibilityLabel={price ? `${name}, ${price}` : name}
          onPress={onPress}
          style={({ pressed }) => [styles.line, pressed && styles.pressed]}
        >
          {line}
        </Pressable>
      ) : (
        <View style={styles.line}>{line}</View>
      )}
      {children && <View style={styles.rules}>{children}</View>}
    </View>
  )
}

/** The price as "+5", "+5/model" or "+5 each"; undefined if it is free. */
export function priceOf({ points, perModel }: { points?: number; perModel?: true }, each = false) {
  // Zero points count as free, just like missing points, so no "+0" appears. A price per model
  // takes precedence over "each".
  if (!points) return
  return `+${points}${perModel ? tr('/model') : each ? tr(' each') : ''}`
}

interface OptionRowProps {
  unit: HH3Unit
  option: HH3Option
  groupKey: string
  /** Shown as a radio button: choosing it replaces the group's other options. */
  single: boolean
  /** Shown as a checkbox, because it can be taken only once. */
  once: boolean
  /**
   * May be higher than `max` or than 1 if the saved configuration holds more than the rules now
   * allow; the row still has to let the player reduce it.
   */
  count: number
  max: number
  edit: EditConfig
}

/** Memoised, since a unit may have a hundred options. */
export const OptionRow = memo(function OptionRow(props: OptionRowProps) {
  const { unit, option, groupKey, single, once, count, max, edit } = props
  const { name, weapon, armyRequires } = option
  const on = count > 0
  // The limit on `count` matters for saved lists: an option that may be taken once but is held
  // twice gets a stepper, so that it can be lowered. It also affects the price, as 5 points read
  // "+5" beside a tick and "+5 each" beside a stepper.
  const ticked = !single && once && count <= 1
  // Sets the count outright instead of adding to it, so the tick passes 0 or 1 and the stepper its
  // new value.
  const take = (next: number) => edit((config) => setPick(config, groupKey, name, next))
  // An option already taken can always be cleared, even with no room left. One that is not taken
  // and has a `max` of 0 gets no handler, which makes the line plain and its tick dashed.
  const toggle = ticked && (on || max > 0) ? () => take(on ? 0 : 1) : undefined
  return (
    <RowFrame
      name={tg(name)}
      on={on}
      price={priceOf(option, !single && !ticked)}
      role={ticked ? 'checkbox' : 'radio'}
      onPress={single ? () => edit((config) => chooseOne(config, groupKey, name)) : toggle}
      control={
        single ? (
          <ChoiceCheck on={on} />
        ) : ticked ? (
          <Tick on={on} dashed={!toggle} />
        ) : (
          <Stepper small name={tg(name)} value={Math.max(0, count)} min={0} max={max} onChange={take} />
        )
      }
    >
      {armyRequires !== undefined && (
        <Text variant="caption" tone="warning">
          {tr('Needs {armyRequires} in the army', { armyRequires })}
        </Text>
      )}
      {weapon && <HH3RuleChips weapon={weapon} />}
      <HH3OptionDetail unit={unit} option={option} />
    </RowFrame>
  )
})

const styles = themedSheet(() => ({
  row: {
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
    paddingBottom: Spacing.half,
    overflow: 'hidden',
  },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingHorizontal: Spacing.twoAndHalf,
    paddingVertical: Spacing.one + 2,
  },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0 },
  rules: { gap: Spacing.one, paddingHorizontal: Spacing.twoAndHalf },
}))
