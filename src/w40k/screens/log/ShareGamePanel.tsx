/*
 * Lets a signed-in player put one logged game on the community feed, change who sees it, or take
 * it off again. Loading and editing are separate: Share fetches what the form needs and shows
 * progress or an error with a retry, and ShareForm mounts once that data is there. The form copies
 * the loaded share and choice into its own state and updates them after each successful request,
 * without loading again. Both loading and sending wait for a pending automatic share of the same
 * game first.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { isBackendMissing } from '@/backend/errors'
import type { Audience, Club, MyShare } from '@/community/records'
import { listMyClubs } from '@/community/service/clubs'
import { listMyShares, shareGame, unshareGame } from '@/community/service/feed'
import { getMyProfileExtras } from '@/community/service/profiles'
import { useQuery } from '@/community/useQuery'
import { tr, trc } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import type { BattleRecord } from '@/w40k/battle/records'
import { pendingAutoShare } from '@/w40k/battle/report/autoShare'
import { gamePayloadFor } from '@/w40k/battle/report/sharedGame'

/** Shares a logged game on the community's feed, or removes it from there. */
export function ShareGamePanel({ battle }: { battle: BattleRecord }) {
  // The key joins user and game, so switching either one remounts Share and drops the form's
  // choice, message and share. Without it, a choice made for one game could be sent for the next.
  const userId = useAuth().user?.id
  return userId ? <Share key={`${userId} ${battle.id}`} userId={userId} battle={battle} /> : null
}

/**
 * Sets the order of the audience chips.
 */
const AUDIENCES: readonly Audience[] = ['friends', 'club', 'public']

const audienceLabel = (audience: Audience): string => {
  if (audience === 'friends') return tr('FRIENDS')
  return audience === 'club' ? tr('A CLUB') : tr('EVERYONE')
}

function sharedLabel({ visibility }: MyShare): string {
  if (visibility === 'public') return tr('Shared with everyone')
  return visibility === 'club' ? tr('Shared with a club') : tr('Shared with friends')
}

/** Who can see the shared game, and the club whose name it shows. */
type Choice = Pick<MyShare, 'visibility' | 'clubId'>

/**
 * What ShareForm starts from. A missing share means that the game isn't on the feed, and first is
 * the choice selected when the form opens.
 */
interface Known {
  share?: MyShare
  clubs: Club[]
  first: Choice
}

/** Loads everything that decides what the panel offers: the player's shares, clubs and profile. */
async function read(userId: string, gameKey: string) {
  // Must come before the lists are fetched, so that a share still being made automatically can
  // show up in them.
  await pendingAutoShare(gameKey)
  const [shares, clubs, profile] = await Promise.all([
    listMyShares(userId),
    listMyClubs(userId),
    getMyProfileExtras(userId),
  ])
  // Only a failed list of shares fails the whole read, since without it the form couldn't tell
  // sharing from updating. Failed clubs count as no clubs, and a failed profile counts as 'none'.
  if (shares.error !== null) return shares
  const share = shares.data.get(gameKey)
  const usual = profile.data?.shareGames ?? 'none'
  const active = clubs.data?.filter(({ status }) => status === 'active') ?? []
  // An existing share takes precedence over the profile's setting. Without a share, 'public' in
  // the profile preselects 'public', while 'none' preselects 'friends', because the form has no
  // chip for sharing with nobody. Preselecting sends nothing: that takes a press.
  const data: Known = {
    share,
    clubs: active.map(({ club }) => club),
    first: share ?? { visibility: usual === 'none' ? 'friends' : usual },
  }
  return { data, error: null }
}

function Share({ userId, battle }: { userId: string; battle: BattleRecord }) {
  const { data: known, error, reload } = useQuery(battle.id, () => read(userId, battle.id))
  // Without a backend there is nothing to share to or retry, so the panel disappears instead of
  // showing the error.
  if (isBackendMissing(error)) return null
  if (known) return <ShareForm battle={battle} known={known} />
  return (
    <Panel title={tr('Share to Community')}>
      <View style={styles.rows}>
        <Text variant="bodySm" tone="muted">
          {error ?? tr('Loading…')}
        </Text>
        {error && <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={reload} />}
      </View>
    </Panel>
  )
}

