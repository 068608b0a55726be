/*
 * Draws a rule, ability or stratagem with its tags, its buttons and, when open, its rules text.
 * The parent owns the open state and decides by the callbacks it passes which actions there are.
 * The row itself holds the player's change to the cost, which the price tag displays and the Spend
 * controls edit. The resulting price is checked against the payer's command points and handed to
 * the parent when SPEND is pressed.
 */
import { type ComponentProps, type ReactNode, useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { RulesText } from '@/datasheets/RulesText'
import { STRAT_TURN } from '@/datasheets/turns'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { IconButton } from '@/ui/IconButton'
import type { HoldHandlers } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useLargeText } from '@/ui/useLargeText'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { STRATAGEM_LIMITS } from '@/w40k/battle/rules/rows/stratagemLimits'
import { lowersStratagemCosts, SOURCE_LABEL, triggerTimingLabel } from '@/w40k/battle/rules/rows/triggerTexts'
import { useBattleSession } from '../../useSession'

/** What the player can do with a row. The row has a button for each action that is given. */
export interface RowActions {
  /**
   * Gets the price after the player's adjustment, not the cost stated by the row.
   */
  onSpend?: (cost: number) => void
  onGain?: () => void
  onUse?: () => void
  onDismiss?: () => void
}

interface TriggerRowProps extends RowActions {
  row: PhaseTrigger
  /** Set if the row is a response to something in the opponent's turn. */
  reactive?: boolean
  /** Set for a stratagem that has been used as often as allowed. */
  spent?: boolean
  /** Why the stratagem can't be used now, even though it belongs to this phase. */
  barred?: string
  /** The side whose command points are spent. */
  payer: Side
  open: boolean
  /**
   * Left out for a row that must stay open; pressing its head then does nothing.
   */
  onToggle?: () => void
  hold?: HoldHandlers
  /** Shown below the rules text of an expanded row. */
  foot?: ReactNode
}

/** A rule, ability or stratagem that matters in the phase. */
export function TriggerRow(props: TriggerRowProps) {
  const { row, reactive = false, spent = false, barred, payer, open, onToggle, hold, foot } = props
  useFactionTheme()
  const isLarge = useLargeText()
  // The player's change to the cost, from minus the cost up to MOST_ADDED. It is kept here because
  // the price tag needs it as well as Spend, and so that it outlasts Spend, which is removed once
  // the row is spent.
  const [adjust, setAdjust] = useState(0)
  // A row without a cost counts as 0. A cost of 2 with an adjustment of -1 gives 1.
  const price = Math.max(0, (row.cost ?? 0) + adjust)
  const { onSpend, onGain, onUse, onDismiss } = props
  const name = tgRule(row.name)
  // A spent row is faded and labelled USED, even if it is barred too. Either state takes away the
  // Spend controls, while GAIN, USE and the tick depend on their callbacks alone.
  return (
    <View style={[styles.row, spent && styles.spent]} testID="trigger-row">
      <View style={[styles.bar, { backgroundColor: spent ? Palette.textMuted : STRAT_TURN[row.turn].tag }]} />
      <View style={styles.body}>
        <View style={[styles.head, isLarge && styles.largeHead]}>
          <Pressable
            {...hold}
            accessibilityRole="button"
            accessibilityState={{ expanded: open }}
            onPress={onToggle}
            style={isLarge ? styles.largeTexts : styles.texts}
          >
            <Text variant="subheading" numberOfLines={2}>
              {name}
            </Text>
            <RowTags row={row} reactive={reactive} spent={spent} price={price} adjust={adjust} />
          </Pressable>
          {onSpend && row.cost !== undefined && !spent && !barred && (
            <Spend
              name={name}
              cost={row.cost}
              price={price}
              adjust={adjust}
              onAdjust={setAdjust}
              payer={payer}
              onSpend={() => onSpend(price)}
            />
          )}
          {(spent || barred) && (
            <Text variant="label" tone="muted">
              {spent ? tr('USED') : barred}
            </Text>
          )}
          {onGain && <RowActionButton title={tr('GAIN')} onPress={onGain} />}
          {onUse && (
            <RowActionButton
              title={tr('USE')}
              accessibilityLabel={tr('Mark {name} used', { name })}
              onPress={onUse}
            />
          )}
          {onDismiss && (
            <IconButton quiet icon="check" label={tr('Dismiss {name}', { name })} onPress={onDismiss} />
          )}
        </View>
        {onUse && lowersStratagemCosts(row) && (
          <Text variant="caption" tone="secondary">
            {tr('Lower the stratagem’s cost yourself: tap “±” beside SPEND.')}
          </Text>
        )}
        {open && (
          <>
            <RulesText text={row.text} tone="secondary" />
            {foot}
          </>
        )}
      </View>
    </View>
  )
}

/**
 * Size, variant and style are left out on purpose: the props are spread last, so a caller could
 * otherwise override them.
 */
type RowActionButtonProps = Pick<
  ComponentProps<typeof AccentButton>,
  'title' | 'accessibilityLabel' | 'disabled' | 'onPress'
>

/** The row's main button. The tick beside it only dismisses the row. */
const RowActionButton = (props: RowActionButtonProps) => (
  <AccentButton size="sm" variant="outline" style={styles.do} {...props} />
)

interface SpendProps {
  /** Name of the Stratagem, repeated in each button's label, since screen readers jump from button to button. */
  name: string
  /**
   * The cost stated by the row, which also limits how far the price can be lowered.
   */
  cost: number
  price: number
  adjust: number
  /**
   * Takes the new adjustment as a whole, not the step by which it changes.
   */
  onAdjust: (adjust: number) => void
  payer: Side
  onSpend: () => void
}

