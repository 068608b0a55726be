/*
 * Mounts the sheets of the room together over the setup: the seat choice and the sync sheet are
 * told what to show, while the scanner and the waiting sheet read that themselves.
 */
import { ProposalSheet } from './ProposalSheet'
import { useRoomSheet } from './RoomProvider'
import { ScannerSheet } from './ScannerSheet'
import { SeatChoice } from './SeatChoice'
import { SyncSheet } from './SyncSheet'
import { WaitingSheet } from './WaitingSheet'

/** All sheets over the setup that involve other phones. */
export function RoomSheets() {
  const { sheet } = useRoomSheet()
  return (
    <>
      <ScannerSheet />
      <SeatChoice code={sheet?.kind === 'seat' ? sheet.code : undefined} />
      <SyncSheet visible={sheet?.kind === 'sync'} />
      <WaitingSheet />
      <ProposalSheet />
    </>
  )
}
