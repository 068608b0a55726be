/*
 * Lists the players of an event and lets organizers invite, add, drop, remove and adjust them, and
 * manage co-organizers. Each change is a service call handed to the shared `run`, which resolves
 * to whether it worked; the inputs use that to clear themselves, close or keep what was typed.
 * What a dialog offers depends on who is asking: appointing co-organizers and handing the event
 * over are left to the organizer. Invitations are loaded here separately, so they have to be
 * reloaded after a change.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { genId } from '@/basics/ids'
import { InvitedRow } from '@/community/InvitedRow'
import { playerLabel } from '@/community/labels'
import { PlayerFinder } from '@/community/PlayerFinder'
import type { PlayerHit } from '@/community/records'
import { useQuery } from '@/community/useQuery'
import { isNotOver } from '@/events/entryRules'
import { adjustmentProblem } from '@/events/league'
import type { EventPlayer, EventRunner } from '@/events/records'
import { addGuest, removePlayer, updatePlayer } from '@/events/service/entries'
import {
  addEventAdjustment,
  addEventAdmin,
  handOverEvent,
  invitePlayer,
  removeEventAdmin,
  removeInvite,
} from '@/events/service/organizing'
import { listEventInvites } from '@/events/service/reads'
import { joinWithColon, tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { type EventAction, type EventActionRunner, useEvent } from '../EventProvider'
import { HighlightableRow } from '../GameRow'

/** Invitations, players and co-organizers. */
export function PlayersTab(action: EventAction) {
  const { busy, run } = action
  const { event, players, pairings, runners, userId } = useEvent()
  // Tells the organizer from co-organizers, who see this tab as well but can't appoint anyone.
  const owns = event.organizerId === userId
  // Holds the player whose points are being adjusted. One sheet, placed after the list, serves all
  // rows.
  const adjusting = useSheetController<EventPlayer>()
  const cancel: ConfirmButton = { text: tr('Cancel'), style: 'cancel' }

  // Reached from `manage`, which offers it just for players who aren't in any pairing.
  const askToRemove = ({ id, name }: EventPlayer) =>
    confirm({
      title: tr('Remove {name}?', { name }),
      message: tr('This removes them and the list they handed in from the event. They can join again.'),
      buttons: [
        cancel,
        { text: tr('Remove'), style: 'destructive', onPress: () => void run(() => removePlayer(id)) },
      ],
    })
  // Collects what can be done with this player at the moment of the press, then shows it as one
  // dialog.
  const manage = (player: EventPlayer) => {
    const { id, name, dropped, userId: account } = player
    // A player on either side of a pairing can be dropped but not removed, because their results
    // have to stand.
    const paired = pairings.some(({ p1, p2 }) => p1 === id || p2 === id)
    // True if the co-organizer button has to be left out: the user isn't the organizer, the player
    // is a guest without an account, or the account already runs the event. Keep it a `const`,
    // since TypeScript learns from `!helps` that `account` is set in the call below.
    const helps = !owns || !account || runners.some((runner) => runner.userId === account)
    // Choices that don't apply become false and are filtered out before the dialog opens, which
    // keeps the others in this order.
    const buttons: (ConfirmButton | false)[] = [
      {
        text: dropped ? tr('Let Them Play Again') : tr('Drop from the Event'),
        // One button works both ways: it sends the opposite of the player's present state.
        onPress: () => void run(() => updatePlayer(id, { dropped: !dropped })),
      },
      event.kind === 'league' && { text: tr('Adjust Points'), onPress: adjusting.way(player).onPress },
      !helps && {
        text: tr('Make Co-organizer'),
        onPress: () => void run(() => addEventAdmin(event.id, account)),
      },
      !paired && {
        text: tr('Remove from the Event'),
        style: 'destructive',
        // Opens a second dialog, since removal also takes the list that was handed in.
        onPress: () => askToRemove(player),
      },
      cancel,
    ]
    confirm({
      eyebrow: tr('PLAYER'),
      title: name,
      message: paired ? tr('Dropped players aren’t paired again, but their results stand.') : undefined,
      buttons: buttons.filter((button) => button !== false),
    })
  }
  return (
    <>
      {isNotOver(event) && <Newcomers {...action} />}
      {!isNotOver(event) && !players.length && <Text tone="secondary">{tr('Nobody has joined yet.')}</Text>}
      {players.length > 0 && (
        <Labelled tone="muted" label={tr('PLAYERS')}>
          {players.map((player) => (
            <HighlightableRow key={player.id} mine={false}>
              <Text numberOfLines={1} tone={player.dropped ? 'muted' : 'primary'} style={rowStyles.name}>
                {player.name}
                {player.dropped && ` · ${tr('DROPPED')}`}
              </Text>
              <AccentButton
                size="sm"
                variant="outline"
                title={tr('Manage')}
                accessibilityLabel={joinWithColon(tr('Manage'), player.name)}
                disabled={busy}
                onPress={() => manage(player)}
              />
            </HighlightableRow>
          ))}
        </Labelled>
      )}
      <CoOrganizers {...action} />
      <SheetHost of={adjusting}>
        {(player, isOpen) => (
          <AdjustSheet {...action} player={player} visible={isOpen} onClose={adjusting.close} />
        )}
      </SheetHost>
    </>
  )
}

