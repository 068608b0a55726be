import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { Overlay } from '@/ui/Overlay'
import { FREE_SECONDARY, freePointsIn } from '@/w40k/battle/rules/cards/secondaryEvents'
import { useSession } from '../useSession'
import type { SideProps } from '../view'
import { FreePointsSheet } from './CardSheet'
import { ScoreRow } from './ScoreRow'

/** The secondary points of a round, where the app knows no cards that they could come from. */
export function FreePointsRow({ side, view, editable }: SideProps) {
  const [open, setOpen] = useState(false)
  const vp = useSession((session) => freePointsIn(session, side, view.viewed))
  const close = () => setOpen(false)
  return (
    <>
      <ScoreRow name={tr(FREE_SECONDARY)} vp={vp} onOpen={editable ? () => setOpen(true) : undefined} />
      <Overlay visible={open} onRequestClose={close}>
        <FreePointsSheet side={side} view={view} onClose={close} />
      </Overlay>
    </>
  )
}
