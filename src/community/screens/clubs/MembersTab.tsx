/*
 * Shows a club's members with the requests to join above them, and lets those entitled to it
 * answer requests and manage members. The header and the rows read the same club view, and actions
 * go through its page, whose busy flag disables the buttons meanwhile. A row works out which
 * actions the user has for that member and shows Manage only if there are some. Pressing it opens
 * a dialog of those actions, and the weightier ones ask a second time before anything is sent.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { makeOwner } from '@/community/clubPage'
import { CLUB_ROLE_LABEL, playerLabel, REMOVE_MEMBER_NOTE } from '@/community/labels'
import { PersonNames } from '@/community/PersonNames'
import {
  atAdminCap,
  CLUB_ADMIN_CAP,
  type MemberAction,
  memberActions,
  runningCount,
} from '@/community/permissions'
import type { ClubMember } from '@/community/records'
import { answerClubMember, leaveClub, setClubRole } from '@/community/service/members'
import { joinWithColon, tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { type ConfirmButton, confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { InvitePanel } from './InvitePanel'
import { type ClubView, useClub } from './useClub'

const nameOf = (member: ClubMember) => playerLabel(member, tr('A player'))

/** Panels above the list of members. */
export function MembersHeader() {
  const { members, runs, administers, invitesPlayers } = useClub()
  const running = tr('ADMINS {n}/{cap}', { n: runningCount(members), cap: CLUB_ADMIN_CAP })
  // Only active members count as rows, since pending ones are listed among the requests. With
  // rows, the panel is left open at the bottom and its margin pulled in, so that it joins the list
  // below.
  const hasRows = members.some(({ status }) => status === 'active')
  return (
    <>
      <JoinRequests />
      {runs && invitesPlayers && <InvitePanel />}
      <Panel
        openBelow={hasRows}
        style={hasRows && styles.open}
        title={tr('Members')}
        headerRight={runs && administers && running}
      >
        {!hasRows && (
          <Text variant="bodySm" tone="muted">
            {tr('No members yet.')}
          </Text>
        )}
      </Panel>
    </>
  )
}

/** Players who have asked to join, shown to those who can let them in. */
export function JoinRequests() {
  const { club, members, runs, page } = useClub()
  const waiting = members.filter(({ status }) => status === 'pending')
  // Renders nothing for users who don't run the club, or if nobody is waiting, so callers needn't
  // test for either.
  if (!runs || !waiting.length) return null
  // Accepting and declining are the same call and differ only in the flag.
  const answer = ({ userId }: ClubMember, accept: boolean) =>
    void page.run(() => answerClubMember(club.id, userId, accept))
  return (
    <FormPanel title={tr('Waiting to Join')}>
      {waiting.map((player) => {
        const name = nameOf(player)
        // The visible titles repeat in each row, so the accessibility label adds the player's name
        // to tell the buttons apart.
        const button = (title: string, accept: boolean) => (
          <AccentButton
            size="sm"
            variant={accept ? 'solid' : 'ghost'}
            title={title}
            accessibilityLabel={joinWithColon(title, name)}
            disabled={page.busy}
            onPress={() => answer(player, accept)}
          />
        )
        return (
          <View key={player.userId} style={rowStyles.row}>
            <PersonNames player={player} />
            {button(tr('Let In'), true)}
            {button(tr('Decline'), false)}
          </View>
        )
      })}
    </FormPanel>
  )
}

/**
 * The memo skips a render if the list passes the same member object again. The row still follows
 * changes to the club view, which it reads through the hook and not through props.
 */
export const MemberRow = memo(function MemberRow({ member }: { member: ClubMember }) {
  const view = useClub()
  const { me, members, administers, page } = view
  const { accent, accentBright } = useFactionTheme().faction
  const { role } = member
  const name = nameOf(member)
  // The object needs an entry for each role, so adding a role to the type makes this lookup fail
  // to compile until a colour is chosen.
  const colour = { owner: accentBright, admin: accent, member: Palette.textMuted }[role]
  // Without a membership of their own the user has no actions. The number of people running the
  // club is passed in because the choice of actions can depend on the cap.
  const actions = me ? memberActions(me, member, runningCount(members), administers) : []
  return (
    <View style={[rowStyles.row, styles.member]}>
      <PersonNames player={member} />
      <Text variant="label" color={colour}>
        {tr(CLUB_ROLE_LABEL[role]).toUpperCase()}
      </Text>
      {actions.length > 0 && (
        <AccentButton
          size="sm"
          variant="outline"
          title={tr('Manage')}
          accessibilityLabel={joinWithColon(tr('Manage'), name)}
          disabled={page.busy}
          onPress={() => manage(view, member, actions)}
        />
      )}
    </View>
  )
})

