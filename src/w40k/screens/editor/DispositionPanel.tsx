import { memo } from 'react'
import { View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { type Disposition, resolveDisposition } from '@/w40k/data/missions'
import { rosterFaction } from '@/w40k/data/registry'
import { useDeferredRosters, useRosters } from '@/w40k/lists/RostersProvider'
import { DispositionChips, dispositionsOf } from './DispositionChips'

const useOffered = (id: string): Disposition[] =>
  useDeferredRosters((state) => {
    const roster = state.getRoster(id)
    return roster ? dispositionsOf(roster) : []
  })

/** Keeps the list's Force Disposition in step with its detachments while the editor is open. */
export function useAutoDisposition(id: string): void {
  const offered = useOffered(id)
  const { disposition, dispositionAuto, settled, settleDisposition } = useDeferredRosters((state) => {
    const roster = state.getRoster(id)
    return {
      disposition: roster?.disposition,
      dispositionAuto: roster?.dispositionAuto,
      // Whether the Force Disposition must stay as it is, for example while the faction's data is missing.
      settled: !roster || isLocked(roster) || !rosterFaction(roster),
      settleDisposition: state.settleDisposition,
    }
  })
  usePageEffect(() => {
    if (settled) return
    const change = resolveDisposition(disposition, dispositionAuto, offered)
    if (change) settleDisposition(id, change)
  }, [id, disposition, dispositionAuto, settled, offered, settleDisposition])
}

const NAMINGS = [
  { value: 'standard', label: trk('Standard Game') },
  { value: 'tournament', label: trk('Tournament') },
] as const

export const DispositionPanel = memo(function DispositionPanel({ id }: { id: string }) {
  const offered = useOffered(id)
  const { tournament, setTournament } = useRosters((state) => ({
    tournament: Boolean(state.getRoster(id)?.tournament),
    setTournament: state.setTournament,
  }))
  return (
    <Panel title={tr('Force Disposition')}>
      {offered.length ? (
        <View style={styles.content}>
          <DispositionChips id={id} offered={offered} />
          {offered.length > 1 && (
            <>
              <ChoiceToggle
                options={NAMINGS}
                value={tournament ? 'tournament' : 'standard'}
                onChange={(naming) => setTournament(id, naming === 'tournament')}
              />
              <Text variant="caption" tone="muted">
                {tournament
                  ? tr('The battle reference names only the disposition you picked.')
                  : tr('The battle reference names every disposition you can pick.')}
              </Text>
            </>
          )}
        </View>
      ) : (
        <Text variant="bodySm" tone="muted">
          {tr('Select a detachment to choose a Force Disposition.')}
        </Text>
      )}
    </Panel>
  )
})

const styles = themedSheet(() => ({
  content: { gap: Spacing.twoAndHalf },
}))
