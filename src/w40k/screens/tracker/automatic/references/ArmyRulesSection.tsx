/*
 * Builds two collapsible reference panels from one list of armies: the army rules of the player's
 * own side, and the detachment rules of armies on either side. Both panels take the list from
 * useArmiesInBattle, which combines session fields with the player's own list from the engine; the
 * Stratagem section calls the same hook. Plain functions then filter and group that list, and
 * factionOf turns an army into the faction data that the rule lookups need. The components only
 * lay out and translate the result.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { resolveDetachments } from '@/w40k/data/detachments'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'
import type { ArmyRule } from '@/w40k/data/records'
import { armyRulesFor, getFactionData } from '@/w40k/data/registry'
import { PLAYER_NAME_FIELDS, playerNames } from '../../names'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import {
  battleArmiesForStratagems,
  STRATAGEM_ARMY_FIELDS,
  type StratagemArmy,
} from '../../stratagems/stratagemGroups'
import { useBattleSessionFields } from '../../useSession'

/** Faction, edition and detachments of every army in the battle. */
export function useArmiesInBattle(): StratagemArmy[] {
  const battle = useBattleSessionFields(...STRATAGEM_ARMY_FIELDS, ...PLAYER_NAME_FIELDS)
  const mine = useBattleEngine(({ ownList }) => ownList)
  // The memo keeps the same array until battle or mine changes, which matters to callers that use
  // the array as a dependency of their own memo. The names come from battle too, so they need no
  // separate dependency.
  return useMemo(() => battleArmiesForStratagems(battle, mine, playerNames(battle)), [battle, mine])
}

/**
 * An army without an edition is looked up under EDITION_IF_UNNAMED.
 */
const factionOf = ({ edition, factionId = '' }: StratagemArmy) =>
  getFactionData(edition ?? EDITION_IF_UNNAMED, factionId)

/** The army rules of the player's own side. Two players of the same faction share one entry. */
export function armyRuleGroups(armies: readonly StratagemArmy[]): { who: string; rules: ArmyRule[] }[] {
  const mine = armies.filter(({ side }) => side === 'me')
  // The index has to be compared within mine, not armies, because at counts positions in the
  // filtered list. With factions A, B, A, findIndex gives 0, 1, 0, so the third army (at 2) is
  // dropped and the entry for A carries the first player's name. Factions without rules are
  // removed last, so that no bare heading is left.
  return mine
    .filter((army, at) => mine.findIndex(({ factionId }) => factionId === army.factionId) === at)
    .map((army) => ({ who: army.who, rules: armyRulesFor(factionOf(army), army.detachments) }))
    .filter(({ rules }) => rules.length > 0)
}

/**
 * An army whose detachments are missing counts as having none and is left out.
 */
export const armiesWithDetachments = (armies: readonly StratagemArmy[]): StratagemArmy[] =>
  armies.filter(({ detachments = [] }) => detachments.length > 0)

export function ArmyRulesSection({ hold }: RoundIndependentSectionProps) {
  return (
    <Panel title={tr('Army Rules')} collapsible defaultCollapsed hold={hold}>
      <RuleGroups />
    </Panel>
  )
}

function RuleGroups() {
  const { accent } = useFactionTheme().faction
  // These groups are all on the player's own side, so one theme accent suits them all. The owner's
  // name appears only from two groups upwards; with one group there is nobody to tell apart.
  const groups = armyRuleGroups(useArmiesInBattle())
  return (
    <View style={styles.groups}>
      {groups.map(({ who, rules }) => (
        <View key={who} style={styles.group}>
          {groups.length > 1 && <Owner name={who} accent={accent} />}
          {rules.map(({ name, description }) => (
            <View key={name}>
              <Text variant="subheading">{tgRule(name)}</Text>
              <RulesText text={description} />
            </View>
          ))}
        </View>
      ))}
    </View>
  )
}

export function DetachmentsSection({ hold, view }: RoundIndependentSectionProps) {
  return (
    <Panel title={tr('Detachments')} collapsible defaultCollapsed hold={hold}>
      <DetachmentGroups view={view} />
    </Panel>
  )
}

function DetachmentGroups({ view }: Pick<RoundIndependentSectionProps, 'view'>) {
  useFactionTheme()
  return (
    <View style={styles.groups}>
      {armiesWithDetachments(useArmiesInBattle()).map((army, at) => {
        // Armies of both sides are listed here, so the colour follows the army's side rather than
        // the player's theme. The index in the key keeps two armies with the same owner name
        // distinct.
        const { accent } = view.sides[army.side]
        return (
          <View key={`${at} ${army.who}`} style={styles.group}>
            <Owner name={army.who} accent={accent} />
            {resolveDetachments(factionOf(army), army.detachments).map(({ name, rules = [] }) => (
              <View key={name} style={styles.rule}>
                <Text variant="subheading">{tgRule(name)}</Text>
                {!rules.length && (
                  <Text variant="caption" tone="muted">
                    {tr('No detachment rule text available.')}
                  </Text>
                )}
                {rules.map((rule) => (
                  <View key={rule.name}>
                    <Text variant="label" color={accent}>
                      {tgRule(rule.name)}
                    </Text>
                    <RulesText text={rule.description} />
                  </View>
                ))}
              </View>
            ))}
          </View>
        )
      })}
    </View>
  )
}

const Owner = ({ name, accent }: { name: string; accent: string }) => (
  <Text variant="label" color={accent}>
    {name.toUpperCase()}
  </Text>
)

const styles = themedSheet(() => ({
  groups: { gap: Spacing.four },
  group: { gap: Spacing.three },
  rule: { gap: Spacing.one },
}))
