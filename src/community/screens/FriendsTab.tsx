/*
 * Shows a signed-in player their friendships and lets them change them, or explains what is needed
 * when there is no user. Friends holds one query for the friends, incoming and outgoing lists, and
 * both its own buttons and AddFriend can have it reloaded. The text about the latest action also
 * lives in Friends, so that changes made in the lists and requests sent from AddFriend report in
 * the same notice. OwnCode loads the player's settings separately and decides from them whether
 * there is a code to show.
 */
import { Fragment, type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { normalizeHandle, profileUrl } from '@/community/handles'
import { playerLabel } from '@/community/labels'
import { PersonNames } from '@/community/PersonNames'
import { PlayerFinder } from '@/community/PlayerFinder'
import type { FriendsOverview, PlayerNames } from '@/community/records'
import type { CommunityResult } from '@/community/service/answers'
import { answerFriend, listFriends, removeFriend, requestFriend } from '@/community/service/friends'
import { getMyProfileExtras } from '@/community/service/profiles'
import { useQuery } from '@/community/useQuery'
import { joinWithColon, tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { SafeQRCode } from '@/ui/QrCode'
import { Text } from '@/ui/Text'
import { useOnReturn } from '@/ui/useOnReturn'
import { useWayToPage } from '@/ui/wayTo'
import { useCommunityGameAdapter } from './game'
import { useBusy } from './useBusy'

interface FriendsTabProps {
  onProblem: (error: string | undefined, retry?: () => void) => void
  onScan: () => void
  /** Called when a request has been answered or a friendship has changed. */
  onAnswered: () => void
}

/** The player's friends, friend requests, and a search for more friends. */
export function FriendsTab(props: FriendsTabProps) {
  const { user } = useAuth()
  // A player can count as signed in while the user is not there yet. That case gets the text about
  // renewing, without the button to the account page.
  const signedIn = useSignedIn()
  if (user) return <Friends {...props} userId={user.id} />
  return (
    <Panel title={tr('Friends')}>
      <View style={styles.rows}>
        <Text variant="bodySm" tone="secondary">
          {signedIn
            ? tr('Renewing your sign-in. This needs a connection.')
            : tr(
                'Friends need an account: sign in, pick a handle, and add people by theirs or by scanning their QR in the app.',
              )}
        </Text>
        {!signedIn && <GoToAccount />}
      </View>
    </Panel>
  )
}

function GoToAccount() {
  const wayTo = useWayToPage()
  return <AccentButton fullWidth variant="outline" title={tr('Go to Account')} {...wayTo('/account')} />
}

/**
 * Lets the lists render as empty before the first answer. Whether an answer has arrived must be
 * read from overview.data, not from these lists.
 */
const NOBODY: FriendsOverview = { friends: [], incoming: [], outgoing: [] }
const nameOf = (player: PlayerNames) => playerLabel(player, tr('A player'))

function Friends({ userId, onProblem, onScan, onAnswered }: FriendsTabProps & { userId: string }) {
  const { SharedListsPanel, FriendListsPanel } = useCommunityGameAdapter()
  const overview = useQuery(userId, () => listFriends(userId), onProblem)
  const { friends, incoming, outgoing } = overview.data ?? NOBODY
  const [message, setMessage] = useState<string>()
  const { isBusy, run } = useBusy()

  /** Changes one friendship, and then reloads the lists. */
  const change = (id: string, work: () => Promise<CommunityResult<unknown>>) =>
    void run(id, async () => {
      // A failed change takes the same path as a successful one: the lists are reloaded and the
      // parent is told either way. Success sets the message to undefined, which clears an older
      // one.
      const { error } = await work()
      setMessage(error ?? undefined)
      overview.reload()
      onAnswered()
    })
  // Ending an existing friendship asks first. Declining a request or cancelling a sent one calls
  // change directly, although cancelling uses the same removeFriend.
  const askToRemove = (id: string, name: string) =>
    confirm({
      title: tr('Remove {name}?', { name }),
      message: tr(
        'You will no longer be friends, and neither of you will be able to pick the other’s shared lists.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Remove'), style: 'destructive', onPress: () => change(id, () => removeFriend(id)) },
      ],
    })
  // The busy check goes by friendship id. Accept and Decline of one request share that id, so both
  // are disabled together while other rows stay usable. The accessibility label adds the player's
  // name, because several rows can carry the same title.
  const button = (id: string, title: string, name: string, onPress: () => void, solid = false) => (
    <AccentButton
      size="sm"
      variant={solid ? 'solid' : 'ghost'}
      title={title}
      accessibilityLabel={joinWithColon(title, name)}
      disabled={isBusy(id)}
      onPress={onPress}
    />
  )

  // The text about having no friends waits for overview.data, so that it does not appear while the
  // lists are still loading. The friendship's id is called friendshipId in the friends list and id
  // in the requests, and removeFriend is given either.
  return (
    <>
      <AddFriend message={message} onMessage={setMessage} onAdded={overview.reload} onScan={onScan} />
      {incoming.length > 0 && (
        <Panel title={tr('Requests')}>
          <View style={styles.rows}>
            {incoming.map(({ id, ...player }) => {
              const name = nameOf(player)
              return (
                <PersonRow key={id} player={player}>
                  {button(id, tr('Accept'), name, () => change(id, () => answerFriend(id, true)), true)}
                  {button(id, tr('Decline'), name, () => change(id, () => answerFriend(id, false)))}
                </PersonRow>
              )
            })}
          </View>
        </Panel>
      )}
      <Panel title={tr('Your Friends')}>
        <View style={styles.rows}>
          {overview.data && !friends.length && (
            <Text variant="bodySm" tone="muted">
              {tr('No friends yet. Add one by handle, or have them scan your QR.')}
            </Text>
          )}
          {friends.map(({ friendshipId: id, ...friend }) => (
            <PersonRow key={id} player={friend}>
              {button(id, tr('Remove'), nameOf(friend), () => askToRemove(id, nameOf(friend)))}
            </PersonRow>
          ))}
          {outgoing.length > 0 && (
            <Labelled tone="muted" label={tr('SENT')}>
              {outgoing.map(({ id, ...player }) => (
                <PersonRow key={id} player={player}>
                  <Text variant="label" tone="muted">
                    {tr('WAITING')}
                  </Text>
                  {button(id, tr('Cancel'), nameOf(player), () => change(id, () => removeFriend(id)))}
                </PersonRow>
              ))}
            </Labelled>
          )}
        </View>
      </Panel>
      {/*
       * These panels are hidden while offline. The key remounts them once the error is gone, so that they check again
       * whether they are available.
       */}
      <Fragment key={overview.error}>
        <SharedListsPanel userId={userId} onProblem={onProblem} />
        <FriendListsPanel userId={userId} friends={friends} onProblem={onProblem} />
      </Fragment>
      <OwnCode userId={userId} />
    </>
  )
}

