/*
 * Decides what a visitor without an entry sees in an event that isn't over: a prompt to sign in,
 * the form to join, or the reason why joining isn't possible. The checks in JoinPanels run in that
 * order, and the first match wins. Joining and declining go through the shared event action, which
 * supplies the busy state and the error text.
 */
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { useQuery } from '@/community/useQuery'
import { bracketOf } from '@/events/champion'
import { acceptsNewPlayers, isNotOver } from '@/events/entryRules'
import { joinEvent } from '@/events/service/entries'
import { removeInvite } from '@/events/service/organizing'
import { campaignsAvailable, hasInvite } from '@/events/service/reads'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { armyFieldsOf } from './armyFieldsOf'
import { useEvent, useEventAction } from './EventProvider'
import { useEventGameAdapter, useOwnLists } from './game'
import { LockNotice } from './LockNotice'

/** Lets somebody without an entry join the event, or tells them why they can't. */
export function JoinPanels() {
  const { event, players, pairings, userId, me, runs } = useEvent()
  const signedIn = useSignedIn()
  if (me || !isNotOver(event)) return null
  // Somebody who is signed in but has no user ID here sees nothing, rather than a request to sign
  // in again.
  if (!userId) return signedIn ? null : <SignInPanel />
  if (acceptsNewPlayers(event, players, pairings)) return <JoinPanel userId={userId} />
  // Whoever runs the event gets the form to join while there is room, but no explanation once
  // there isn't.
  if (runs) return null
  // The bracket comes first because it rules out joining whatever the registration says. If
  // registration is open and new players still aren't accepted, the event is full.
  const reason = () => {
    if (bracketOf(event, pairings).length) return tr('The bracket is drawn, so nobody can join any more.')
    return event.registrationOpen
      ? tr('This event is full. Ask the organizer about the wait list.')
      : tr('Registration is closed. If a spot opens up, the organizer can add you directly.')
  }
  return (
    <FormPanel>
      <Text tone="secondary">{reason()}</Text>
    </FormPanel>
  )
}

function SignInPanel() {
  const wayTo = useWayToPage()
  return (
    <FormPanel>
      <Text tone="secondary">{tr('A Quorvel account is required to play in events.')}</Text>
      <AccentButton fullWidth title={tr('Sign In')} {...wayTo('/account')} />
    </FormPanel>
  )
}

function JoinPanel({ userId }: { userId: string }) {
  const { event } = useEvent()
  const { profile } = useAuth()
  const list = useOwnLists((state) => state.activeRoster)
  const snapshotOf = useEventGameAdapter().useSnapshots()
  const { busy, problem, run } = useEventAction()
  // The key holds the event and the user, so a change of either asks again. The plain answer is
  // wrapped to fit the data and error shape of a query.
  const invite = useQuery(`${event.id}|${userId}`, async () => ({
    data: await hasInvite(event.id, userId),
    error: null,
  }))
  const join = () =>
    run(async () => {
      // Uses || so that an empty name also falls through to the next choice.
      const name = profile?.displayName || profile?.username || 'Player'
      // Asks whether campaigns are available only if there is an active list and the event is a
      // crusade.
      const shows = list && event.kind === 'crusade' && (await campaignsAvailable())
      const force = shows ? await snapshotOf(list.id) : { data: undefined, error: null }
      // A failed snapshot ends the action here, so the player isn't entered without it and sees
      // the error instead.
      if (force.error !== null) return force
      // Without an active list the army fields are left out, and the player joins with a name
      // alone.
      return joinEvent(event.id, userId, { name, ...(list && armyFieldsOf(list)), crusade: force.data })
    })
  const decline = async () => {
    // Asks for the invitation again only after a successful removal, since the title and the
    // Decline button depend on it.
    if (await run(() => removeInvite(event.id, userId))) invite.reload()
  }
  return (
    <FormPanel accent title={invite.data ? tr('You’re invited') : undefined}>
      <Text tone="secondary">
        {list
          ? tr('Join with your active force ({name}, {factionName}).', {
              name: list.name,
              factionName: tg(Factions[list.factionId]?.name ?? list.factionId),
            })
          : tr('Join now and attach your army later.')}
      </Text>
      {list && <LockNotice />}
      <AccentButton
        fullWidth
        title={busy ? tr('Joining…') : tr('Join Event')}
        disabled={busy}
        onPress={() => void join()}
      />
      {invite.data && (
        <AccentButton
          fullWidth
          variant="ghost"
          title={tr('Decline')}
          disabled={busy}
          onPress={() => void decline()}
        />
      )}
      <Notice tone="danger" text={problem} />
    </FormPanel>
  )
}
