import { View } from 'react-native'
import { rowStyles } from '@/ui/rowStyles'
import type { KTTeamRules } from '../../data/records'
import { rulePicksOf, selectionRules } from '../../data/rules'
import { rosters } from '../../lists/rosters'
import { RulePicks } from '../RulePicks'

export type RuleChoices = Record<string, string[]>
export type ChangeChoices = (change: (choices: RuleChoices) => RuleChoices) => void

interface PreBattlePicksProps {
  rules: KTTeamRules | undefined
  choices: RuleChoices | undefined
  onChange: ChangeChoices
}

/** The picks that the team's rules ask for before a battle. They belong to the battle and don't change the roster. */
export const PreBattlePicks = ({ rules, choices, onChange }: PreBattlePicksProps) => (
  <View style={rowStyles.roomy}>
    {selectionRules(rules).map((rule) => (
      <RulePicks
        key={rule.name}
        rule={rule}
        picked={rulePicksOf(choices, rule.name)}
        count={rule.picks}
        onChange={(next) => onChange((now) => ({ ...now, [rule.name]: next(rulePicksOf(now, rule.name)) }))}
      />
    ))}
  </View>
)

/** Changes the choices of the running battle. */
export const changeChoices: ChangeChoices = (change) =>
  rosters.editBattle((now) => ({ ...now, choices: change(now.choices ?? {}) }))