/** A row with a player's names, followed by buttons such as "Accept" or "Remove". */
const PersonRow = ({ player, children }: { player: PlayerNames; children: ReactNode }) => (
  <View style={styles.person}>
    <PersonNames player={player} />
    {children}
  </View>
)

interface AddFriendProps {
  /** Message about the last request or answer. */
  message: string | undefined
  onMessage: (message: string | undefined) => void
  onAdded: () => void
  onScan: () => void
}

function AddFriend({ message, onMessage, onAdded, onScan }: AddFriendProps) {
  const { accent } = useFactionTheme().faction
  // Used to drop the player's own entry from the search results, so that they cannot pick
  // themselves there.
  const ownHandle = useAuth().profile?.username
  const [text, setText] = useState('')
  // Separate from the busy state in Friends, so a request on its way does not lock the buttons in
  // the lists. The one key 'request' covers typed handles and picked players alike.
  const { isBusy, run } = useBusy()

  const send = (to: string) =>
    void run('request', async () => {
      // Normalized once, so that the handle sent to the service and the one named in the message
      // are the same.
      const asked = normalizeHandle(to)
      const { data, error } = await requestFriend(asked)
      // On failure the typed text stays for the player to correct, and the lists are not reloaded.
      // The check also narrows the result, so that data can be read below.
      if (error !== null) {
        onMessage(error)
        return
      }
      // A request can lead to a friendship at once, with no answer to wait for. The service
      // reports that as 'accepted'.
      onMessage(
        data.status === 'accepted'
          ? tr('You and @{handle} are friends now.', { handle: asked })
          : tr('Request sent to @{handle}.', { handle: asked }),
      )
      setText('')
      onAdded()
    })
  return (
    <Panel title={tr('Add a Friend')}>
      <View style={styles.rows}>
        <PlayerFinder
          text={text}
          onChangeText={setText}
          send={{ title: tr('Add'), onPress: () => send(text) }}
          restMs={0}
          among={(players) => players.filter(({ username }) => username !== ownHandle)}
          busy={isBusy('request')}
          onPick={({ username }) => send(username)}
        />
        <Notice variant="bodySm" tone="secondary" text={message} />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Scan a Friend’s QR Code')}
          left={<Icon name="qr" size={18} color={accent} />}
          onPress={onScan}
        />
      </View>
    </Panel>
  )
}

/** The player's own QR code, for a friend to scan. */
function OwnCode({ userId }: { userId: string }) {
  const { profile } = useAuth()
  const extras = useQuery(userId, () => getMyProfileExtras(userId))
  // When the player returns to this page, reload the profile's settings: they may have been changed on the account
  // page.
  useOnReturn(extras.reload)
  // Must stay above the early returns below, since React needs the same hooks in the same order on
  // each render.
  const [shown, setShown] = useState(false)
  // Show nothing until it is known whether the player has a username, and whether others can find them by it.
  if (!profile || (!extras.data && !extras.error)) return null
  const { username } = profile
  // The code is withheld on an explicit false. If the settings could not be loaded, the comparison
  // fails and the panel is shown.
  if (username && extras.data?.discoverable === false)
    return (
      <Text variant="bodySm" tone="muted">
        {tr(
          'You have no friend code while other players can’t find you by your handle. You can change that on your account page.',
        )}
      </Text>
    )
  // Without a username there is nothing to encode, so the panel leads to the account page instead.
  // With one, the code stays hidden until the player asks for it.
  return (
    <Panel title={tr('Your QR')} headerRight={username ? `@${username}` : undefined}>
      <View style={styles.rows}>
        <Text variant="bodySm" tone="muted">
          {username
            ? tr('A friend scans this in the app, or types the handle, and the request lands on your phone.')
            : tr('Pick a username on your account page and this becomes your friend code.')}
        </Text>
        {username ? (
          <AccentButton
            fullWidth
            variant="outline"
            title={shown ? tr('Hide My Code') : tr('Show My Code')}
            onPress={singleTap(() => setShown(!shown))}
          />
        ) : (
          <GoToAccount />
        )}
        {username && shown && (
          <View style={styles.code}>
            <SafeQRCode value={profileUrl(username)} tooLong={`@${username}`} />
          </View>
        )}
      </View>
    </Panel>
  )
}

/**
 * The QR code sits on a fixed white instead of a theme colour, because scanners need a light
 * margin around the dark modules.
 */
const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  person: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  code: {
    alignSelf: 'center',
    padding: Spacing.two,
    borderRadius: Radius.sm,
    backgroundColor: '#FFFFFF',
    borderColor: Palette.lineStrong,
  },
}))
