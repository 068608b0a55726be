/*
 * Renders the panel where a signed-in player gets, adjusts, sends and ends a link to the
 * collection. The user's share sits in local state with three meanings: undefined while nothing is
 * known, null when there is no link, and an object when there is one; most of the rendering
 * branches on these. Creating and stopping wait for the service before the state changes, whereas
 * a new scope or choice of shelves shows first and is undone on failure. The shelf chips come from
 * the local collection, but which of them are on comes from the share.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { isUnanswered, messageOf } from '@/backend/errors'
import { tr, trk } from '@/i18n/tr'
import { onNetworkReturn } from '@/platform/network'
import { webService } from '@/platform/webService'
import { onForeground } from '@/sync/times'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { confirm } from '@/ui/confirm'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { shareMessage } from '@/ui/shareMessage'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'
import { factionTheme, factionTitle } from './factionNames'
import { liveEntries, wishEntries } from './queries'
import { type Collection, type CollectionEntry, shelfFaction, shelfTitle } from './records'
import {
  type CollectionShare,
  createShare,
  getMyShare,
  revokeShare,
  SHARE_SCOPES,
  type ShareScope,
  type ShelfChoice,
  setShareScope,
  setShareShelves,
  sharedCollectionUrl,
  showsOwned,
  showsWishlist,
  withShelfToggled,
} from './sharing'

/** Lets the player share a link to the collection. */
export function CollectionSharePanel() {
  const { user } = useAuth()
  const signedIn = useSignedIn()
  // Without a web service, a link would have no page to open.
  if (!webService) return null
  // The key remounts the panel when the user changes, so that the link, the open choice and the
  // message of one account can't carry over to the next.
  if (user) return <OwnShare key={user.id} userId={user.id} />
  // Signed in, but without a user object: asking the player to sign in would be wrong, and without
  // an id no link can be looked up.
  if (signedIn) return null
  return (
    <Panel title={tr('Share your collection')}>
      <Text variant="bodySm" tone="muted">
        {tr('Sign in to get a link for friends to see what models you have and what you still want.')}
      </Text>
    </Panel>
  )
}

/** The user's link; undefined until it is known whether there is one. */
function useMyShare(userId: string) {
  // Null is an answer too: the service was asked and there is no link. Only undefined means that
  // the answer is still awaited.
  const [share, setShare] = useState<CollectionShare | null>()
  const isKnown = share !== undefined
  usePageEffect(() => {
    if (isKnown) return
    // Reads can overlap, for example when the network returns during a slow request. The first
    // answer makes `isKnown` true, which ends this effect and sets the flag, so a slower reply is
    // dropped instead of overwriting a change made since.
    let gone = false
    const read = async () => {
      const found = await getMyShare(userId)
      // If the request fails, the panel stays hidden: creating a link could end one that exists already.
      if (!gone && found !== undefined) setShare(found)
    }
    void read()
    // A failed read isn't repeated on a timer; the next try comes when the network returns or the
    // app is in the foreground again. Both calls return a function that ends the subscription,
    // which the cleanup needs.
    const ends = [onNetworkReturn(() => void read()), onForeground(() => void read())]
    return () => {
      gone = true
      for (const end of ends) end()
    }
  }, [userId, isKnown])
  // Keeps the tuple type, so that the caller's destructured value and setter each have their own
  // type rather than a union of both.
  return [share, setShare] as const
}

/**
 * Holds the link's state and all actions on it. `choosing` matters only while there is no link,
 * and `busy` disables the header button and the scope rows while a link is being created or ended.
 */