/**
 * The most that can be added to the cost: a stratagem for 1 can be raised to 4, where the
 * adjustment is 3 and “+” is disabled.
 */
const MOST_ADDED = 3

/** Spends the command points. The player can adjust the cost, as other rules may change it. */
function Spend({ name, cost, price, adjust, onAdjust, payer, onSpend }: SpendProps) {
  // A price equal to the points left is affordable, and so is 0 with no points. With 1 point and a
  // price of 2, SPEND is disabled, but the signs still work, so the price can be lowered until it
  // fits.
  const affordable = useBattleSession((session) => price <= session[payer].cp)
  // Nothing sets this back, so once “±” is pressed, the minus and plus stay until Spend is
  // unmounted.
  const [adjusting, setAdjusting] = useState(false)
  // The adjustment stops at minus the cost. With a cost of 1, the first press on the minus gives
  // max(-1, 0 - 1) = -1, the price is 0 and the button is disabled. Were it to go lower, the price
  // would stay at 0 and the next presses on “+” would seem to do nothing.
  return (
    <>
      {adjusting ? (
        <>
          <Sign
            sign="−"
            name={name}
            disabled={price === 0}
            onPress={() => onAdjust(Math.max(-cost, adjust - 1))}
          />
          <Sign sign="+" name={name} disabled={adjust >= MOST_ADDED} onPress={() => onAdjust(adjust + 1)} />
        </>
      ) : (
        <Sign sign="±" name={name} onPress={() => setAdjusting(true)} />
      )}
      <RowActionButton
        title={tr('SPEND')}
        accessibilityLabel={`${name}, ${tr('{eff} CP{v}', { eff: price, v: '' })}, ${tr('SPEND')}`}
        disabled={!affordable}
        onPress={onSpend}
      />
    </>
  )
}

/**
 * Functions, so that the text is translated when a sign is rendered and not once when the module
 * loads. The keys are the very characters shown, and the minus is the typographic one, not a
 * hyphen.
 */
const SIGN_LABELS = {
  '−': () => tr('One command point less'),
  '+': () => tr('One command point more'),
  '±': () => tr('Change the cost'),
}

interface SignProps {
  sign: keyof typeof SIGN_LABELS
  name: string
  disabled?: boolean
  onPress: () => void
}

/**
 * One flag blocks the press, tells screen readers so and mutes the sign; all three have to agree.
 */
const Sign = ({ sign, name, disabled = false, onPress }: SignProps) => (
  <Pressable
    accessibilityRole="button"
    accessibilityLabel={`${name}, ${SIGN_LABELS[sign]()}`}
    accessibilityState={{ disabled }}
    disabled={disabled}
    hitSlop={5}
    onPress={onPress}
    style={styles.sign}
  >
    <Text variant="subheading" tone={disabled ? 'muted' : 'accent'}>
      {sign}
    </Text>
  </Pressable>
)

interface RowTagsProps {
  row: PhaseTrigger
  reactive: boolean
  spent: boolean
  price: number
  adjust: number
}

function RowTags({ row, reactive, spent, price, adjust }: RowTagsProps) {
  // The defaults let a row without units or owners pass through the joins and length checks below.
  const { source, turn, cost, limit, amount, unit, units = [], count, owners = [] } = row
  const timing = triggerTimingLabel(row)
  const limitTag = limit && STRATAGEM_LIMITS[limit].tag
  // A negative number brings its own sign, so only the plus is added: 2 gives “ (+2)”, -1 gives “
  // (-1)”, and 0 gives nothing.
  const change = adjust ? ` (${adjust > 0 ? '+' : ''}${adjust})` : ''
  // A single `unit` takes precedence over the list, and only it can carry a count, as in “×3”. A
  // count of 0 is left out like a missing one. With no unit at all the result is empty and no text
  // is drawn.
  const names = unit ? tg(unit) + (count ? ` ×${count}` : '') : units.map((name) => tg(name)).join(', ')
  // For a reaction, the REACTIVE tag in the colour of the turn replaces the tag for the source. A
  // cost of 0 still gets its price tag.
  return (
    <View style={styles.tags}>
      {reactive ? (
        <Tag small color={accentOnPage(STRAT_TURN[turn].tag)} label={tr('REACTIVE')} />
      ) : (
        <Tag small label={tr(SOURCE_LABEL[source])} />
      )}
      {timing && <Tag small accent label={timing} />}
      {cost !== undefined && (
        <Tag small accent={!spent} label={tr('{eff} CP{v}', { eff: price, v: change })} />
      )}
      {limitTag && <Tag small label={tr(limitTag)} />}
      {source === 'cp-ability' && amount !== undefined && (
        <Tag small accent label={tr('+{amount} CP', { amount })} />
      )}
      {names !== '' && (
        <Text variant="caption" tone="muted">
          {names}
        </Text>
      )}
      {owners.length > 0 && (
        <Text variant="caption" tone="accent">
          {owners.join(' & ')}
        </Text>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    gap: Spacing.two,
    paddingVertical: Spacing.two,
    borderBottomWidth: 1,
    borderColor: Palette.line,
  },
  spent: { opacity: 0.55 },
  bar: { width: 4, borderRadius: 2 },
  body: { flex: 1, minWidth: 0, gap: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  /** With large text, the buttons go below the name and tags: there is no room beside them. */
  largeHead: { flexWrap: 'wrap', justifyContent: 'flex-end', rowGap: Spacing.two },
  texts: { flex: 1, minWidth: 0, gap: Spacing.one },
  largeTexts: { width: '100%', gap: Spacing.one },
  tags: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.one },
  // Lets the button's frame extend into the gaps beside it instead of taking room from the name.
  do: { minWidth: 58, minHeight: 34, marginHorizontal: -5 },
  sign: {
    minWidth: 34,
    minHeight: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.xs,
  },
}))
