/*
 * Draws one of our operatives and turns presses into changes of the battle in the rosters store.
 * Activating and falling go through reach, which ties the change to a moment that has reminders;
 * the other buttons edit the store directly. Changes find the operative by uid in the battle they
 * are given, so they don't depend on the copy that was rendered. The card is split into memoised
 * parts that take only what they show, which keeps a change in one from redrawing the rest.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr, trc } from '@/i18n/tr'
import { lazySectionStyle } from '@/platform/longPage'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import type { SheetController } from '@/ui/sheetController'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import {
  activate,
  changeWounds,
  setOrder,
  toggleCounteract,
  toggleExpended,
  toggleOut,
} from '../../battle/firefight'
import { isInjured, isWounded, KT_ORDERS } from '../../data/game'
import type { KTMark } from '../../data/records'
import type { KTBattleOp } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import type { ReachMoment } from './useKTReminderSheet'

interface OpCardProps {
  op: KTBattleOp
  /**
   * The marks that may be shown, in display order. Their values for this operative are in
   * op.marks, under the same names.
   */
  marks?: readonly KTMark[]
  /** Whether it is the firefight phase. */
  fighting: boolean
  /**
   * The operative now activating: it gets the accent frame and has neither an activate button nor
   * a ready switch.
   */
  active: boolean
  mayActivate: boolean
  /** The next activation of an operative that has more than one, as "2/2". */
  ofSeveral?: string
  /**
   * Only sets how strongly the activate button stands out. It can be pressed either way.
   */
  isOurTurn: boolean
  mayCounteract: boolean
  reach: ReachMoment
  datacard: SheetController<string>
}

/**
 * Wounds taken off by a long press on minus.
 */
const LONG_STEP = 5

/** One of our operatives: its state, order and wounds. */
export const OpCard = memo(function OpCard(props: OpCardProps) {
  const { op, marks, fighting, active, mayActivate, ofSeveral, isOurTurn, mayCounteract, reach, datacard } =
    props
  const { accent } = useFactionTheme().faction
  const { uid, opId, name, out, expended } = op
  // Being active wins over being expended or out. An operative that is neither gets a
  // half-transparent accent.
  const frame = active ? accent : expended || out ? Palette.lineStrong : hexToRgba(accent, 0.5)
  return (
    <View
      style={[
        styles.card,
        lazySectionStyle,
        { borderColor: frame },
        active && { backgroundColor: hexToRgba(accent, 0.08) },
        out && styles.out,
      ]}
    >
      <View style={[rowStyles.row, styles.top]}>
        <Head uid={uid} name={name} datacard={datacard} />
        {fighting && !out && mayActivate && (
          <Activate uid={uid} opId={opId} name={name} {...{ ofSeveral, isOurTurn, reach }} />
        )}
        {fighting && !out && !mayActivate && !active && (
          <Chip
            small
            role="switch"
            label={expended ? tr('EXPENDED') : tr('READY')}
            on={!expended}
            onPress={() => rosters.editBattle((battle) => toggleExpended(battle, uid))}
          />
        )}
      </View>
      <Controls op={op} marks={marks} mayCounteract={fighting && !out && mayCounteract} reach={reach} />
    </View>
  )
})

/**
 * Single fields instead of the whole operative, so that a change to its wounds leaves the button
 * alone.
 */
type ActivateProps = Pick<KTBattleOp, 'uid' | 'opId' | 'name'> &
  Pick<OpCardProps, 'ofSeveral' | 'isOurTurn' | 'reach'>

const Activate = memo(function Activate(props: ActivateProps) {
  const { uid, opId, name, ofSeveral, isOurTurn, reach } = props
  useThemeRepaint()
  // With several activations the title becomes, for instance, "Activate 2/2".
  const title = ofSeveral ? `${tr('Activate')} ${ofSeveral}` : tr('Activate')
  return (
    <AccentButton
      size="sm"
      variant={isOurTurn ? 'solid' : 'outline'}
      title={title}
      accessibilityLabel={joinWithColon(title, name)}
      {...reach('activation', (battle) => activate(battle, uid), opId)}
    />
  )
})

type HeadProps = Pick<KTBattleOp, 'uid' | 'name'> & Pick<OpCardProps, 'datacard'>

/** The operative's name. A separate component, so that it doesn't re-render when the turn changes. */
const Head = memo(function Head({ uid, name, datacard }: HeadProps) {
  useThemeRepaint()
  return (
    <Pressable accessibilityRole="button" {...datacard.way(uid)} style={styles.head}>
      <Text variant="subheading">{name}</Text>
    </Pressable>
  )
})

type ControlsProps = Pick<OpCardProps, 'op' | 'marks' | 'mayCounteract' | 'reach'>

const Controls = memo(function Controls({ op, marks, mayCounteract, reach }: ControlsProps) {
  useThemeRepaint()
  const { uid, name, order, wounds, maxWounds, out, counteracted } = op
  // Builds a press handler for a change in wounds, along with the test for whether it is fatal.
  // From 4 wounds a long press gives 4 - 5 = -1, which counts as a fall; from 7 it gives 2, which
  // doesn't. Healing a standing operative stays above zero, so it brings up no reminders.
  const step = (by: number) => () =>
    editOperative(
      reach,
      uid,
      (battle) => changeWounds(battle, uid, by),
      (now) => now.wounds + by <= 0,
    )

  return (
    <>
      <View style={styles.controls}>
        {!out && <OrderPills uid={uid} order={order} />}
        <View style={styles.wounds}>
          <Text variant="caption" tone="muted" numberOfLines={1} style={styles.label}>
            {trc('stat', 'Wounds')}
          </Text>
          <StepControl
            compact
            bare
            label={joinWithColon(name, trc('stat', 'Wounds'))}
            value={wounds}
            onMinus={wounds > 0 ? step(-1) : undefined}
            onLongMinus={wounds > 0 ? step(-LONG_STEP) : undefined}
            onPlus={wounds < maxWounds ? step(1) : undefined}
          />
          <Text variant="caption" tone="muted">{`/\u00a0${maxWounds}`}</Text>
        </View>
      </View>
      <View style={rowStyles.pills}>
        {mayCounteract && (
          <Pill
            label={tr('Counteract')}
            on={counteracted}
            onPress={() => rosters.editBattle((battle) => toggleCounteract(battle, uid))}
          />
        )}
        <Fallen uid={uid} out={out} reach={reach} />
        {/* Comes after all buttons, so that they don't move when a state appears or disappears. */}
        <States op={op} marks={marks} />
      </View>
    </>
  )
})

