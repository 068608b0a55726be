/*
 * Lets organizers set up the teams of an event: add, rename, drop or remove them, seat players,
 * and choose captains. Teams and players are read from the event, and each change goes through
 * `run`, so no copy of them is kept here. One picker sheet serves all teams; a team's button opens
 * it for that team, and the picked player is then given the next seat. Below its members, each
 * team lists the problems found in its line-up.
 */
import { View } from 'react-native'
import type { EventPlayer, EventTeam } from '@/events/records'
import { assignPlayerToTeam, createTeam, removeTeam, updateTeam } from '@/events/service/rounds'
import { bySeat, validateTeamMuster } from '@/events/teams'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { AccentButton } from '@/ui/AccentButton'
import { AutoSaveField } from '@/ui/AutoSaveField'
import { Chip } from '@/ui/Chip'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { type EventActionRunner, useEvent } from '../EventProvider'
import { useEventGameAdapter } from '../game'
import { AddByName } from './PlayersTab'

/** Adds and renames teams, and assigns players to them. */
export function TeamsTab({ busy, run }: EventActionRunner) {
  const { event, teams, players } = useEvent()
  const seating = useSheetController<EventTeam>()
  // Players who can still be seated. This list fills the picker, and the button for adding a
  // player is disabled while it is empty.
  const free = players.filter(({ teamId, dropped }) => !teamId && !dropped)
  const seat = (player: EventPlayer, { id }: EventTeam) => {
    // Dropped members are included, so their seats are not handed out a second time.
    const taken = players.filter(({ teamId }) => teamId === id)
    // Counts on from the highest seat, not from the number of members, which could repeat a seat
    // after somebody left: seats 1 and 3 give 4, where counting would give 3. An empty team starts
    // at 1, thanks to the 0, and members without a seat count as 0.
    const next = Math.max(0, ...taken.map((member) => member.seat ?? 0)) + 1
    seating.close()
    void run(async () => {
      // The captain is set only after the seating succeeded, so a refused player never becomes
      // captain. Whichever answer is returned last tells `run` whether there was an error.
      const seated = await assignPlayerToTeam(player.id, id, next)
      // The first player of a team becomes its captain.
      return seated.error === null && !taken.length ? updateTeam(id, { captainId: player.id }) : seated
    })
  }
  return (
    <>
      <AddByName
        label={tr('Name of a team')}
        action={tr('Add Team')}
        busy={busy}
        onAdd={(name) => run(() => createTeam(event.id, name))}
      />
      {teams.map((team) => (
        <Team
          key={team.id}
          team={team}
          wayToSeats={seating.way(team)}
          canSeat={free.length > 0}
          busy={busy}
          run={run}
        />
      ))}
      {free.length > 0 && (
        <Text variant="caption" tone="muted">
          {tr('Without a team: {names}', { names: free.map(({ name }) => name).join(', ') })}
        </Text>
      )}
      <SheetHost of={seating}>
        {(team, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={seating.close}
            eyebrow={tr('TEAM')}
            title={tr('Who joins {team}?', { team: team.name })}
          >
            {free.map((player) => (
              <PickerRow
                key={player.id}
                label={player.name}
                sub={player.armyName}
                onPress={() => seat(player, team)}
              />
            ))}
          </PickerSheet>
        )}
      </SheetHost>
    </>
  )
}

interface TeamProps extends EventActionRunner {
  team: EventTeam
  /**
   * Opens the shared picker for this team. The sheet itself lives in the parent.
   */
  wayToSeats: PressHandlers
  canSeat: boolean
}

function Team({ team, wayToSeats, canSeat, busy, run }: TeamProps) {
  const { event, players, matches } = useEvent()
  const { id, name, captainId, dropped } = team
  // Sorting works in place, but filter has made a new array, so the event's own list keeps its
  // order.
  const members = players.filter(({ teamId }) => teamId === id).sort(bySeat)
  // A team that appears in a match can only be dropped, since its matches still refer to it and
  // the database refuses to delete it. A team without matches can be removed altogether.
  const plays = matches.some(({ t1, t2 }) => t1 === id || t2 === id)
  const cancel: ConfirmButton = { text: tr('Cancel'), style: 'cancel' }
  // The captain gets no button to become captain, so the dialog then offers just removal and
  // cancelling.
  const manage = (member: EventPlayer) =>
    confirm({
      eyebrow: name.toUpperCase(),
      title: member.name,
      buttons: [
        ...(member.id === captainId
          ? []
          : [
              {
                text: tr('Make Captain'),
                onPress: () => void run(() => updateTeam(id, { captainId: member.id })),
              },
            ]),
        {
          text: tr('Remove from Team'),
          // A null team takes the player out without removing them from the event. Unless dropped,
          // they can be seated again right away.
          onPress: () => void run(() => assignPlayerToTeam(member.id, null)),
        },
        cancel,
      ],
    })
  const askToRemove = () =>
    confirm({
      title: tr('Remove {name}?', { name }),
      message: tr('Its players stay in the event, without a team.'),
      buttons: [
        cancel,
        { text: tr('Remove'), style: 'destructive', onPress: () => void run(() => removeTeam(id)) },
      ],
    })
  const { dispositions } = useEventGameAdapter()
  // Dropped members don't count for the line-up. The faction id is replaced by its translated
  // name, or kept if the faction is unknown, so the check below compares and reports names. A
  // missing faction stays missing.
  const present = members
    .filter((member) => !member.dropped)
    .map(({ factionId, ...member }) => ({
      ...member,
      factionId: factionId && tg(Factions[factionId]?.name ?? factionId),
    }))
  // Checked only in team events, and only once somebody is present, so that a newly added team
  // doesn't start out with warnings.
  const issues = event.kind === 'teams' && present.length ? validateTeamMuster(present, dispositions) : []
  return (
    <View style={rowStyles.column} testID="team">
      <AutoSaveField
        label={tr('Name of the team')}
        stored={name}
        longest={80}
        onSave={(next) => next && void run(() => updateTeam(id, { name: next }))}
      />
      <View style={rowStyles.pills}>
        {members.map((member) => (
          <Chip
            key={member.id}
            small
            on={member.id === captainId}
            label={[member.name, member.id === captainId && tr('CAPTAIN'), member.dropped && tr('DROPPED')]
              .filter(Boolean)
              .join(' · ')}
            disabled={busy}
            onPress={() => manage(member)}
          />
        ))}
        <Chip
          small
          icon="plus"
          on={false}
          label={tr('PLAYER')}
          accessibilityLabel={tr('Seat a player in {team}', { team: name })}
          disabled={busy || !canSeat}
          {...wayToSeats}
        />
      </View>
      {issues.map(({ message, level }) => (
        <Text key={message} variant="caption" tone={level === 'error' ? 'warning' : 'muted'}>
          {message}
        </Text>
      ))}
      <View style={rowStyles.row}>
        {plays ? (
          <AccentButton
            size="sm"
            variant="ghost"
            title={dropped ? tr('Let Them Play Again') : tr('Drop the Team')}
            accessibilityLabel={joinWithColon(
              dropped ? tr('Let Them Play Again') : tr('Drop the Team'),
              name,
            )}
            disabled={busy}
            onPress={() => void run(() => updateTeam(id, { dropped: !dropped }))}
          />
        ) : (
          <AccentButton
            size="sm"
            variant="ghost"
            title={tr('Remove')}
            accessibilityLabel={joinWithColon(tr('Remove'), name)}
            disabled={busy}
            onPress={askToRemove}
          />
        )}
      </View>
    </View>
  )
}
