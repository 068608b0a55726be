/*
 * Lets the player pick a roster's equipment, and explains what has been picked. The names are
 * split into faction and universal groups of pills, and a tap on a pill edits the roster in the
 * store. The new equipment then comes back through the props, from which the counter, the pills
 * and the rule texts are worked out again. The panel itself holds no state.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { KTRule, KTTeam } from '../../data/records'
import { ktTeamRules, ktUniversalEquipmentRules } from '../../data/rules'
import { ktUniversalEquipment } from '../../data/teams'
import { toggleEquipment } from '../../lists/roster'
import { rosters } from '../../lists/rosters'

interface EquipmentPanelProps {
  rosterId: string
  team: KTTeam
  equipment: readonly string[]
  /**
   * The limit for this roster, worked out by the caller. It can be lower than the number of pieces
   * already taken.
   */
  most: number
  /** The rule that allows one more piece of equipment than usual. */
  more?: KTRule
}

export const EquipmentPanel = memo(function EquipmentPanel(props: EquipmentPanelProps) {
  const { rosterId, team, equipment, most, more } = props
  useFactionTheme()
  // At the limit, pills that are off are disabled, but those that are on still work, so that the
  // player can swap. The test is `>=` because a roster can hold 5 pieces with a limit of 4.
  const full = equipment.length >= most
  // Team rules come first, so if a team rule and a universal one share a name, the search below
  // finds the team's.
  const rules = [...(ktTeamRules(team.id)?.equipment ?? []), ...ktUniversalEquipmentRules()]
  // A name in both lists is shown under the faction alone, which avoids two pills for the same
  // piece.
  const universal = ktUniversalEquipment().filter((name) => !team.equipment.includes(name))
  // Equipment that a newer version of the rules has removed still takes up room, so the player must be able to drop it.
  const former = equipment.filter((name) => ![...team.equipment, ...universal].includes(name))
  // Former equipment joins the faction group, where its pill is on and can be tapped to remove it.
  const groups = [
    { title: tr('Faction Equipment'), names: [...team.equipment, ...former] },
    { title: tr('Universal Equipment'), names: universal },
  ]
  return (
    <Panel title={tr('Equipment')} headerRight={`${equipment.length}/${most}`}>
      <View style={styles.column}>
        <Text variant="caption" tone="muted">
          {tr('Up to four options for a battle, each once.')}
        </Text>
        {/* The operative that allowed one more piece may have left the roster since. */}
        {equipment.length > most && (
          <Text variant="caption" tone="warning">
            {tr('{name}: {n} taken, {max} allowed.', {
              name: tr('Equipment'),
              n: equipment.length,
              max: most,
            })}
          </Text>
        )}
        {more && (
          <Text variant="caption" tone="secondary">
            {joinWithColon(more.name, more.line)}
          </Text>
        )}
        {groups.map(
          ({ title, names }) =>
            names.length > 0 && (
              <Labelled key={title} tone="muted" label={title}>
                <View style={styles.pills}>
                  {names.map((name) => (
                    <Item
                      key={name}
                      rosterId={rosterId}
                      name={name}
                      on={equipment.includes(name)}
                      disabled={full && !equipment.includes(name)}
                    />
                  ))}
                </View>
              </Labelled>
            ),
        )}
        {equipment.map((name) => {
          // Equipment without a matching rule gets no text, though its pill is still shown.
          const rule = rules.find((each) => each.name === name)
          return (
            rule && (
              <Text key={name} variant="caption" tone="secondary">
                {joinWithColon(name, rule.line)}
              </Text>
            )
          )
        })}
      </View>
    </Panel>
  )
})

interface ItemProps {
  rosterId: string
  name: string
  on: boolean
  disabled: boolean
}

/**
 * All props are plain values, so a tap re-renders just the pills whose state changes. Reaching the
 * limit changes `disabled` for each pill that is off.
 */
const Item = memo(({ rosterId, name, on, disabled }: ItemProps) => (
  <Pill
    label={name}
    on={on}
    disabled={disabled}
    onPress={() => rosters.edit(rosterId, (roster) => toggleEquipment(roster, name))}
  />
))

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
