import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { HH3Data } from '../../data/records'
import { allowance } from '../../lists/credits'
import { setAllegiance } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import { forces } from '../../lists/useHH3Rosters'
import { AllegianceChips } from '../AllegianceChips'
import { askToDelete } from '../forceActions'
import { ForceExports } from '../sharing/ForceExports'

interface ForceActionsProps {
  data: HH3Data
  force: HH3Roster
  /**
   * Whether a detachment can be added now. `hasChoices`: whether there are any to list, even if none can be added yet.
   */
  canAdd: boolean
  hasChoices: boolean
  wayToAdd: PressHandlers
  wayToSize: PressHandlers
}

/** Buttons for adding detachments, and for changing, locking, sharing or deleting the force. */
export function ForceActions(props: ForceActionsProps) {
  const { data, force, canAdd, hasChoices, wayToAdd, wayToSize } = props
  const { accent } = useFactionTheme().faction
  const goBack = useGoBack()
  const { auxAvailable, apexAvailable } = allowance(data, force)
  const { id, legion, allegiance, pointsLimit } = force
  const locked = isLocked(force)
  const addTitle = canAdd
    ? tr('Add Detachment')
    : hasChoices
      ? tr('See What Detachments Need')
      : tr('No Detachments Earned Yet')
  const lockLabel = locked ? tr('Unlock This Force') : tr('Lock This Force')
  return (
    <Panel
      title={tr('Detachments')}
      headerRightWraps
      headerRight={
        <Text variant="label" tone="muted" numberOfLines={2}>
          {tr('{auxAvailable} aux · {apexAvailable} apex earned', { auxAvailable, apexAvailable })}
        </Text>
      }
    >
      <View style={styles.content}>
        <Text variant="bodySm" tone="secondary">
          {tr(
            'Filling Command slots earns Auxiliary Detachments (a Centurion earns two); High Command earns an Auxiliary or an Apex. A Consul-Delegatus in a Command slot may spend its own credit on an Apex instead. An allied contingent’s Command fills earn auxiliaries linked to that contingent.',
          )}
        </Text>
        <AccentButton
          fullWidth
          variant={canAdd ? 'solid' : 'outline'}
          title={addTitle}
          disabled={!canAdd && !hasChoices}
          {...wayToAdd}
        />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Game Size · {pointsLimit} pts', { pointsLimit })}
          accessibilityLabel={tr('Game size, {pointsLimit} points. Change it.', { pointsLimit })}
          {...wayToSize}
        />
        <AllegianceChips
          data={data}
          listId={legion}
          allegiance={allegiance}
          onChange={(side) => forces.edit(id, (now) => setAllegiance(now, side))}
        />
        <AccentButton
          fullWidth
          variant="outline"
          left={<Icon name={locked ? 'lock' : 'lock-open'} size={15} color={accent} />}
          title={lockLabel}
          onPress={() => forces.setLocked(id, !locked)}
        />
        <ForceExports data={data} force={force} />
        <AccentButton
          fullWidth
          variant="ghost"
          accentColor={Palette.danger}
          title={tr('Delete This Force')}
          onPress={() => askToDelete(force, goBack)}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.two } }))