function OwnShare({ userId }: { userId: string }) {
  const { accent } = useFactionTheme().faction
  const [share, setShare] = useMyShare(userId)
  const [choosing, setChoosing] = useState(false)
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  // Must stay below the hooks: returning earlier would change their number once the share is
  // known, which React doesn't allow.
  if (share === undefined) return null

  /** Shows the service's own message if it has answered, and `otherwise` if not. */
  const fail = (otherwise: string) => (error: unknown) =>
    setProblem(isUnanswered(error) ? tr(otherwise) : messageOf(error))
  const create = async (scope: ShareScope) => {
    setBusy(true)
    setProblem('')
    // The failure handler is the second argument of `then`, so the await ends normally after a
    // refusal too and `busy` is cleared on the next line.
    await createShare(userId, scope).then(setShare, fail(trk('Could not create that link right now.')))
    setBusy(false)
  }
  const stop = async () => {
    setBusy(true)
    // Runs only if the service has confirmed the end. Until then the link stays on screen, because
    // it may still work.
    const ended = () => {
      setShare(null)
      // Creating a link leaves `choosing` true, hidden behind the link. Without this reset, the
      // scope choice would reopen as soon as sharing stops.
      setChoosing(false)
    }
    await revokeShare(userId).then(ended, fail(trk('Could not stop sharing right now.')))
    setBusy(false)
  }
  /** Shows the change at once, and reverts it if the service refuses. */
  const change = (fields: Partial<CollectionShare>, send: () => Promise<void>) => {
    if (!share) return
    // Only the given fields are replaced: a new scope leaves both choices of shelves as they were.
    setShare({ ...share, ...fields })
    send().catch((error) => {
      // The closure still holds the share from before the change, so setting it again takes the
      // change off the screen.
      setShare(share)
      fail(trk('Could not change that right now.'))(error)
    })
  }
  const askToStop = () =>
    confirm({
      title: tr('Stop sharing?'),
      message: tr(
        'The link stops working straight away, so anyone you sent it to will see nothing. You can make a new one later, but it will be a different link.',
      ),
      buttons: [
        { text: tr('Keep sharing'), style: 'cancel' },
        { text: tr('Stop sharing'), style: 'destructive', onPress: () => void stop() },
      ],
    })
  // Tests the share first, in step with the button's `onPress`: with a link it asks to stop,
  // without one it opens or closes the scope choice.
  const action = share ? tr('STOP SHARING') : choosing ? tr('NOT NOW') : tr('GET A LINK')
  return (
    <Panel
      accent={share !== null}
      title={share ? tr('Sharing') : tr('Share your collection')}
      headerRight={
        <LinkButton
          small
          label={action}
          disabled={busy}
          onPress={share ? askToStop : () => setChoosing(!choosing)}
        />
      }
    >
      {(share || choosing || problem) && (
        <View style={styles.column}>
          {!share && choosing && <ScopeChoice disabled={busy} onChoose={(scope) => void create(scope)} />}
          {share && (
            <>
              <ChoiceRow onPress={() => void shareMessage(sharedCollectionUrl(share.token)).catch(() => {})}>
                <Text variant="caption" tone="secondary" numberOfLines={1} style={styles.grow}>
                  {sharedCollectionUrl(share.token)}
                </Text>
                <Text variant="label" tone="accent">
                  {tr('SEND LINK')}
                </Text>
                <Icon name="share" size={14} color={accent} />
              </ChoiceRow>
              <Labelled tone="muted" label={tr('This link shows')}>
                <View style={styles.chips}>
                  {SHARE_SCOPES.map(({ scope, label }) => (
                    <Chip
                      key={scope}
                      small
                      role="radio"
                      label={tr(label).toUpperCase()}
                      on={scope === share.scope}
                      onPress={() =>
                        scope !== share.scope && change({ scope }, () => setShareScope(userId, scope))
                      }
                    />
                  ))}
                </View>
              </Labelled>
              {showsOwned(share.scope) && (
                <ShelfFilter
                  label={tr('Shelves it shows')}
                  select={liveEntries}
                  chosen={share.ownedFactions}
                  onChoose={(ownedFactions) =>
                    change({ ownedFactions }, () => setShareShelves(userId, 'owned', ownedFactions))
                  }
                />
              )}
              {showsWishlist(share.scope) && (
                <ShelfFilter
                  label={tr('Wishlist it shows')}
                  select={wishEntries}
                  chosen={share.wishFactions}
                  onChoose={(wishFactions) =>
                    change({ wishFactions }, () => setShareShelves(userId, 'wish', wishFactions))
                  }
                />
              )}
            </>
          )}
          {problem !== '' && (
            <Text variant="bodySm" tone="warning" accessibilityLiveRegion="polite">
              {problem}
            </Text>
          )}
        </View>
      )}
    </Panel>
  )
}

/**
 * Offers one row for each scope. A press creates the link at once, without a further question, so
 * the text above the rows has to say what the link does.
 */
const ScopeChoice = ({
  disabled,
  onChoose,
}: {
  /**
   * True while a request runs, so that a second press doesn't create another link.
   */
  disabled: boolean
  onChoose: (scope: ShareScope) => void
}) => (
  <>
    <Text variant="bodySm" tone="muted">
      {tr(
        'A page anyone with the link can open. It stays current as you add models, and you can stop sharing at any time. Choose what it shows:',
      )}
    </Text>
    {SHARE_SCOPES.map(({ scope, label, blurb, icon }) => (
      <ChoiceRow key={scope} disabled={disabled} onPress={() => onChoose(scope)}>
        <Icon name={icon} size={18} />
        <View style={styles.grow}>
          <Text variant="subheading">{tr(label)}</Text>
          <Text variant="caption" tone="muted">
            {tr(blurb)}
          </Text>
        </View>
      </ChoiceRow>
    ))}
  </>
)

interface ShelfFilterProps {
  label: string
  /** Returns the entries whose shelves can be chosen. */
  select: (collection: Collection) => readonly CollectionEntry[]
  /**
   * Null stands for all shelves; an array names the ones that are shown.
   */
  chosen: ShelfChoice
  onChoose: (chosen: ShelfChoice) => void
}

/**
 * Offers a chip for each shelf that holds at least one selected entry. With `chosen` null, all
 * chips are on; with `['orks']`, only that of orks is. The toggle also gets the full list of
 * shelves, because null names none from which one could be taken away.
 */
function ShelfFilter({ label, select, chosen, onChoose }: ShelfFilterProps) {
  const collection = useCollection((state) => state.collection)
  const titleOf = (shelf: string) => shelfTitle(collection, shelf, factionTitle)
  // The set removes repeats: entries on orks, necrons and orks give two chips. Sorting goes by the
  // displayed titles, since the order of the ids would look random to the player.
  const shelves = [...new Set(select(collection).map((entry) => entry.factionId))].sort((a, b) =>
    titleOf(a).localeCompare(titleOf(b)),
  )
  if (!shelves.length) return null
  return (
    <Labelled tone="muted" label={label}>
      <View style={styles.chips}>
        <Chip small on={chosen === null} label={tr('ALL SHELVES')} onPress={() => onChoose(null)} />
        {shelves.map((shelf) => {
          // Themes belong to factions, not shelves, so the faction is taken from the shelf's id
          // first. Without a theme, the chip gets no accent.
          const colour = factionTheme(shelfFaction(shelf))?.accent
          return (
            <Chip
              key={shelf}
              small
              on={chosen?.includes(shelf) ?? true}
              accent={colour && accentOnPage(colour)}
              label={titleOf(shelf).toUpperCase()}
              onPress={() => onChoose(withShelfToggled(chosen, shelves, shelf))}
            />
          )
        })}
      </View>
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  grow: { flex: 1, minWidth: 0 },
}))
