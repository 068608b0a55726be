import { memo } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { armyRulesFor, rosterFaction } from '@/w40k/data/registry'
import { useDeferredRosters } from '@/w40k/lists/RostersProvider'

/** The army rules that the list plays with. */
export const ArmyRulesPanel = memo(function ArmyRulesPanel({ id }: { id: string }) {
  const { accent } = useFactionTheme().faction
  const rules = useDeferredRosters((state) => {
    const roster = state.getRoster(id)
    return roster ? armyRulesFor(rosterFaction(roster), roster.detachmentNames) : []
  })
  const hasAllies = useDeferredRosters((state) =>
    Boolean(state.getRoster(id)?.units.some((unit) => unit.alliedFactionId)),
  )
  if (!rules.length) return null
  return (
    <Panel
      title={tr('Army Rules')}
      collapsible
      defaultCollapsed
      collapsedSummary={
        <Text variant="caption" tone="secondary">
          {rules.map(({ name }) => tgRule(name)).join(' · ')}
        </Text>
      }
    >
      <View style={styles.rules}>
        {hasAllies && (
          <Text variant="caption" tone="muted" style={styles.note}>
            {tr(
              'Allied units don’t gain these, nor their own faction’s army rule. An army rule only applies to the Army Faction you chose.',
            )}
          </Text>
        )}
        {rules.map(({ name, description }) => (
          <View key={name} style={styles.rule}>
            <View style={styles.head}>
              <View style={[styles.tick, { backgroundColor: accent }]} />
              <Text variant="subheading" style={styles.name}>
                {tgRule(name)}
              </Text>
            </View>
            <RulesText text={description} />
          </View>
        ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  rules: { gap: Spacing.three },
  note: { fontStyle: 'italic' },
  rule: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  tick: { width: 3, height: 12, borderRadius: 2 },
  name: { flex: 1 },
}))
