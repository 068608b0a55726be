/*
 * Offers the Force Dispositions that a list's detachments allow, and keeps the stored one in line
 * with that offer. The hook and the panel both derive the offer with `dispositionsOf` and share
 * nothing but the rosters store. The hook writes from an effect, and only when
 * `resolveDisposition` returns a change; the panel writes when the user presses something.
 */
import { memo, useEffect } from 'react'
import { View } from 'react-native'
import {
  canonDisposition,
  type Disposition,
  offeredDispositions,
  resolveDisposition,
} from '@/battle/missions'
import { getFactionData, rosterEdition } from '@/data/registry'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { isLocked } from '@/rosters/editGuard'
import { offeredDetachments } from '@/rosters/formats/patrols'
import { useRosters } from '@/rosters/RostersProvider'
import type { Roster } from '@/rosters/records'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { ChoiceToggle } from '@/ui/Toggle'
import { Chip } from './Chip'

/**
 * A missing list and missing faction data both give an empty offer, so an empty result alone does
 * not tell that no detachment is chosen.
 */
function dispositionsOf(roster: Roster | undefined): Disposition[] {
  const faction = roster && getFactionData(rosterEdition(roster), roster.factionId)
  return faction ? offeredDispositions(offeredDetachments(faction, roster), roster.detachmentNames) : []
}

/** Keeps the list's Force Disposition in step with its detachments while the editor is open. */
export function useSettledDisposition(id: string): void {
  // Each run builds a new array, but `useRosters` hands back the former one while the contents are
  // equal. The effect below relies on this, since `offered` is among its dependencies.
  const offered = useRosters((state) => dispositionsOf(state.getRoster(id)))
  const { disposition, dispositionAuto, settled, settleDisposition } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      disposition: roster?.disposition,
      dispositionAuto: roster?.dispositionAuto,
      // Without the faction's data nothing is offered, which says nothing about the list.
      settled: !roster || isLocked(roster) || !getFactionData(rosterEdition(roster), roster.factionId),
      settleDisposition: state.settleDisposition,
    }
  })
  useEffect(() => {
    // A locked list is left as it is, even if its disposition no longer fits the offer.
    if (settled) return
    // Settling changes values that this effect depends on, so it runs again. It comes to rest only
    // because `resolveDisposition` then has no further change to return.
    const change = resolveDisposition(disposition, dispositionAuto, offered)
    if (change) settleDisposition(id, change)
  }, [id, disposition, dispositionAuto, settled, offered, settleDisposition])
}

const NAMINGS = [
  { value: 'standard', label: trk('Standard Game') },
  { value: 'tournament', label: trk('Tournament') },
] as const

export const DispositionPanel = memo(function DispositionPanel({ id }: { id: string }) {
  const offered = useRosters((state) => dispositionsOf(state.getRoster(id)))
  // The new object is compared field by field, so the panel is redrawn only when one of these four
  // values changes.
  const { chosen, tournament, setDisposition, setTournament } = useRosters((state) => {
    const roster = state.getRoster(id)
    return {
      chosen: canonDisposition(roster?.disposition),
      tournament: Boolean(roster?.tournament),
      setDisposition: state.setDisposition,
      setTournament: state.setTournament,
    }
  })
  return (
    <Panel title={tr('Force Disposition')}>
      {offered.length ? (
        <View style={styles.content}>
          <View style={styles.chips}>
            {offered.map((disposition) => (
              <Chip
                key={disposition}
                label={tg(disposition)}
                chosen={disposition === chosen}
                onPress={() => {
                  // Pressing the chosen chip clears the choice, but only while there is another to
                  // pick. With A and B offered and A chosen, B replaces A and A clears it; with A
                  // alone, pressing it does nothing.
                  if (disposition !== chosen) setDisposition(id, disposition)
                  else if (offered.length > 1) setDisposition(id, undefined)
                }}
              />
            ))}
          </View>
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
  content: { gap: Spacing.two + 4 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
