/*
 * Shows the full datacard of one operative, found by the team and operative ids in the route.
 * `OperativeScreen` looks both up and shows a notice if either is unknown; otherwise `Datacard`
 * lays out stats, weapons, loadouts, weapon rules and abilities. It reads the printed data alone
 * and knows nothing of a roster, so options appear as possibilities and not as picks. Sections
 * without content are mostly left out, but the weapon rules panel stays and says so when there are
 * none.
 */
import { useLocalSearchParams } from 'expo-router'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { NotFound } from '@/ui/NotFound'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { KTChoice, KTOperative, KTTeam } from '../data/records'
import { ktTeamRules, pickRuleOptions } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import { KTStats, KTWeaponRow, KTWeaponRulesUsed } from '../datasheets/cardParts'
import { ownChoices } from '../lists/loadout'

/** An operative's datacard as it is printed, with every weapon that it can carry. */
export function OperativeScreen() {
  // Either parameter can be missing from the address. The lookups take undefined, and the check
  // below covers a missing id and an unknown one alike.
  const { team: teamId, op: opId } = useLocalSearchParams<{ team?: string; op?: string }>()
  const team = ktTeam(teamId)
  const op = ktOperative(team, opId)
  if (!team || !op) {
    return <NotFound title={tr('Operative')} text={tr('This operative is not in Quorvel’s list.')} />
  }
  // `Datacard` is a separate component so that it gets records that surely exist, and its hook
  // isn't called after an early return.
  return <Datacard team={team} op={op} />
}

function Datacard({ team, op }: { team: KTTeam; op: KTOperative }) {
  const { accent } = useFactionTheme().faction
  // The defaults let the length checks below work for operatives without abilities or actions.
  const { weapons, keywords, abilities = [], actions = [] } = op
  // Needs the team's rules as well as the operative, because options that belong to a rule pick
  // are passed in too.
  const choices = ownChoices(op, pickRuleOptions(ktTeamRules(team.id)))
  // Splits the weapons by their `melee` flag, so one without the flag counts as ranged and none is
  // listed twice. `as const` keeps the icon names as literal types for `titleIcon`. A group with
  // no weapons gets no panel.
  const groups = [
    { title: tr('Ranged Weapons'), icon: 'ranged', list: weapons.filter(({ melee }) => !melee) },
    { title: tr('Melee Weapons'), icon: 'melee', list: weapons.filter(({ melee }) => melee) },
  ] as const
  // The sentence about missing weapon rules also appears for an operative with no weapons, since
  // `every` is true for an empty list. Abilities and actions share a panel that shows if either
  // has entries. An action's cost is compared with undefined, so a cost of 0 would still get its
  // tag.
  return (
    <Screen>
      <ScreenHeader title={op.name} overline={team.name} />
      <Panel accent>
        <View style={styles.column}>
          <KTStats op={op} accent={accent} />
          {keywords.length > 0 && (
            <Text variant="caption" tone="muted">
              {keywords.join(', ').toUpperCase()}
            </Text>
          )}
        </View>
      </Panel>
      {groups.map(
        ({ title, icon, list }) =>
          list.length > 0 && (
            <Panel key={icon} title={title} titleIcon={icon}>
              <View style={styles.column}>
                {list.map((weapon) => (
                  <KTWeaponRow key={weapon.id} w={weapon} accent={accent} />
                ))}
              </View>
            </Panel>
          ),
      )}
      {choices.length > 0 && (
        <Panel title={tr('Loadouts')}>
          <View style={styles.column}>
            {choices.map((choice) => (
              <Choice key={choice.id} choice={choice} />
            ))}
          </View>
        </Panel>
      )}
      <Panel title={tr('Weapon Rules')}>
        <KTWeaponRulesUsed weapons={weapons} accent={accent} />
        {weapons.every(({ wr }) => !wr) && (
          <Text variant="bodySm" tone="secondary">
            {tr('Its weapons have no weapon rules.')}
          </Text>
        )}
      </Panel>
      {abilities.length + actions.length > 0 && (
        <Panel title={tr('Abilities and Actions')}>
          <View style={styles.column}>
            {abilities.length > 0 && (
              <View style={styles.tags}>
                {abilities.map((name) => (
                  <Tag key={name} accent label={name} />
                ))}
              </View>
            )}
            {actions.map(({ name, ap }) => (
              <View key={name} style={styles.action}>
                <Text variant="subheading" style={styles.name}>
                  {name}
                </Text>
                {ap !== undefined && <Tag small accent label={tr('{n}AP', { n: ap })} />}
              </View>
            ))}
            <Text variant="caption" tone="muted">
              {tr('Named here; your team’s rules explain each one.')}
            </Text>
          </View>
        </Panel>
      )}
    </Screen>
  )
}

/**
 * The team limit is added just for options that have one: a `teamMax` of 1 adds a note that one in
 * the team is the most.
 */
const Choice = ({ choice }: { choice: KTChoice }) => (
  <View>
    <Text variant="caption" tone="muted">
      {tr('Takes one of these:')}
    </Text>
    {choice.options.map(({ id, name, teamMax }) => (
      <Text key={id} variant="bodySm">
        {`• ${name}${teamMax === undefined ? '' : ` (${tr('{n} in the team at most', { n: teamMax })})`}`}
      </Text>
    ))}
  </View>
)

/**
 * `name` takes the free width of an action's row, which pushes the cost tag to the far end. `tags`
 * wraps, so long lists of abilities continue on a new line.
 */
const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  action: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
}))
