/*
 * Shows a club's description, links, venues and join code, followed by the actions open to the
 * reader. The parts take the club, the reader's standing and the page from useClub instead of
 * props, and AboutTab picks the parts by that standing. Suggestions have two sides fed by the same
 * requests: those who run the club see them all listed, while others see their own. Leaving goes
 * through page.run, but deleting has its own path because the page has no club to show afterwards.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { webLink } from '@/basics/webLink'
import { clubJoinUrl } from '@/community/handles'
import { deleteClub } from '@/community/service/clubs'
import { leaveClub } from '@/community/service/members'
import { useLeaveDeletedPage } from '@/community/useLeaveDeletedPage'
import { tr, trc } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { openLink } from '@/platform/openLink'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { SafeQRCode } from '@/ui/QrCode'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { EditButton } from './EditSheet'
import { ChangeHandleButton } from './HandleSheet'
import { RenameButton } from './RenameSheet'
import { SuggestChange, SuggestedChanges } from './Suggestions'
import { useClub } from './useClub'
import { VenuesPanel } from './VenuesPanel'

export function AboutTab() {
  // An owner gets the button to delete and never the one to leave. Members who don't own the club
  // get the opposite.
  const { requests, runs, owns, belongs, administers, page } = useClub()
  return (
    <>
      {runs && administers && <SuggestedChanges requests={requests} page={page} />}
      <AboutPanel />
      <VenuesPanel />
      {belongs && <JoinCodePanel />}
      {runs && <EditButton />}
      {runs && <RenameButton />}
      {owns && administers && <ChangeHandleButton />}
      {belongs && !owns && <LeaveButton />}
      {owns && <DeleteButton />}
      {owns && administers && (
        <Text variant="caption" tone="muted" style={styles.centred}>
          {tr('To leave, hand the club to one of its admins first, from Members.')}
        </Text>
      )}
    </>
  )
}

function AboutPanel() {
  const { club, userId, runs, administers, requests, page } = useClub()
  const { description, website, discord } = club
  // An address for which webLink gives nothing is dropped here, which is what allows the assertion
  // on address further down. With neither link left, the whole row of chips is omitted.
  const links = [
    { label: tr('WEBSITE ↗'), address: webLink(website) },
    { label: 'DISCORD ↗', address: webLink(discord) },
  ].filter(({ address }) => address)
  // A signed-in reader who does not run the club can suggest a change. The first request they
  // wrote themselves is passed as mine, so that the form can show that it is waiting.
  return (
    <FormPanel title={trc('club', 'About')}>
      <Text tone={description ? 'primary' : 'muted'}>
        {description ?? tr('The club has not written anything yet.')}
      </Text>
      {links.length > 0 && (
        <View style={rowStyles.pills}>
          {links.map(({ label, address }) => (
            <Chip key={label} small on={false} label={label} onPress={() => void openLink(address!)} />
          ))}
        </View>
      )}
      {userId && !runs && administers && (
        <SuggestChange
          target={{ clubId: club.id }}
          mine={requests.find(({ authorId }) => authorId === userId)}
          page={page}
          eyebrow={tr('CLUB')}
          caption={tr(
            'The club’s admins see it and can update the page. Say what is wrong or missing: a new meeting night, a moved address, a broken link.',
          )}
          waiting={tr('You suggested a change. The club’s admins have it.')}
        />
      )}
    </FormPanel>
  )
}

/** Shows the club's join code, with a QR code that the club can print for visitors. */
function JoinCodePanel() {
  const { joinCode, joinPolicy } = useClub().club
  // Keep this above the return for a missing code, so that the order of hooks stays the same when
  // a code appears or goes.
  const [shown, setShown] = useState(false)
  if (!joinCode) return null
  // The text follows the join policy. For 'invite' it says that scanning merely finds the club.
  // For 'approval' the placeholder {v} adds the condition to the end of the sentence, and for
  // other policies it is empty. The code itself is in the header even while the QR code is hidden.
  return (
    <FormPanel title={tr('Join QR')} headerRight={joinCode}>
      <Text variant="bodySm" tone="muted">
        {joinPolicy === 'invite'
          ? tr(
              'Print it for the counter or the club board. A walk-in scans it to find the club; invite them from Members to let them in.',
            )
          : tr(
              'Print it for the counter or the club board. A walk-in scans it with the Quorvel app, or types the code on the Community page, and is in{v}.',
              { v: joinPolicy === 'approval' ? tr(' once an admin lets them') : '' },
            )}
      </Text>
      <AccentButton
        fullWidth
        variant="outline"
        title={shown ? tr('Hide the Code') : tr('Show the Code')}
        onPress={singleTap(() => setShown(!shown))}
      />
      {shown && (
        <View style={styles.code}>
          <View style={styles.qr}>
            <SafeQRCode value={clubJoinUrl(joinCode)} size={220} tooLong={joinCode} />
          </View>
          <Text variant="statLg" selectable style={styles.letters}>
            {joinCode}
          </Text>
        </View>
      )}
    </FormPanel>
  )
}

function LeaveButton() {
  const { club, userId, page } = useClub()
  const leave = () =>
    confirm({
      title: tr('Leave {name}?', { name: club.name }),
      message:
        club.joinPolicy === 'invite'
          ? tr('You can come back if an admin invites you again.')
          : tr('You can join again with the club’s code.'),
      buttons: [
        {
          text: tr('Leave'),
          style: 'destructive',
          // The user id can be asserted because AboutTab shows this button just to readers who
          // belong to the club.
          onPress: () => void page.run(() => leaveClub(club.id, userId!)),
        },
        { text: tr('Cancel'), style: 'cancel' },
      ],
    })
  return (
    <AccentButton
      fullWidth
      variant="ghost"
      accentColor={Palette.danger}
      title={tr('Leave the Club')}
      disabled={page.busy}
      onPress={leave}
    />
  )
}

/**
 * Unlike LeaveButton, this does not use page.run or wait for page.busy.
 */
function DeleteButton() {
  const { club, page } = useClub()
  // Prepared during rendering because it is a hook. The function it returns is called later, once
  // the deletion has succeeded.
  const leave = useLeaveDeletedPage('/community', page.load)
  // The page is left only after the service has confirmed the deletion. On an error the club still
  // exists, so the reader stays and the page tells them the problem.
  const remove = async () => {
    const { error } = await deleteClub(club.id)
    if (error === null) leave()
    else page.tell(error)
  }
  const ask = () =>
    confirm({
      eyebrow: tr('DELETE THE CLUB'),
      title: tr('Delete {name}?', { name: club.name }),
      message: tr(
        'The club, its member list, its house armies and the games shared with its members are removed for everyone. Its venues and the events it hosted stay, and so do every member’s own lists and battles. This cannot be undone.',
      ),
      buttons: [
        { text: tr('Delete the Club'), style: 'destructive', onPress: () => void remove() },
        { text: tr('Cancel'), style: 'cancel' },
      ],
    })
  return (
    <AccentButton
      fullWidth
      variant="ghost"
      accentColor={Palette.danger}
      title={tr('Delete the Club')}
      onPress={ask}
    />
  )
}

/**
 * The QR code has a white background of its own, so that it can be scanned in a dark theme too.
 * The wide letter spacing makes the join code easier to read out and type.
 */
const styles = themedSheet(() => ({
  centred: { textAlign: 'center' },
  code: { alignItems: 'center', gap: Spacing.two },
  qr: { padding: Spacing.two, borderRadius: Radius.sm, backgroundColor: '#FFFFFF' },
  letters: { letterSpacing: 6 },
}))