function ShareForm({ battle, known }: { battle: BattleRecord; known: Known }) {
  const wayTo = useWayToPage()
  const { clubs } = known
  // These states read known only when the form mounts. Later changes come from the handlers below,
  // so a new known prop alone wouldn't alter them.
  const [share, setShare] = useState(known.share)
  const [{ visibility, clubId }, choose] = useState<Choice>(known.first)
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<string>()

  // Runs one request with the buttons disabled. The work resolves to the text shown below them,
  // for failure as well as success, and the old message is cleared first so that it can't pass for
  // the new result.
  const during = async (work: () => Promise<string>) => {
    setBusy(true)
    setMessage(undefined)
    setMessage(await work())
    setBusy(false)
  }
  // Serves both the first share and an update, which differ only in the button's label. A club id
  // is sent for 'friends' and 'public' too, where it is the optional banner.
  const send = () =>
    during(async () => {
      const { id: gameKey, venueId, eventId } = battle
      await pendingAutoShare(gameKey)
      const payload = gamePayloadFor(battle)
      const { data, error } = await shareGame({ gameKey, visibility, payload, clubId, venueId, eventId })
      if (error !== null) return error
      // Reached only on success, so a failed update leaves the earlier share, its header label and
      // the Unshare button in place.
      setShare(data)
      return tr('Shared.')
    })
  // Clears the share but keeps the chosen audience and club, so the game can be shared again with
  // the same choice.
  const takeBack = ({ id }: MyShare) =>
    during(async () => {
      const { error } = await unshareGame(id)
      if (error !== null) return error
      setShare(undefined)
      return tr('Taken off the feed.')
    })

  // Makes the club mandatory: the NONE chip goes away and sending stays disabled without a club
  // id. If the profile preselects 'club', for example, no club is chosen yet and the player has to
  // press one first.
  const forClub = visibility === 'club'
  // Choosing another audience keeps the chosen club, unless the player has left it.
  const stillMine = clubs.some(({ id }) => id === clubId)
  const sendLabel = share ? tr('Update the Card') : tr('Share')
  return (
    <Panel title={tr('Share to Community')} headerRight={share && sharedLabel(share)}>
      <View style={styles.rows}>
        <Text variant="caption" tone="muted">
          {tr(
            'Puts this game on the feed: its card shows both armies, the score, the mission and the date, and opening it shows the rounds, the secondaries and the full report. Never the lists themselves. Off until you press it.',
          )}
        </Text>
        <View style={styles.chips}>
          {AUDIENCES.map((audience) => (
            <Chip
              key={audience}
              small
              role="radio"
              label={audienceLabel(audience)}
              on={audience === visibility}
              disabled={audience === 'club' && !clubs.length}
              onPress={() => choose({ visibility: audience, clubId: stillMine ? clubId : undefined })}
            />
          ))}
        </View>
        {clubs.length > 0 && (
          <Labelled
            tone="muted"
            label={forClub ? tr('WHICH CLUB') : tr('ALSO UNDER A CLUB’S BANNER (OPTIONAL)')}
          >
            <View style={styles.chips}>
              {!forClub && (
                <Chip
                  small
                  role="radio"
                  label={trc('club', 'NONE')}
                  on={!clubId}
                  onPress={() => choose({ visibility })}
                />
              )}
              {clubs.map(({ id, name }) => (
                <Chip
                  key={id}
                  small
                  role="radio"
                  label={name.toUpperCase()}
                  on={id === clubId}
                  onPress={() => choose({ visibility, clubId: id })}
                />
              ))}
            </View>
          </Labelled>
        )}
        <View style={styles.buttons}>
          <AccentButton
            title={busy ? tr('Sharing…') : sendLabel}
            disabled={busy || (forClub && !clubId)}
            onPress={() => void send()}
            style={styles.button}
          />
          {share && (
            <AccentButton
              variant="outline"
              title={tr('Unshare')}
              disabled={busy}
              onPress={() => void takeBack(share)}
              style={styles.button}
            />
          )}
        </View>
        {message && (
          <Text variant="caption" accessibilityLiveRegion="polite">
            {message}
          </Text>
        )}
        {!clubs.length && (
          <LinkButton
            align="flex-start"
            label={tr('Join a club in the Community to share under its banner.')}
            {...wayTo('/community')}
          />
        )}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  buttons: { flexDirection: 'row', gap: Spacing.two },
  button: { flex: 1 },
}))