/** Changes an operative. If it falls, also shows the reminders for that moment. */
function editOperative(
  reach: ReachMoment,
  uid: string,
  change: typeof toggleOut,
  falls: (now: KTBattleOp) => boolean,
) {
  // Looks the operative up in the store, so that a fall is judged by its present wounds even if
  // the card hasn't rendered them yet.
  const now = rosters.view().battle?.ops.find((each) => each.uid === uid)
  // Someone already out can't fall again, so bringing an operative back is a plain edit without
  // reminders. With reach, the change is handed over and its handler is called at once; the edit
  // must not be made a second time here.
  if (now && !now.out && falls(now)) reach('incapacitated', (battle) => change(battle, uid)).onPress()
  else rosters.editBattle((battle) => change(battle, uid))
}

type FallenProps = Pick<KTBattleOp, 'uid' | 'out'> & Pick<OpCardProps, 'reach'>

const Fallen = memo(function Fallen({ uid, out, reach }: FallenProps) {
  useThemeRepaint()
  // Toggling a standing operative always takes it out, so the test is simply true. The opposite
  // direction is caught by the check for out in editOperative.
  const toggle = () => editOperative(reach, uid, toggleOut, () => true)
  return <Pill label={tr('Incapacitated')} on={out} onPress={toggle} />
})

/**
 * Collects the tags for an operative's condition. The label doubles as the React key, so no two
 * tags may have the same text.
 */
function States({ op, marks = [] }: Pick<OpCardProps, 'op' | 'marks'>) {
  const { faction } = useFactionTheme()
  const { out, wounds, maxWounds, counteracted, aplDelta = 0 } = op
  const injured = isInjured(wounds, maxWounds)
  const states: { label: string; color: string }[] = []
  // At most one of these three appears, the gravest first: an operative that is out isn't also
  // tagged as injured, nor an injured one as wounded.
  if (out) states.push({ label: tr('INCAPACITATED'), color: Palette.danger })
  else if (injured) states.push({ label: tr('INJURED'), color: Palette.warning })
  else if (isWounded(wounds, maxWounds)) states.push({ label: tr('WOUNDED'), color: Palette.textMuted })
  if (counteracted) states.push({ label: tr('COUNTERACTED'), color: faction.accent })
  if (aplDelta) {
    // A negative number brings its own sign, so only a gain needs one added: 1 becomes "+1 APL"
    // and -1 becomes "-1 APL".
    const n = aplDelta > 0 ? `+${aplDelta}` : aplDelta
    states.push({ label: tr('{n} APL', { n }), color: faction.accent })
  }
  // Goes through the known marks rather than those on the operative, which keeps the tags in the
  // same order whichever was set first.
  for (const { name, levels } of marks) {
    // Only a missing value means that the mark is absent. A level of 0 would still be shown.
    const value = op.marks?.[name]
    if (value !== undefined)
      states.push({ label: levels ? joinWithColon(name, value) : name, color: faction.accent })
  }
  // Leaves no empty box among the pills when there is nothing to report.
  if (!states.length) return null
  return (
    <View style={styles.tags}>
      {states.map((state) => (
        <Tag key={state.label} small {...state} />
      ))}
    </View>
  )
}

/**
 * The orders behave as a radio group: the one equal to the operative's order is on, and none is
 * while it has no order yet. Pressing one sets it by id, and the new order comes back as a prop.
 */
export const OrderPills = memo(function OrderPills({ uid, order }: Pick<KTBattleOp, 'uid' | 'order'>) {
  useThemeRepaint()
  return (
    <View style={styles.orders}>
      {KT_ORDERS.map(({ id, name }) => (
        <Chip
          key={id}
          small
          role="radio"
          label={tr(name).toUpperCase()}
          on={order === id}
          onPress={() => rosters.editBattle((battle) => setOrder(battle, uid, id))}
        />
      ))}
    </View>
  )
})

const styles = themedSheet(() => ({
  card: {
    gap: Spacing.two,
    padding: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  out: { opacity: 0.55 },
  // Keeps its height when the operative falls and the switch disappears.
  top: { minHeight: 34 },
  head: { flex: 1, minWidth: 0, gap: Spacing.one },
  // Shrinks, so that many tags wrap into a second row.
  tags: { flexDirection: 'row', flexWrap: 'wrap', flexShrink: 1, alignSelf: 'center', gap: Spacing.one },
  // Keeps its height when the operative falls and the order buttons disappear.
  controls: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: Spacing.two,
    minHeight: 34,
  },
  orders: { flexDirection: 'row', flexWrap: 'wrap', flexShrink: 1, gap: Spacing.one },
  // Stays on the right, even without the order buttons.
  wounds: {
    flexDirection: 'row',
    flexShrink: 1,
    alignItems: 'center',
    gap: Spacing.one,
    marginLeft: 'auto',
  },
  label: { flexShrink: 1 },
}))
