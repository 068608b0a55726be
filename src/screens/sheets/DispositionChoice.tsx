import { View } from 'react-native'
import { canonDisposition, type Disposition, offeredDispositions } from '@/battle/missions'
import { getFactionData, rosterEdition } from '@/data/registry'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { rosterPatrol } from '@/rosters/formats/patrolLists'
import { offeredDetachments } from '@/rosters/formats/patrols'
import { useRosters } from '@/rosters/RostersProvider'
import type { Roster } from '@/rosters/records'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Chip } from '../editor/Chip'

/** The dispositions that the player may choose at the table. */
export function battleSheetDispositions(roster: Roster): Disposition[] {
  if (roster.tournament || rosterPatrol(roster)) return []
  const faction = getFactionData(rosterEdition(roster), roster.factionId)
  return offeredDispositions(offeredDetachments(faction, roster), roster.detachmentNames)
}

export function DispositionChoice({ roster }: { roster: Roster }) {
  const setDisposition = useRosters((state) => state.setDisposition)
  const offered = battleSheetDispositions(roster)
  if (!offered.length) return null
  const chosen = canonDisposition(roster.disposition)
  return (
    <Panel title={tr('Force Disposition')}>
      <View style={styles.chips}>
        {offered.map((disposition) => (
          <Chip
            key={disposition}
            label={tg(disposition)}
            chosen={disposition === chosen}
            onPress={() => {
              if (disposition !== chosen) setDisposition(roster.id, disposition)
              else if (offered.length > 1) setDisposition(roster.id, undefined)
            }}
          />
        ))}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
