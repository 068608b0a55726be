/*
 * Lets the player make the picks that some team rules call for, one picker per rule. The picks
 * live in the roster's `choices`, looked up by rule name, and a new pick goes through
 * `changeRulePicks` into the store.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { ktTeamRules, rulePicksOf, selectionRules } from '../../data/rules'
import type { KTRoster } from '../../lists/records'
import { changeRulePicks } from '../../lists/roster'
import { rosters } from '../../lists/rosters'
import { RulePicks } from '../RulePicks'

interface TeamRulesPanelProps extends Pick<KTRoster, 'teamId' | 'choices'> {
  rosterId: string
}

/** The picks that the team's rules ask for before a battle. */
export const TeamRulesPanel = memo(function TeamRulesPanel(props: TeamRulesPanelProps) {
  const { rosterId, teamId, choices } = props
  const rules = selectionRules(ktTeamRules(teamId))
  // Most of the panel would be an empty frame without such rules, so nothing is drawn at all.
  if (!rules.length) return null
  return (
    <Panel title={tr('Team Rules')}>
      <View style={styles.column}>
        {rules.map((rule) => (
          <RulePicks
            key={rule.name}
            rule={rule}
            picked={rulePicksOf(choices, rule.name)}
            count={rule.picks}
            onChange={(next) => rosters.edit(rosterId, (roster) => changeRulePicks(roster, rule.name, next))}
          />
        ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({ column: { gap: Spacing.three } }))
