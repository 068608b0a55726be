/*
 * Completes the joining of a room in doubles, where the code alone isn't enough. `join` of
 * `useRoomSheet` opens this dialog without connecting, and the answer given here supplies the
 * team. The room is then joined, and the sync sheet takes over.
 */
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import type { RoomTeam } from '@/w40k/battle/link/messages'
import { useChangeSetup } from '../SetupProvider'
import { useLinkedSetup, useRoomSheet } from './RoomProvider'

/** Asks which side the player is on when they join a doubles battle. */
export function SeatChoice({ code }: { code: string | undefined }) {
  const { open } = useRoomSheet()
  const { room } = useLinkedSetup()
  const change = useChangeSetup()
  const sit = (team: RoomTeam, soloTeam?: true) => () => {
    // The dialog stays mounted while it is closed, and then there is no code to join with.
    if (!code) return
    // Written for each answer: `undefined` clears a `true` left from an earlier choice.
    change({ soloTeam })
    room.join(code, team)
    open({ kind: 'sync' })
  }
  return (
    <Dialog visible={code !== undefined} onClose={() => open(undefined)} testID="seat-choice">
      <SheetHeader
        eyebrow={tr('LINKED BATTLE')}
        title={tr('Join {seatChoice}', { seatChoice: code ?? '' })}
      />
      <Text variant="bodySm" tone="secondary">
        {tr(
          'Whose side are you on? The room creator’s pair is one team; you and your own partner are seated by this choice.',
        )}
      </Text>
      <AccentButton fullWidth title={tr('I’m their teammate')} onPress={sit('host')} />
      <AccentButton fullWidth variant="outline" title={tr('We’re the opposing pair')} onPress={sit('away')} />
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Just me against them')}
        onPress={sit('away', true)}
      />
    </Dialog>
  )
}
