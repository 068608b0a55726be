/*
 * Draws the card that introduces a club and offers a way in. Both components read the club, the
 * reader's membership and the page state through useClub, so they belong inside the context that
 * ClubScreen provides. A reader with no membership record gets JoinActions, which tries four cases
 * in order: signing in, answering an invitation, a note about invitations, and joining with the
 * club's code. Results go into the shared page object, and the Notice in ClubCard displays them.
 */
import { useRef } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { CLUB_KIND_LABEL, CLUB_ROLE_LABEL, JOIN_POLICY_LABEL } from '@/community/labels'
import { answerClubInvite, joinClub } from '@/community/service/members'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { useFactionArt } from '@/ui/factionArt'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { clubJoinResultText, inviteOnlyText } from '../communityTexts'
import { FactionArtCard } from '../FactionArtCard'
import { useClub } from './useClub'

/** Describes the club, and lets the reader join it. */
export function ClubCard({ members }: { members: number }) {
  const { club, me, belongs, page, incomplete } = useClub()
  const { accent, accentBright } = useFactionTheme().faction
  const { image } = useFactionArt(club.factionId ?? null)
  const faction = Factions[club.factionId ?? '']
  // A club without a known faction puts undefined in the second place. The filter before the join
  // drops it, so the line reads "kind · 12 members" with no stray dot.
  const kind = [
    tr(CLUB_KIND_LABEL[club.kind]),
    faction && tg(faction.name),
    trn(members, '{n} member', '{n} members'),
  ]
  // A record that doesn't amount to belonging reads "Requested" instead of showing its role.
  const entry = [
    tr(JOIN_POLICY_LABEL[club.joinPolicy]),
    me && (belongs ? tr(CLUB_ROLE_LABEL[me.role]) : tr('Requested')),
  ]
  // The first of these that is set wins, so the result of an action hides a loading problem.
  const message = page.message ?? page.problem ?? incomplete
  const { tell } = page
  const isWaiting = me?.status === 'pending'
  // Holds the previous value between effects without causing a render. Going from true to false
  // clears the message. Going from false to true leaves it, so the reply to a new request stays
  // readable.
  const waited = useRef(isWaiting)
  // Clear the message about a request to join once the request has been answered.
  usePageEffect(() => {
    if (waited.current && !isWaiting) tell(undefined)
    waited.current = isWaiting
  }, [isWaiting, tell])
  return (
    <FactionArtCard accent={accent} art={club.factionId ? image : undefined} testID="club-card">
      <Text variant="label" color={accentBright}>
        {kind.filter(Boolean).join(' · ').toUpperCase()}
      </Text>
      <Text variant="bodySm" tone="secondary">
        {entry.filter(Boolean).join(' · ')}
      </Text>
      {!me && <JoinActions />}
      <Notice variant="bodySm" text={message} />
    </FactionArtCard>
  )
}

/** Lets somebody who isn't a member join the club, or ask to. */
function JoinActions() {
  const { club, invite, userId, page } = useClub()
  const { profile } = useAuth()
  const wayTo = useWayToPage()
  const { id, name, joinPolicy, joinCode } = club
  if (!userId) return <AccentButton variant="outline" title={tr('Sign In to Join')} {...wayTo('/account')} />
  // Comes before the policy check, because an invited reader must be able to accept where the
  // policy is 'invite'. Answering needs the club's id, not its code.
  if (invite) {
    const answer = (accept: boolean) => void page.run(() => answerClubInvite(id, accept))
    return (
      <>
        <Text variant="label" tone="accent">
          {tr('YOU’RE INVITED')}
        </Text>
        <AccentButton
          fullWidth
          title={tr('Join {name}', { name })}
          disabled={page.busy}
          onPress={() => answer(true)}
        />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Decline')}
          disabled={page.busy}
          onPress={() => answer(false)}
        />
      </>
    )
  }
  if (joinPolicy === 'invite') return <Text variant="bodySm">{inviteOnlyText(profile)}</Text>
  const join = async () => {
    if (!joinCode) {
      page.tell(tr('Ask the club for its code or scan its QR to join.'))
      return
    }
    // Takes away the last result, so that it isn't mistaken for the result of this attempt.
    page.tell(undefined)
    const result = await page.act(() => joinClub(joinCode))
    if (result) page.tell(clubJoinResultText(result))
  }
  return (
    <AccentButton
      fullWidth
      title={joinPolicy === 'open' ? tr('Join {name}', { name }) : tr('Ask to Join')}
      onPress={() => void join()}
    />
  )
}
