import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import type { SheetProps } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { datasheetsProblem, ensureDatasheets } from '@/w40k/data/downloads'
import { editionReady, rosterEdition } from '@/w40k/data/registry'
import type { Roster } from '@/w40k/lists/records'

interface ListPick {
  /** The picked list, while its datasheets are still loading. */
  awaited?: Roster
  pick: (roster: Roster) => void
}

/** For a sheet with lists to pick from. It closes once the picked list's datasheets have loaded. */
export function useListPick({ visible, onClose }: SheetProps, onPick: (roster: Roster) => void): ListPick {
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
