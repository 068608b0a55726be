import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import type { PickerProps } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { datasheetsProblem, ensureDatasheets } from '@/w40k/data/downloads'
import { editionReady, rosterEdition } from '@/w40k/data/registry'
import type { Roster } from '@/w40k/lists/records'

interface ListPick {
  /** The list whose datasheets are still to come. */
  awaited?: Roster
  pick: (roster: Roster) => void
}

/**
 * For a sheet of lists, which closes with the one that was picked. The datasheets of another edition may be still to
 * come: the sheet stays until then, so that nobody goes on with the list chosen before, unless they close it.
 */
export function useListPick({ visible, onClose }: PickerProps, onPick: (roster: Roster) => void): ListPick {
  const [awaited, setAwaited] = useState<Roster>()
  const take = (roster: Roster) => {
    onClose()
    onPick(roster)
  }
  usePageEffect(() => {
    if (!visible) return setAwaited(undefined)
    if (!awaited) return
    let isWanted = true
    ensureDatasheets(awaited.edition).then(
      () => isWanted && take(awaited),
      (error) => {
        if (!isWanted) return
        onClose()
        confirm({ title: tr('Datasheets Unavailable'), message: datasheetsProblem(error, awaited.edition) })
      },
    )
    return () => {
      isWanted = false
    }
  })
  return {
    awaited: visible ? awaited : undefined,
    pick: (roster) => (editionReady(rosterEdition(roster)) ? take(roster) : setAwaited(roster)),
  }
}
