import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { pricingFor } from '@/w40k/data/registry'
import { isCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { defaultLoadoutFor } from '@/w40k/lists/loadout/initialLoadout'
import { clearDefaultLoadout, defaultLoadouts, saveDefaultLoadout } from '@/w40k/lists/loadout/savedLoadouts'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import { playRulesOf } from '@/w40k/lists/playRules'
import { unitData } from '@/w40k/lists/unitData'
import type { UnitPartProps } from './unitPartProps'

/** Saves the unit's size and loadout as the default for new copies of its datasheet. */
export function DefaultLoadoutPart({ roster, unit }: UnitPartProps) {
  const { accent, accentBright } = useFactionTheme().faction
  usePref(defaultLoadouts)
  const data = unitData(roster, unit)
  const allied = Boolean(unit.alliedFactionId)
  const { composition, size } = rosterShape(data, unit.tierIndex, allied)
  const hasChoice = (composition !== null && size > 0) || (pricingFor(data, allied)?.length ?? 0) > 1
  if (!hasChoice || playRulesOf(roster).units === 'fixed' || isCrucibleId(unit.unitId)) return null

  const { key, state } = defaultLoadoutFor(roster, unit)
  const clear = (title: string) => (
    <AccentButton size="sm" variant="ghost" title={title} onPress={() => clearDefaultLoadout(key)} />
  )
  return (
    <View style={styles.part}>
      {state === 'stale' && (
        <Text variant="caption" tone="warning">
          {tr(
            'Your saved default no longer fits this datasheet, so new copies come in with the printed loadout.',
          )}
        </Text>
      )}
      <View style={styles.row}>
        {state === 'same' ? (
          <>
            <Icon name="check" size={14} color={accent} />
            <Text variant="label" color={accent}>
              {tr('My default')}
            </Text>
            {clear(tr('Clear'))}
          </>
        ) : (
          <>
            <AccentButton
              size="sm"
              variant="outline"
              left={<Icon name="plus" size={13} color={accentBright} />}
              title={tr('Save as my default')}
              onPress={() => saveDefaultLoadout(key, unit.tierIndex, unit.comp)}
            />
            {state !== 'none' && clear(tr('Clear my default'))}
          </>
        )}
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.two },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two, minHeight: 32 },
}))
