/*
 * Offers the acting side the way into a challenge while at least one of its units is marked as
 * locked in combat, and otherwise tells the player to mark combatants first. No list of combatants
 * is kept here: it is worked out from the round view on rendering. The button takes its press
 * handler from the view's shared challenge sheet.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import type { HH3Side } from '../../battle/records'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import { Caption } from './parts'
import type { RoundView, SectionProps } from './view'

/**
 * The combat mark is looked up in the session by the unit's key, not read from the row. Without a
 * match the result is an empty array, whose length of 0 makes the section show the text in place
 * of the button.
 */
export const unitsInCombat = ({ session, units }: RoundView, side: HH3Side): HH3BattleUnitRow[] =>
  units[side].filter(({ key }) => unitConditionOf(session, key).lockedInCombat)

export const noUnitInCombatText = (name: string): string =>
  tr('No unit of {name} is locked in combat. Mark combatants from their unit cards.', { name: tg(name) })

export function ChallengesSection({ view, hold }: SectionProps) {
  const { forces, themes, acting, sheets } = view
  const { name } = forces[acting]
  return (
    <Panel accent accentColor={themes[acting].accent} title={tr('Challenges')} hold={hold}>
      <View style={rowStyles.column}>
        <Caption>
          {tr(
            '{name} may declare for each combat; passing opens Heroic Intervention, refusing marks the refuser Disgraced.',
            { name: tg(name) },
          )}
        </Caption>
        {unitsInCombat(view, acting).length ? (
          <AccentButton
            fullWidth
            accentColor={themes[acting].accent}
            title={tr('Walk A Challenge')}
            {...sheets.challenge.way('challenge')}
          />
        ) : (
          <Caption>{noUnitInCombatText(name)}</Caption>
        )}
      </View>
    </Panel>
  )
}
