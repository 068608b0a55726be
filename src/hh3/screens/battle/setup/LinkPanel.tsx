/*
 * Switches between two views by whether the store holds a link: a form to create, join or watch a
 * room, and a status view with a button to leave. The link and the battle live in the `hh3Battle`
 * store; the panel itself remembers just whether a room was joined and which code was left.
 * Creating or joining goes through a question first when the battle on this phone would be
 * replaced.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tidyRoomCode } from '@/battle/roomCode'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { TextField } from '@/ui/TextField'
import { type HH3BattleLink, SHORTEST_ROOM_CODE } from '../../../battle/battleLink'
import { canBringBattleToRoom } from '../../../battle/battleStore'
import { hh3Battle, useHH3Battle } from '../../../battle/useHH3Battle'
import { BattleLinkTags } from '../LinkedBattleSection'
import { askToReplaceBattle } from '../leaving'
import { Caption } from '../parts'
import { sideName } from './sideName'

/**
 * Limits the raw text in the field, whereas the minimum length is checked on the tidied code.
 */
const LONGEST_CODE = 8

/** Links several phones to one battle. */
export function LinkPanel() {
  const link = useHH3Battle((state) => state.link)
  // Whether the player has joined a room and not left it. If the phone is disconnected all the same, the battle in that
  // room is over, and the panel says so.
  const [hasJoined, setJoined] = useState(false)
  /** The code of a room that this phone had joined, and has left perhaps by mistake. */
  const [left, setLeft] = useState<string>()
  // `link` is the value from this render, so its code can still be read after `unlink`. Clearing
  // `hasJoined` keeps a deliberate exit from being announced as the end of the battle. Whoever
  // held seat 0 gets no remembered code.
  const leave = () => {
    hh3Battle.unlink()
    setJoined(false)
    setLeft(link?.seat === 0 ? undefined : link?.code)
  }
  return (
    <Panel title={tr('Linked Battle')}>
      <View style={rowStyles.roomy}>
        {link ? (
          <Linked link={link} onLeave={leave} />
        ) : (
          <>
            <Notice text={hasJoined ? tr('The battle has ended.') : undefined} />
            <Unlinked left={left} onJoin={() => setJoined(true)} />
          </>
        )}
      </View>
    </Panel>
  )
}

function Unlinked({ left, onJoin }: { left: string | undefined; onJoin: () => void }) {
  const { session, hydrated } = useHH3Battle(({ session, hydrated }) => ({ session, hydrated }))
  // After leaving a room, the field has its code, so that the player can come back.
  const [typed, setTyped] = useState(left)
  // A field that hasn't been touched shows the code stored with the session, if there is one.
  // Because `??` passes over undefined but not an empty string, a player who deletes the text gets
  // an empty field, not the stored code again.
  const code = typed ?? session?.linkCode ?? ''
  const canJoin = hydrated && tidyRoomCode(code).length >= SHORTEST_ROOM_CODE
  // The typed code decides which side the join button offers, so its title can change while the
  // player types.
  const seat = hh3Battle.sideIn(code)
  const create = () => {
    const go = () => void hh3Battle.createLink()
    // A battle that is over needs the player's consent before a room is created. With no battle,
    // or one still underway, the room is created at once.
    if (session?.turn.over) askToReplaceBattle(session, go)
    else go()
  }
  const join = (as: HH3BattleLink['seat']) => {
    const go = () => {
      hh3Battle.joinLink(code, as)
      onJoin()
    }
    // The seat is part of the check, so joining and watching are judged separately for the same
    // code. If the player cancels, `go` never runs: the room isn't joined and `onJoin` isn't
    // called.
    if (session && !canBringBattleToRoom(session, code, as)) askToReplaceBattle(session, go)
    else go()
  }
  return (
    <>
      <Caption>
        {tr(
          'Play across two devices: one creates the room and holds Side One, the other joins with the code and holds Side Two. Extra devices may watch.',
        )}
      </Caption>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Create A Link')}
        disabled={!hydrated}
        onPress={create}
      />
      <TextField
        placeholder={tr('CODE')}
        accessibilityLabel={tr('Room code')}
        autoCapitalize="characters"
        autoCorrect={false}
        maxLength={LONGEST_CODE}
        value={code}
        onChangeText={(text) => setTyped(text.toUpperCase())}
      />
      <View style={rowStyles.buttons}>
        <AccentButton
          variant="outline"
          title={seat === 0 ? tr('Join As Side One') : tr('Join As Side Two')}
          disabled={!canJoin}
          style={rowStyles.half}
          onPress={() => join(seat)}
        />
        <AccentButton
          variant="ghost"
          title={tr('Watch')}
          disabled={!canJoin}
          style={rowStyles.half}
          onPress={() => join('watch')}
        />
      </View>
    </>
  )
}

function Linked({ link, onLeave }: { link: HH3BattleLink; onLeave: () => void }) {
  const { seat } = link
  const isUnderway = useHH3Battle(({ session }) => session !== null)
  // One function per seat, so that only the text for the current seat is translated. Seat 0 alone
  // has two texts, depending on whether there is a session.
  const told = {
    0: () =>
      isUnderway
        ? tr('Until you begin another battle, anyone who joins enters the one underway.')
        : tr('Muster below and begin; the whole battle reaches every linked device live.'),
    1: () => tr('Side One musters and begins; your screen follows, and you declare your own reactions.'),
    watch: () => tr('The battle appears here the moment a side begins or acts.'),
  }[seat]
  return (
    <>
      <BattleLinkTags
        link={link}
        seat={seat === 'watch' ? tr('Watching') : sideName(seat)}
        alone={tr('Waiting')}
      />
      <Caption>{told()}</Caption>
      <AccentButton
        fullWidth
        variant="ghost"
        accentColor={Palette.danger}
        title={tr('Leave The Link')}
        onPress={onLeave}
      />
    </>
  )
}
