/*
 * Lists the rules that matter at this moment and lets the player unfold each for its full text.
 * `remindersOf` joins both armies and asks `dueHH3Reminders` what is due; the panel then draws a
 * card for each answer, in the colours of the side it concerns. Which cards are open is held
 * twice: in React state, which redraws the panel, and in the `unfolded` ref of the round view,
 * which can outlast this component.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { groupBy } from '@/basics/grouping'
import { memoizePair } from '@/basics/memoize'
import { memoizedSection } from '@/battle/memoizedSection'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type { FactionTheme } from '@/theme/themeRecord'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { HH3BattleSession, HH3TurnState } from '../../battle/records'
import { dueHH3Reminders, type HH3Reminder, remindersSummary } from '../../battle/reminders'
import type { HH3BattleUnitRow } from '../../battle/units'
import { Caption } from './parts'
import type { RoundView } from './view'

/** Both armies as one list, which stays the same object until an army changes. */
const together = memoizePair(
  (one: readonly HH3BattleUnitRow[], two: readonly HH3BattleUnitRow[]): readonly HH3BattleUnitRow[] => [
    ...one,
    ...two,
  ],
)

/**
 * What the reminders depend on. `conditions` and `battleTurn` are lifted out of the session, so
 * the section can work from these parts without taking the whole session, log included.
 */
type Moment = Pick<RoundView, 'units' | 'place' | 'acting'> &
  Pick<HH3BattleSession, 'conditions'> &
  Pick<HH3TurnState, 'battleTurn'>

/**
 * Spreads the pair of armies into two arguments, so the units of side 0 come before those of side
 * 1. `together` compares those two arrays, so an army must be replaced, not changed in place, for
 * new units to show up here.
 */
export const remindersOf = ({ units, place, acting, conditions, battleTurn }: Moment): HH3Reminder[] =>
  dueHH3Reminders(together(...units), place, acting, conditions, battleTurn)

/** Reminders of the rules that matter now, for the units on the table. */
export const RememberSection = memoizedSection(
  ({ units, place, acting, session, forces, themes, unfolded }: RoundView) => ({
    units,
    place,
    acting,
    conditions: session.conditions,
    battleTurn: session.turn.battleTurn,
    forces,
    themes,
    unfolded,
  }),
  function Remember({ view, hold }) {
    const [folded, toggle] = usePanelCollapsed('hh3Remember')
    // The ref is read only for the first render, as React ignores the starting value later on. It
    // brings back the open cards when the panel is mounted again.
    const [opened, setOpened] = useState(view.unfolded.current)
    const reminders = remindersOf(view)
    const press = (key: string) => {
      // Works on a copy, because React skips the redraw if it is handed the same set again.
      const next = new Set(opened)
      // `delete` tells whether the key was there, so this one line toggles it. With A open,
      // pressing A removes it and leaves nothing open; pressing B finds nothing to delete and adds
      // it, leaving A and B.
      if (!next.delete(key)) next.add(key)
      // Has to be written along with the state, or a panel mounted later would start from an older
      // set.
      view.unfolded.current = next
      setOpened(next)
    }
    return (
      <Panel
        title={tr('Remember')}
        hold={hold}
        collapsible
        collapsed={folded}
        onCollapsedChange={toggle}
        collapsedSummary={<Caption>{reminders.map(({ trigger }) => tg(trigger.rule)).join(', ')}</Caption>}
        headerRightWraps
        headerRight={remindersSummary(reminders)}
      >
        <View style={rowStyles.column}>
          <Caption>{tr('What this sub-phase asks of the armies on the table.')}</Caption>
          {reminders.map((reminder) => {
            // Serves both as the React key and as the entry in `opened`. The side is part of it,
            // so a rule due for both armies gives two cards that unfold separately. The turn is
            // not, so a card left open is open again when the same rule next comes due for that
            // side.
            const key = `${reminder.trigger.rule}#${reminder.side}`
            return (
              <ReminderCard
                key={key}
                reminder={reminder}
                force={view.forces[reminder.side].name}
                theme={view.themes[reminder.side]}
                isOpen={opened.has(key)}
                onPress={() => press(key)}
              />
            )
          })}
        </View>
      </Panel>
    )
  },
)

/**
 * Turns the kind of prompt into the word at the card's right edge. Every kind other than the three
 * named here reads as "APPLIES".
 */
function promptWord({ trigger: { prompt } }: HH3Reminder): string {
  if (prompt === 'mandatory') return tr('MUST')
  if (prompt === 'choice') return tr('MAY')
  return prompt === 'constraint' ? tr('CANNOT') : tr('APPLIES')
}

interface ReminderCardProps {
  reminder: HH3Reminder
  force: string
  theme: FactionTheme
  isOpen: boolean
  onPress: () => void
}

/**
 * The whole card is one button. A folded card shows at most two lines of the rule; for an open one
 * the limit is `undefined`, which means no limit.
 */
function ReminderCard({ reminder, force, theme, isOpen, onPress }: ReminderCardProps) {
  const { trigger } = reminder
  return (
    <ChoiceRow accent={theme.accent} onPress={onPress} style={styles.card}>
      <View style={rowStyles.row}>
        <Text variant="subheading" style={rowStyles.name}>
          {tg(trigger.rule)}
        </Text>
        <Text variant="label" color={theme.accentBright}>
          {promptWord(reminder)}
        </Text>
      </View>
      <Text variant="caption" tone="muted">
        {remindedUnitsText(reminder, force)}
      </Text>
      <RulesText inert text={trigger.text} numberOfLines={isOpen ? undefined : 2} />
      <Text variant="caption" tone="muted">
        {isOpen ? tr('Tap to fold away') : tr('Tap for the full rule')}
      </Text>
    </ChoiceRow>
  )
}

/** Names the force and its units, or only their number if there are many. */
export function remindedUnitsText({ units, count }: HH3Reminder, force: string): string {
  // An empty `units` is the sign that the names were left out, and `count` then gives the number.
  // The choice is made before this point: no limit is applied here.
  if (!units.length) return tg(force) + trn(count, ' · {n} unit', ' · {n} units')
  // Units of the same name are merged into one entry with a multiplier: A, A, B becomes "A ×2, B".
  // Grouping comes before translation, so it goes by the untranslated names.
  const names = [...groupBy(units, (name) => name)].map(([name, { length }]) =>
    length > 1 ? `${tg(name)} ×${length}` : tg(name),
  )
  return `${tg(force)} · ${names.join(', ')}`
}

const styles = themedSheet(() => ({
  card: { flexDirection: 'column', alignItems: 'stretch', gap: Spacing.one },
}))