/** Invites players, and adds guests by name. */
function Newcomers({ busy, run }: EventActionRunner) {
  const { event, players, userId } = useEvent()
  // Joining uses up the invitation, so reload when the number of players changes.
  const invites = useQuery(`${event.id}|${players.length}`, () => listEventInvites(event.id))
  // Sending or taking back an invitation doesn't change the number of players, so the query's key
  // stays the same and the list has to be reloaded by hand. This happens after a failure too. The
  // outcome is passed on, because `FindPlayer` clears its text by it.
  const invite = async (change: Parameters<typeof run>[0]) => {
    const done = await run(change)
    invites.reload()
    return done
  }
  // Leaves the invitations alone, so it goes straight to `run` without reloading them.
  const help = (player: PlayerHit) => run(() => addEventAdmin(event.id, player.id))
  return (
    <>
      <FindPlayer
        busy={busy}
        onInvite={(player) => invite(() => invitePlayer(event.id, player.id, userId!))}
        onHelp={event.organizerId === userId ? help : undefined}
      />
      {!!invites.latest?.length && (
        <Labelled tone="muted" label={tr('INVITED')}>
          {invites.latest.map((player) => (
            <InvitedRow
              key={player.userId}
              player={player}
              busy={busy}
              onTakeBack={() => void invite(() => removeInvite(event.id, player.userId))}
            />
          ))}
        </Labelled>
      )}
      <AddByName
        label={tr('Name of a guest')}
        action={tr('Add Guest')}
        busy={busy}
        onAdd={(name) => run(() => addGuest(event.id, { name }))}
      />
    </>
  )
}

/** The organizer can remove co-organizers or hand the event over to one of them, and each can step down. */
function CoOrganizers({ busy, run }: EventActionRunner) {
  const { event, runners, userId } = useEvent()
  // The organizer is a runner as well, but isn't listed here. If nobody else is left, the whole
  // section disappears.
  const others = runners.filter(({ role }) => role === 'co-organizer')
  const owns = event.organizerId === userId
  if (!others.length) return null
  const cancel: ConfirmButton = { text: tr('Cancel'), style: 'cancel' }
  // A chip can be pressed by the organizer or by the co-organizer it stands for. Anyone but the
  // organizer who gets here is therefore looking at their own entry and sees just the choice to
  // step down.
  const manage = (runner: EventRunner) => {
    const name = playerLabel(runner, tr('an organizer'))
    const remove: ConfirmButton = {
      text: runner.userId === userId ? tr('Step Down') : tr('Remove as Co-organizer'),
      style: 'destructive',
      // Stepping down and being removed are the same call; the label alone differs.
      onPress: () => void run(() => removeEventAdmin(event.id, runner.userId)),
    }
    // Asks a second time, because the user loses the organizer's rights with this and can't take
    // them back alone.
    const askToHandOver = () =>
      confirm({
        title: tr('Hand the event over to {name}?', { name }),
        message: tr(
          'You stay a co-organizer. Only the organizer can delete the event or choose who runs it.',
        ),
        buttons: [
          cancel,
          {
            text: tr('Hand Over'),
            style: 'destructive',
            onPress: () => void run(() => handOverEvent(event.id, runner.userId)),
          },
        ],
      })
    confirm({
      eyebrow: tr('CO-ORGANIZER'),
      title: name,
      buttons: [
        ...(owns ? [{ text: tr('Hand the Event Over'), onPress: askToHandOver }] : []),
        remove,
        cancel,
      ],
    })
  }
  return (
    <Labelled tone="muted" label={tr('CO-ORGANIZERS')}>
      <View style={rowStyles.pills}>
        {others.map((runner) => (
          <Chip
            key={runner.userId}
            small
            on={false}
            label={playerLabel(runner, tr('an organizer'))}
            disabled={busy || !(owns || runner.userId === userId)}
            onPress={() => manage(runner)}
          />
        ))}
      </View>
    </Labelled>
  )
}

interface AddByNameProps {
  label: string
  action: string
  busy: boolean
  /** Returns whether the name was added. */
  onAdd: (name: string) => Promise<boolean>
}

/**
 * Holds the text being typed and hands over trimmed names that aren't blank. What is added, and
 * how, is up to `onAdd`, so the label and the button's title come from outside.
 */
export function AddByName({ label, action, busy, onAdd }: AddByNameProps) {
  const [name, setName] = useState('')
  // The keyboard's done key gets here without passing the button, so a blank name and a running
  // action have to be caught again.
  const add = async () => {
    const typed = name.trim()
    if (!typed || busy) return
    // Clear the field at once, so that the next name can be typed while this one is being sent.
    setName('')
    // Brings a failed name back unless the next one has been started. If “Ann” fails while the
    // field is empty, it shows “Ann” again; if “Bo” has been typed by then, “Bo” stays.
    if (!(await onAdd(typed))) setName((next) => next || typed)
  }
  return (
    <View style={rowStyles.row}>
      <View style={rowStyles.name}>
        <TextField
          accessibilityLabel={label}
          placeholder={label}
          maxLength={80}
          returnKeyType="done"
          // Keeps the keyboard open for the next name.
          blurOnSubmit={!name.trim()}
          value={name}
          onChangeText={setName}
          onSubmitEditing={() => void add()}
        />
      </View>
      <AccentButton
        variant="outline"
        title={action}
        disabled={busy || !name.trim()}
        onPress={() => void add()}
      />
    </View>
  )
}

