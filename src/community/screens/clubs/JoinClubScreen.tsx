/*
 * Looks up a club by its join code and offers the one way in that fits the reader: sign in, open
 * the club, wait, answer an invitation, join or ask to join. The lookup waits until it is known
 * who is signed in, then gathers the club, the reader's membership and any open invitation into
 * one page object. The buttons act on that object, and an active membership leads on to the club.
 * Other outcomes are told on the page itself.
 */
import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import type { ReactNode } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { normalizeCode } from '@/community/handles'
import { CLUB_KIND_LABEL, JOIN_POLICY_LABEL } from '@/community/labels'
import type { Club } from '@/community/records'
import type { LookupResult } from '@/community/service/answers'
import { getClubByCode, listMyClubs } from '@/community/service/clubs'
import { clubInvitesAvailable } from '@/community/service/lookups'
import { answerClubInvite, joinClub, listClubInvites } from '@/community/service/members'
import { useLoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { clubJoinResultText, communityErrorText, inviteOnlyText } from '../communityTexts'

/** The page that a club's printed code opens. */
export function JoinClubScreen() {
  const { code = '' } = useLocalSearchParams<{ code?: string }>()
  const { user, loading } = useAuth()
  // The key remounts the page when the user or the code changes, so nothing loaded for one reader
  // is shown to another. Signing in turns "undefined|CODE" into "id|CODE", which starts a new
  // lookup with the user's id.
  return <JoinClub key={`${user?.id}|${code}`} code={code} userId={user?.id} loading={loading} />
}

interface JoinPage {
  club: Club
  /** Status of the signed-in user's membership, if there is one. */
  status?: 'active' | 'pending'
  /**
   * True only for an open invitation to this user. It is also false if invitations are unavailable
   * or couldn't be loaded.
   */
  invited: boolean
}

/** If the reader's membership can't be loaded, they are treated as an outsider. */
async function readJoinPage(code: string, userId: string | undefined): Promise<LookupResult<JoinPage>> {
  const found = await getClubByCode(code)
  // Only a failed club lookup fails the page. Errors in the two later lookups just leave out what
  // they would have added.
  if (found.error !== null) return found
  const club = found.data
  // A signed-out reader can have neither membership nor invitation, so those lookups are skipped.
  if (!userId) return { data: { club, invited: false }, error: null }
  // The two lookups don't depend on each other and run side by side. Within the second, the
  // invitations are requested only after the service is found to support them.
  const [mine, invites] = await Promise.all([
    listMyClubs(userId),
    clubInvitesAvailable().then((available) => (available ? listClubInvites(club.id) : undefined)),
  ])
  const status = mine.data?.find((each) => each.club.id === club.id)?.status
  // The list covers the club's invitations, so both the user and the status are tested. One that
  // was declined doesn't count.
  const invited = !!invites?.data?.some((each) => each.userId === userId && each.status === 'open')
  return { data: { club, status, invited }, error: null }
}

interface JoinClubProps {
  code: string
  userId: string | undefined
  /** True until the app knows whether a user is signed in, and who it is. */
  loading: boolean
}

function JoinClub({ code, userId, loading }: JoinClubProps) {
  const router = useRouter()
  const navigation = useNavigation()
  const { profile } = useAuth()
  const wayTo = useWayToPage()
  // While the sign-in state is loading there is no key. Reading the page then would treat a
  // signed-in member as a signed-out reader.
  const page = useLoadedPage<JoinPage>(loading ? undefined : code, () => readJoinPage(code, userId))
  const { page: shown, problem, message, busy } = page

  // Null means that no club has the code, and undefined that nothing has been loaded yet. Trying
  // again is offered only for undefined with a problem, since repeating the lookup is no help for
  // an unknown code.
  if (!shown) {
    const text = () => {
      if (shown === null) return tr('No club has the code {code}.', { code: normalizeCode(code) })
      if (problem === undefined) return tr('Loading…')
      return communityErrorText(problem)
    }
    return (
      <Frame>
        <Text tone="muted" accessibilityLiveRegion="polite">
          {text()}
        </Text>
        {shown === undefined && problem !== undefined && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Try again')}
            onPress={() => void page.load()}
          />
        )}
      </Frame>
    )
  }

  const { club, status, invited } = shown
  const { id, name, handle, kind, joinPolicy, description } = club
  // Replaces this page in the history instead of adding to it, so going back from the club doesn't
  // return here.
  const openClub = () => {
    // Don't open the club if the player has left this page in the meantime.
    if (navigation.isFocused()) router.replace({ pathname: '/community/club/[handle]', params: { handle } })
  }
  const join = async () => {
    // Clears the previous outcome first, so that it isn't read as the result of this attempt.
    page.tell(undefined)
    const result = await page.act(() => joinClub(code))
    // Only an active membership opens the club. Any other result, such as a request that has to
    // wait or an error, is put into words, and no result leaves the page as it is.
    if (result?.data?.status === 'active') openClub()
    else if (result) page.tell(clubJoinResultText(result))
  }
  const answer = async (accept: boolean) => {
    // The club opens only if the answer went through and was a yes. After declining, the reader
    // stays here.
    if ((await page.run(() => answerClubInvite(id, accept))) && accept) openClub()
  }
  const joinButton = (title: string, onPress: () => void) => (
    <AccentButton fullWidth title={busy ? tr('Joining…') : title} disabled={busy} onPress={onPress} />
  )

  // The order of the cases matters. Membership comes before the invitation, so a member isn't
  // asked to join again, and the invitation comes before the join policy. For a club with the
  // policy 'invite', an invited player thus gets the Join button, while others get the
  // explanation.
  const wayIn = () => {
    if (!userId)
      return (
        <>
          <AccentButton fullWidth title={tr('Sign In to Join')} {...wayTo('/account')} />
          <Text variant="bodySm" tone="muted">
            {tr('An email code is enough. Come back to this page afterwards.')}
          </Text>
        </>
      )
    if (status === 'active')
      return <AccentButton fullWidth title={tr('You Are a Member. Open the Club')} onPress={openClub} />
    if (status === 'pending')
      return (
        <Text variant="label" tone="warning">
          {tr('YOUR REQUEST IS WAITING FOR AN ADMIN')}
        </Text>
      )
    if (invited)
      return (
        <>
          <Text variant="label" tone="accent">
            {tr('YOU’RE INVITED')}
          </Text>
          {joinButton(tr('Join {name}', { name }), () => void answer(true))}
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Decline')}
            disabled={busy}
            onPress={() => void answer(false)}
          />
        </>
      )
    if (joinPolicy === 'invite') return <Text>{inviteOnlyText(profile)}</Text>
    // The policy 'invite' has been dealt with above. Of the rest, 'open' promises to join at once,
    // and any other policy words the same request as asking.
    return joinButton(
      joinPolicy === 'open' ? tr('Join {name}', { name }) : tr('Ask to Join {name}', { name }),
      () => void join(),
    )
  }
  // The outcome of the reader's own action takes precedence over a loading problem.
  const told = message ?? problem
  return (
    <Frame>
      <Text variant="title">{name}</Text>
      <Text variant="bodySm" tone="muted">
        {`@${handle} · ${tr(CLUB_KIND_LABEL[kind])} · ${tr(JOIN_POLICY_LABEL[joinPolicy])}`}
      </Text>
      {description && <Text>{description}</Text>}
      {wayIn()}
      <AccentButton fullWidth variant="outline" title={tr('See the Club')} onPress={openClub} />
      {told && (
        <Text tone="secondary" accessibilityLiveRegion="polite">
          {told}
        </Text>
      )}
    </Frame>
  )
}

/**
 * Shared by the loading and loaded states, so the header and panel look the same in both.
 */
const Frame = ({ children }: { children: ReactNode }) => (
  <Screen>
    <ScreenHeader title={tr('Join a Club')} />
    <FormPanel accent>{children}</FormPanel>
  </Screen>
)
