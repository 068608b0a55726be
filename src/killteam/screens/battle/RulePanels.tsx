/*
 * Draws the panels for a team's rules during a battle: the picks of the turning point, the
 * counters and the ploys. The picks and counters are worked out from props, while the open list of
 * ploys reads the whole battle from the store. Changes go through rosters.editBattle with a
 * function of the battle at that time, so no panel writes back values from an older render. Most
 * of the opening and closing follows from React keys that contain the turning point.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { ReminderNames } from '@/battle/ReminderList'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { lazySectionStyle } from '@/platform/longPage'
import { isManualTracking } from '@/prefs/trackingMode'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { type KTReminder, type KTReminderSource, reminderOf } from '../../battle/reminders'
import {
  changeCounterValue,
  counterValue,
  ploysUsed,
  rerollCount,
  setChoice,
  spentNow,
  unusePloy,
  withUnpickedOptions,
} from '../../battle/ruleState'
import type { KTPool, KTRule, KTTeamRules } from '../../data/records'
import { COMMAND_REROLL, ktUniversalPloys, PLOY_COST, rulePicksOf } from '../../data/rules'
import type { KTBattle } from '../../lists/records'
import { rosters, useKillTeam } from '../../lists/rosters'
import { RulePicks } from '../RulePicks'
import { reminderRows } from './reminderRows'

// These panels only get the parts of the battle that they show, so that other changes don't re-render them.

interface RulesProps {
  rules: KTTeamRules | undefined
}

/**
 * The fields of the battle that decide which rules ask for a pick and what was picked. A rule that
 * needs more of the battle has to get its field added here, or the memoised panel won't notice the
 * change.
 */
type PicksProps = RulesProps & Pick<KTBattle, 'tp' | 'ploys' | 'choices'>

/** Rules whose options are picked as the battle goes on. */
function askingNow({ rules, choices, ...battle }: PicksProps): KTRule[] {
  if (!rules) return []
  const used = ploysUsed(battle)
  // A strategy ploy asks for its picks only once it has been used.
  const ploys = rules.strategy.filter(({ name }) => used.includes(name))
  // Team rules come first, then the ploys in the order of the rules, not in the order of use. A
  // rule needs options to be listed, and picks of 0 takes it out; missing picks keep it in and
  // count as 1 in PicksPanel.
  return [
    ...rules.rules.filter(({ when }) => when.includes('gambit')),
    ...ploys.map((ploy) => withUnpickedOptions(ploy, rules, choices)),
  ].filter(({ options, picks }) => options?.length && picks !== 0)
}

/**
 * RulePicks hands over a function, not a finished list. It is applied to the picks in the battle
 * at the time of the edit, so a tap can't overwrite picks that this render didn't know of.
 */
const Picks = (props: PicksProps) => (
  <View style={rowStyles.roomy}>
    {askingNow(props).map((rule) => (
      <RulePicks
        key={rule.name}
        rule={rule}
        picked={rulePicksOf(props.choices, rule.name)}
        count={rule.picks}
        onChange={(next) =>
          rosters.editBattle((now) => setChoice(now, rule.name, next(rulePicksOf(now.choices, rule.name))))
        }
      />
    ))}
  </View>
)

/** Collapses once everything is picked, and opens again when another rule asks for a pick or a turning point begins. */
export const PicksPanel = memo(function PicksPanel(props: PicksProps) {
  useThemeRepaint()
  const asking = askingNow(props)
  const picked = ({ name }: KTRule) => rulePicksOf(props.choices, name)
  // The key holds the turning point and the rule names, such as "2,A,B". When either changes,
  // React mounts a new Panel and its default applies afresh. The default is collapsed only if each
  // rule has enough picks: a rule with picks of 2 and one pick made keeps the panel open.
  return (
    asking.length > 0 && (
      <Panel
        key={[props.tp, ...asking.map(({ name }) => name)].join()}
        title={tr('Picked This Turning Point')}
        collapsible
        defaultCollapsed={asking.every((rule) => picked(rule).length >= (rule.picks ?? 1))}
        collapsedSummary={
          <Text variant="bodySm" tone="secondary">
            {asking.flatMap(picked).join(', ')}
          </Text>
        }
      >
        <Picks {...props} />
      </Panel>
    )
  )
})

/** The picks of this turning point, shown inside the step in which they are made. */
export const GambitPicks = (props: PicksProps) =>
  askingNow(props).length > 0 && (
    <Labelled tone="muted" label={tr('Picked This Turning Point')}>
      <Picks {...props} />
    </Labelled>
  )

interface CountersProps extends Pick<KTBattle, 'pools'> {
  counted?: readonly KTPool[]
}

