/*
 * Shows where a unit on the table came from and offers a button that takes it off again. The
 * round, the source's name and the id come from the sheet's `onTable`, and the removal goes to the
 * battle engine. What happens after the tap depends on whether the sheet is a page or a pane
 * beside a list.
 */
import { use } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { EmbeddedSheetContext } from './embedded'
import type { SectionProps } from './sheet'

/** Lets the player remove a unit that a rule has added during the battle. */
export function SpawnedUnitPanel({ sheet: { onTable }, hold }: SectionProps) {
  const goBack = useGoBack()
  const embedded = use(EmbeddedSheetContext)
  const removeSpawnedUnit = useBattleEngine((engine) => engine.removeSpawnedUnit)
  // Without an `onTable` entry there is nothing to remove. The exit comes after the hooks, which
  // must run in the same order in every render.
  if (!onTable) return null
  const { id, round, fromName } = onTable
  return (
    <Panel accent title={tr('On the Table')} hold={hold}>
      <View style={styles.body}>
        <Text variant="bodySm" tone="secondary">
          {tr('Spawned in round {round} from {from}. Mark it destroyed and it leaves the army list again.', {
            round,
            from: tg(fromName),
          })}
        </Text>
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('MARK DESTROYED')}
          accessibilityLabel={tr('Mark destroyed and remove from the army list')}
          onPress={() => {
            removeSpawnedUnit(id)
            // Only a sheet with a page of its own goes back. In a detail pane, going back would
            // leave the page that holds the list.
            if (!embedded) goBack()
          }}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ body: { gap: Spacing.two } }))
