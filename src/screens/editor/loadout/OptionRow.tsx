/*
 * Draws one wargear option: its label, price, rules text and the stats of its weapons. What is the
 * same for all rows of a unit comes in as one set of lookups, and what differs comes as props of
 * the row. The same content is put into one of two frames: a pressable radio or checkbox if the
 * row has a mark, or else a plain view, in which a control such as a counter can do the work.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import type { CompModel, WeaponGroup, WeaponOption } from '@/data/records'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { optionOwnCount } from '@/rosters/loadout/summary'
import { RulesText } from '@/sheets/RulesText'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { Tick } from '../Tick'
import { countTag, optionLabelShown, optionWeaponLabelShown } from './optionLabels'
import { type WeaponBuff, WeaponStats } from './WeaponStats'

/** What the rows of one unit's loadout have in common. */
export interface LoadoutFacts {
  /**
   * Undefined leaves the price out; a price of 0 is still shown, as "+0 pts".
   */
  priceOf: (name: string) => number | undefined
  countOf: (weapon: string) => number
  /**
   * Undefined means that no rules text is drawn. The shared text is handed through from the row's
   * props, and this lookup decides what becomes of it.
   */
  ruleOf: (option: WeaponOption, sharedText: string | undefined) => string | undefined
  buff?: WeaponBuff
}

interface OptionRowProps {
  model: CompModel
  group: WeaponGroup
  option: WeaponOption
  facts: LoadoutFacts
  sharedText?: string
  /**
   * Gives the row its accent look with or without a mark, so a counted option can be lit too.
   */
  on: boolean
  /** Shown beside the name: the most that may take it. */
  cap?: string
  /** For an option that is taken or left: a round mark where only one of the slot may be taken. */
  mark?: 'one' | 'any'
  /** It cannot be tapped. */
  still?: boolean
  /** It cannot be had now. */
  dim?: boolean
  /**
   * Has an effect only together with a mark, as does "still": a row without one is a plain view
   * and takes no taps.
   */
  onPress?: () => void
  /** Counts it, in place of a mark. */
  control?: ReactNode
}

/** One choice of a wargear slot, with the weapons that it brings. */
export function OptionRow(props: OptionRowProps) {
  const {
    model,
    group,
    option,
    facts,
    sharedText,
    on,
    cap,
    mark,
    still = false,
    dim,
    onPress,
    control,
  } = props
  const { accent } = useFactionTheme().faction
  const price = facts.priceOf(option.name)
  const rule = facts.ruleOf(option, sharedText)
  // Serves as the visible heading and, on a row with a mark, as the spoken label, so the count tag
  // is heard as well.
  const label =
    optionLabelShown(model, group, option) + countTag(option.name, optionOwnCount(option), facts.countOf)
  // Built once for both frames below, so that marked and counted rows can't drift apart in what
  // they show.
  const content = (
    <>
      <View style={styles.head}>
        {mark && <Tick round={mark === 'one'} on={on} />}
        <View style={styles.texts}>
          <Text variant="subheading" color={on ? accent : undefined}>
            {label}
          </Text>
          {cap !== undefined && (
            <Text variant="caption" tone="muted">
              {cap}
            </Text>
          )}
        </View>
        {price !== undefined && (
          <Text variant="mono" tone={on ? 'accent' : 'secondary'}>
            {tr('+{cost} pts', { cost: price })}
          </Text>
        )}
        {control}
      </View>
      {rule !== undefined && <RulesText variant="caption" text={rule} />}
      {option.weapons.map((weapon) => (
        <WeaponStats
          key={weapon.name}
          weapon={weapon}
          label={optionWeaponLabelShown(option, weapon)}
          buff={facts.buff}
        />
      ))}
    </>
  )
  // Dimming changes the look alone; what stops the taps is "still", so a caller that wants both
  // has to pass both.
  const look = [
    styles.row,
    on && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.12) },
    dim && styles.dim,
  ]
  // Without a mark the row must not be pressable itself, since its control is what the player
  // touches.
  if (!mark) return <View style={look}>{content}</View>
  return (
    <Pressable
      accessibilityRole={mark === 'one' ? 'radio' : 'checkbox'}
      accessibilityLabel={label}
      accessibilityState={{ checked: on, disabled: still }}
      disabled={still}
      onPress={onPress}
      style={({ pressed }) => [look, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  )
}

/**
 * The texts take the free width, which keeps the price and the control at the right edge.
 */
const styles = themedSheet(() => ({
  row: {
    gap: Spacing.one + 2,
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: Spacing.two + 4,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.4 },
  pressed: { opacity: 0.7 },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1 },
}))