/** The team's counters for the whole battle. */
export const CountersPanel = memo(function CountersPanel({ counted = [], ...battle }: CountersProps) {
  useThemeRepaint()
  // Covers teams without counters, as the missing list has become an empty one.
  if (!counted.length) return null
  return (
    <Panel title={tr('Counters')}>
      <View style={rowStyles.column}>
        {counted.map(({ name }) => {
          const value = counterValue(battle, name)
          // A counter at 0 gets no handler for minus, so it can't go below 0 from here. Plus has
          // no limit.
          const step = (by: number) => () => rosters.editBattle((now) => changeCounterValue(now, name, by))
          return (
            <View key={name} style={rowStyles.row}>
              <Text numberOfLines={2} style={rowStyles.name}>
                {name}
              </Text>
              <StepControl
                compact
                label={name}
                value={value}
                onMinus={value > 0 ? step(-1) : undefined}
                onPlus={step(1)}
              />
            </View>
          )
        })}
      </View>
    </Panel>
  )
})

interface PloysProps extends RulesProps, Pick<KTBattle, 'tracking'> {
  cp: number
}

/** All ploys, whatever the moment. With automatic tracking, reminders bring them up, so the panel starts collapsed. */
export const PloysPanel = memo(function PloysPanel(props: PloysProps) {
  useThemeRepaint()
  const isManual = isManualTracking(props)
  // Each way of tracking has its own key, because the stored value means "differs from the start",
  // and the two start differently.
  const [changed, toggle] = usePanelCollapsed(isManual ? 'ktPloysByHand' : 'ktPloys')
  // The panel starts open with manual tracking and collapsed with automatic. So manual and
  // unchanged is true !== false, open; automatic and unchanged is false !== false, collapsed. A
  // toggle turns either one round.
  const isOpen = isManual !== changed
  // Ploys is mounted only while the panel is open, so a collapsed panel doesn't re-render for each
  // change of the battle.
  return (
    <Panel
      title={tr('Ploys')}
      headerRight={tr('{n}CP left', { n: props.cp })}
      collapsible
      collapsed={!isOpen}
      onCollapsedChange={toggle}
      style={lazySectionStyle}
    >
      {isOpen && <Ploys rules={props.rules} />}
    </Panel>
  )
})

/** Reads the whole battle, since the cost of a ploy can depend on anything in it. */
function Ploys({ rules }: RulesProps) {
  const battle = useKillTeam((now) => now.battle)
  if (!battle) return null
  const used = ploysUsed(battle)
  const rerolls = rerollCount(battle)
  // Turns rules into reminders, so that ploys are listed in the same rows as other reminders. Each
  // starts from PLOY_COST, and one that has been used is marked as spent.
  const ploys = (source: KTReminderSource, found: readonly KTRule[]): KTReminder[] =>
    found.map((ploy) =>
      reminderOf(
        source,
        ploy,
        { spent: spentNow(battle) },
        {
          cost: PLOY_COST,
          spent: used.includes(ploy.name) ? true : undefined,
        },
      ),
    )
  // The ploys open to all teams follow the team's own firefight ploys. Without team rules the
  // strategy list is empty and its heading is left out below, but the universal ploys can still be
  // listed.
  const groups = [
    { title: tr('Strategy Ploys'), list: ploys('strategy', rules?.strategy ?? []) },
    {
      title: tr('Firefight Ploys'),
      list: [...ploys('firefight', rules?.firefight ?? []), ...ploys('universal', ktUniversalPloys())],
    },
  ]
  // Command Re-rolls are shown as a count with an undo of their own, since the number used matters
  // and not just whether there was one. The spoken label names the ploy because "UNDO" alone
  // wouldn't say what is undone.
  return (
    <View style={rowStyles.roomy}>
      {groups.map(
        ({ title, list }) =>
          list.length > 0 && (
            <Labelled key={title} tone="muted" label={title}>
              {/*
               * Collapse all ploys each turning point: an open one is highlighted, which would look as if it were still
               * in use.
               */}
              <ReminderNames key={battle.tp} rows={reminderRows(list, battle)} empty="" />
            </Labelled>
          ),
      )}
      {rerolls > 0 && (
        <View style={rowStyles.row}>
          <Text variant="caption" tone="muted" style={rowStyles.name}>
            {trn(
              rerolls,
              '{n} Command Re-roll this turning point.',
              '{n} Command Re-rolls this turning point.',
            )}
          </Text>
          <LinkButton
            small
            label={tr('UNDO')}
            accessibilityLabel={joinWithColon(tr('UNDO'), COMMAND_REROLL)}
            onPress={singleTap(() => rosters.editBattle((now) => unusePloy(now, COMMAND_REROLL)))}
          />
        </View>
      )}
    </View>
  )
}
