import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { canonDisposition, type Disposition, offeredDispositions } from '@/w40k/data/missions'
import { detachmentsOfferedTo } from '@/w40k/lists/formats/patrols'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'

/** The Force Dispositions that the list's detachments offer. */
export const dispositionsOf = (roster: Roster): Disposition[] =>
  offeredDispositions(detachmentsOfferedTo(roster), roster.detachmentNames)

interface DispositionChipsProps {
  /** Id of the list. */
  id: string
  offered: readonly Disposition[]
}

/** Chooses the list's Force Disposition. If only one is offered, it can't be deselected. */
export function DispositionChips({ id, offered }: DispositionChipsProps) {
  const { chosen, setDisposition } = useRosters((state) => ({
    chosen: canonDisposition(state.getRoster(id)?.disposition),
    setDisposition: state.setDisposition,
  }))
  return (
    <View style={styles.chips}>
      {offered.map((disposition) => (
        <Chip
          key={disposition}
          label={tg(disposition)}
          on={disposition === chosen}
          onPress={() => {
            if (disposition !== chosen) setDisposition(id, disposition)
            else if (offered.length > 1) setDisposition(id, undefined)
          }}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