interface FindPlayerProps {
  busy: boolean
  /**
   * Resolves to whether the invitation was sent. On false the search text is kept.
   */
  onInvite: (player: PlayerHit) => Promise<boolean>
  /** Makes the player a co-organizer. Missing unless the user is the event's organizer. */
  onHelp?: (player: PlayerHit) => Promise<boolean>
}

/** Finds players by handle, to invite them to the event or make them co-organizers. */
function FindPlayer({ busy, onInvite, onHelp }: FindPlayerProps) {
  const { players, runners } = useEvent()
  const [text, setText] = useState('')
  const [done, setDone] = useState<string>()
  // Offers what still makes sense for this account: someone who already plays isn't invited again,
  // and someone who already runs the event isn't made a co-organizer. If both are true, the dialog
  // has nothing but Cancel.
  const choose = (player: PlayerHit) => {
    const { id, username } = player
    // Shared by both choices, which differ in the call and in the message shown after it.
    const act = async (work: typeof onInvite, told: string) => {
      // Takes away the last success message first, so that it doesn't stand next to the error of a
      // new attempt.
      setDone(undefined)
      // After a failure the text stays, so that the same player can be picked again.
      if (!(await work(player))) return
      setText('')
      setDone(told)
    }
    const buttons: (ConfirmButton | false)[] = [
      !players.some(({ userId }) => userId === id) && {
        text: tr('Invite to Play'),
        onPress: () => void act(onInvite, tr('Invite sent to @{handle}.', { handle: username })),
      },
      onHelp !== undefined &&
        !runners.some(({ userId }) => userId === id) && {
          text: tr('Make Co-organizer'),
          onPress: () => void act(onHelp, tr('@{handle} runs the event with you now.', { handle: username })),
        },
      { text: tr('Cancel'), style: 'cancel' },
    ]
    confirm({
      eyebrow: tr('PLAYER'),
      title: `@${username}`,
      buttons: buttons.filter((button) => button !== false),
    })
  }
  return (
    <>
      <PlayerFinder
        text={text}
        onChangeText={setText}
        label={onHelp ? tr('Player or co-organizer: @handle') : tr('Invite a player: @handle')}
        nobody={tr(
          'No player’s handle starts with that. Players choose theirs as “Username” on their account page.',
        )}
        busy={busy}
        onPick={choose}
      />
      <Notice tone="success" text={done} />
    </>
  )
}

interface AdjustSheetProps extends EventAction, SheetProps {
  player: EventPlayer
}

function AdjustSheet({ player, busy, problem, run, visible, onClose }: AdjustSheetProps) {
  const { event } = useEvent()
  // Kept as text, because a lone sign on the way to “-15” isn't a number yet.
  const [points, setPoints] = useState('')
  const [reason, setReason] = useState('')
  // `problem` is shared by the whole panel. Until this sheet has sent something, an error in it
  // would belong to another action.
  const [sent, setSent] = useState(false)
  /** Stays the same for all tries until the sheet closes, so that the adjustment counts once. */
  const [key] = useState(genId)
  // Takes whole numbers with an optional sign: “-15” gives -15 and “+5” gives 5, while an empty
  // field or “1.5” gives 0. Spaces around the digits don't matter to `Number`.
  const number = /^[+-]?\d+$/.test(points.trim()) ? Number(points) : 0
  // Null if the adjustment can be sent; anything else keeps the Save button disabled.
  const wrong = adjustmentProblem(number, reason)
  const save = async () => {
    setSent(true)
    const adjustment = { eventId: event.id, playerId: player.id, points: number, reason, key }
    // If this fails, the sheet stays open with its inputs and the same key, ready for another try.
    if (await run(() => addEventAdjustment(adjustment))) onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      icon="laurel"
      eyebrow={tr('LEAGUE')}
      title={tr('Adjust Points')}
      caption={player.name}
      primary={{ title: tr('Save'), disabled: busy || wrong !== null, onPress: () => void save() }}
      footer={
        <Text variant="caption" tone="muted">
          {tr('From -100 to 100 points, with a reason that all players see.')}
        </Text>
      }
    >
      <Field
        label={tr('Points')}
        placeholder={tr('Points')}
        maxLength={4}
        value={points}
        onChangeText={setPoints}
      />
      <Field
        label={tr('Reason')}
        placeholder={tr('Reason')}
        maxLength={140}
        value={reason}
        onChangeText={setReason}
      />
      <Notice tone="danger" text={sent ? problem : undefined} />
    </CrusadeSheet>
  )
}
