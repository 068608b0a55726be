import { tr } from '@/i18n/tr'
import { withDoubles } from '@/w40k/battle/setup/details'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useRoom, useRoomSheet } from './RoomProvider'
import { SettingClash } from './SettingClash'

/**
 * Warns that the phones in the room are set to different numbers of players, as they would wait for each other forever.
 */
export function FormatClash() {
  const { open } = useRoomSheet()
  const change = useChangeSetup()
  const { isClash, code, isGuest } = useRoom((room) => ({
    isClash: room.formatsClash,
    code: room.code,
    isGuest: room.myTeam === 'away',
  }))
  const doubles = useSetup(({ choices }) => choices.doubles === true)
  if (!isClash) return null
  const formats = [tr('1v1'), tr('Doubles 2v2')]
  const [mine, theirs] = doubles ? formats.reverse() : formats
  return (
    <SettingClash
      text={tr('The other device is set to {theirs}, this one to {mine}. Set both to what you play.', {
        theirs: theirs!,
        mine: mine!,
      })}
      theirs={theirs}
      onTake={() => {
        change((setup) => withDoubles(setup, !doubles))
        if (!doubles && isGuest) open({ kind: 'seat', code })
      }}
    />
  )
}