// ---- What can be done with a member ----

const cancel = (): ConfirmButton => ({ text: tr('Cancel'), style: 'cancel' })

/**
 * A plain function called from a press, where hooks can't be used, so the row hands over its view.
 * The dialog works with the club, members and role as they were at that press.
 */
function manage(view: ClubView, member: ClubMember, actions: readonly MemberAction[]): void {
  const { club, members, administers, page } = view
  const { userId, role } = member
  const name = nameOf(member)
  const setRole = (next: 'admin' | 'member') => void page.run(() => setClubRole(club.id, userId, next))

  // Builds a button for each possible action, though the dialog shows just those listed in
  // actions. The Record type makes a missing entry a compile error when an action is added.
  const buttons: Record<MemberAction, ConfirmButton> = {
    makeAdmin: { text: tr('Make Admin'), onPress: () => setRole('admin') },
    makeMember: { text: tr('Make Member'), onPress: () => setRole('member') },
    handOver: {
      text: tr('Make Owner'),
      // Choosing this in the first dialog opens a second one, and ownership changes only when that
      // is confirmed. The user keeps a role as admin but loses the owner's rights.
      onPress: () =>
        confirm({
          eyebrow: tr('Make Owner').toUpperCase(),
          title: tr('Make {name} the owner of {club}?', { name, club: club.name }),
          message: tr(
            '{name} becomes the owner straight away and you stay on as an admin. Only the owner changes the handle, hands the club on or deletes it.',
            { name },
          ),
          buttons: [
            {
              text: tr('Make Owner'),
              style: 'destructive',
              // Takes the whole member, unlike the other actions, which send only the user's id.
              onPress: () => void page.run(() => makeOwner(club.id, member)),
            },
            cancel(),
          ],
        }),
    },
    stepDown: {
      text: tr('Step Down as Admin'),
      // Ends in the same role change as makeMember. It asks first because users give up their own
      // rights here and need another admin to get them back.
      onPress: () =>
        confirm({
          title: tr('Step down as an admin of {club}?', { club: club.name }),
          message: tr('You stay a member. An admin can make you one again.'),
          buttons: [
            { text: tr('Step Down'), style: 'destructive', onPress: () => setRole('member') },
            cancel(),
          ],
        }),
    },
    remove: {
      text: tr('Remove from the Club'),
      style: 'destructive',
      // The message is chosen by the club's join policy, since that decides how a removed player
      // could come back.
      onPress: () =>
        confirm({
          title: tr('Remove {name} from the club?', { name: playerLabel(member, tr('this player')) }),
          message: tr(REMOVE_MEMBER_NOTE[club.joinPolicy]),
          buttons: [
            {
              text: tr('Remove'),
              style: 'destructive',
              // Removal uses the same call as leaving, with the id of the member in this row
              // instead of the user's own.
              onPress: () => void page.run(() => leaveClub(club.id, userId)),
            },
            cancel(),
          ],
        }),
    },
  }
  // Tells an administering user why a plain member can't be made an admin at the moment. For an
  // admin or the owner the note would be pointless, as they hold a place already.
  const full = administers && role === 'member' && atAdminCap(runningCount(members))
  confirm({
    eyebrow: tr(CLUB_ROLE_LABEL[role]).toUpperCase(),
    title: name,
    message: full
      ? tr(
          'A club is run by {cap} people at most, its owner included. Make an admin a member first to free a place.',
          { cap: CLUB_ADMIN_CAP },
        )
      : undefined,
    buttons: [...actions.map((action) => buttons[action]), cancel()],
  })
}

const styles = themedSheet(() => ({
  // Cancels the list's gap below its header.
  open: { marginBottom: -Spacing.three },
  member: { paddingVertical: Spacing.two, borderTopWidth: 1, borderColor: Palette.line },
}))
