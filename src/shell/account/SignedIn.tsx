/*
 * The account page of a signed-in player: names, community profile, photo sync, language,
 * password, signing out and deletion. The two names are edited in local state and compared with
 * filled, which remembers what the fields last received, to decide what a refresh may overwrite
 * and what a save sends. Signing out and deleting both ask first and then hand their outcome to
 * the parent through onLeft. Each action has its own busy flag, so one running doesn't disable the
 * buttons of the others.
 */
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { backend } from '@/backend/client'
import { accountProblem } from '@/backend/errors'
import { clubAdminsAvailable } from '@/community/service/lookups'
import { tr } from '@/i18n/tr'
import { PhotoSyncPanel } from '@/photos/PhotoSyncPanel'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { LanguagePanel } from '@/ui/LanguagePanel'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { CommunityProfilePanel } from './CommunityProfilePanel'
import { confirmSignOut } from './confirmSignOut'
import { CentredCaption, Form } from './controls'
import { entriesFollowName } from './displayName'
import type { SignOutOutcome } from './SignedOut'

const MAX_USERNAME = 24
const MAX_DISPLAY_NAME = 40

interface SignedInProps {
  onChangePassword: () => void
  /**
   * Undefined after an ordinary sign-out, "unsent" if signOut returned a falsy result, and
   * "deleted" after the account was removed.
   */
  onLeft: (left: SignOutOutcome | undefined) => void
}

export function SignedIn({ onChangePassword, onLeft }: SignedInProps) {
  const { user, profile, refreshProfile, signOut, deleteAccount } = useAuth()
  // Both names start as empty strings if the profile isn't there yet; the effect below fills them
  // in when it arrives.
  const [username, setUsername] = useState(profile?.username ?? '')
  const [displayName, setDisplayName] = useState(profile?.displayName ?? '')
  const [saving, setSaving] = useState(false)
  const [leaving, setLeaving] = useState(false)
  const [deleting, setDeleting] = useState(false)
  // The error of a failed deletion, kept apart from notice so that it shows beside the delete
  // button and not in the profile form.
  const [undeleted, setUndeleted] = useState<string>()
  const [notice, setNotice] = useState<{ text?: string; success?: boolean }>({})
  // False until the lookup answers, so the delete dialog states the harsher outcome for clubs
  // until it is known that they can pass on.
  const [clubsPassOn, setClubsPassOn] = useState(false)
  usePageEffect(() => void clubAdminsAvailable().then(setClubsPassOn), [])

  // The names as the fields last received them from the profile or as last saved. It is a ref
  // because changing it needs no render, and because saveProfile must see the latest value.
  const filled = useRef({ username, displayName })
  // The stored names may arrive while the player types: keep what was typed.
  usePageEffect(() => {
    // Taken out before filled is overwritten: the updater functions below may run later, when
    // filled.current already holds the new names.
    const before = filled.current
    const next = { username: profile?.username ?? '', displayName: profile?.displayName ?? '' }
    filled.current = next
    // A field still equal to its earlier value is untouched and follows the profile. With ""
    // before and "ann" stored, an empty field becomes "ann", but one where the player has typed
    // "bo" stays "bo".
    setUsername((text) => (text === before.username ? next.username : text))
    setDisplayName((text) => (text === before.displayName ? next.displayName : text))
  }, [profile])

  // Destructuring takes the first character of the trimmed text, so " Bo" gives "B". The default
  // covers a name made only of spaces, which trims to nothing.
  const [initial = '?'] = (displayName || username || user?.email || '?').trim()

  /** Sends only names that were edited: the others may not have been read yet, or have been changed elsewhere. */
  async function saveProfile(userId: string): Promise<{ text?: string; success?: boolean }> {
    const shown = filled.current
    // Spreading false adds no key, so an unedited name is left out of the row entirely. A name
    // that was cleared is sent as null: if only the display name went from "Ann" to "", the row is
    // the id and display_name null.
    const row = {
      id: userId,
      ...(username !== shown.username && { username: username.trim() || null }),
      ...(displayName !== shown.displayName && { display_name: displayName.trim() || null }),
    }
    const { data, error } = await backend
      .from('my_profile')
      .upsert(row, { onConflict: 'id' })
      .select('username, display_name')
      .single()
    if (error) return { text: accountProblem(error) }
    // Remembers the text as typed, not as trimmed, and does so before the refresh. If " Ann" was
    // saved as "Ann", the field still equals filled when the profile comes back, so the effect
    // replaces it with the stored form. Text typed during the save differs and is kept.
    filled.current = { username, displayName }
    void refreshProfile()
    // Uses the names the server returned, display name first, then username. Neither this call nor
    // the refresh is awaited, so the success notice doesn't wait for them.
    void entriesFollowName(userId, data.display_name ?? data.username ?? '')
    return { text: tr('Profile saved.'), success: true }
  }

  async function save() {
    if (!user) return
    setSaving(true)
    setNotice({})
    // Errors come in two ways: saveProfile returns those that the response carries, and the catch
    // handles those that are thrown. Either way the saving flag is cleared and a notice is shown.
    const result = await saveProfile(user.id).catch((error) => ({ text: accountProblem(error) }))
    setSaving(false)
    setNotice(result)
  }

  // The flag is set before the question, so the button can't open a second dialog. It is reset
  // only if the player declines; after a sign-out it stays set while onLeft passes control to the
  // parent.
  async function leave() {
    setLeaving(true)
    if (await confirmSignOut()) onLeft((await signOut()) ? undefined : 'unsent')
    else setLeaving(false)
  }

  // Runs only from the destructive button of the dialog. An earlier error is cleared first, and a
  // new one keeps the player on this page with the account still signed in here.
  async function remove() {
    setUndeleted(undefined)
    setDeleting(true)
    const { error } = await deleteAccount()
    setDeleting(false)
    if (error) setUndeleted(error)
    else onLeft('deleted')
  }

  function askToRemove() {
    const consequences = tr(
      'This permanently deletes your account, profile, and cloud-synced lists. This can’t be undone. Lists saved on this device stay until you remove them.',
    )
    // Which sentence about clubs is true depends on what clubAdminsAvailable answered when the
    // page opened.
    const clubs = clubsPassOn
      ? tr(
          'A club you own passes to one of its admins, or else to a member. A club with nobody else in it is deleted.',
        )
      : tr('Clubs you made are deleted for everyone.')
    const events = tr('An event you organize passes to a co-organizer, or else is cancelled.')
    confirm({
      title: tr('Delete Account?'),
      message: [consequences, clubs, events].join(' '),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Delete'), style: 'destructive', onPress: () => void remove() },
      ],
    })
  }

  return (
    <Screen>
      <ScreenHeader title={tr('Account')} />
      <Panel accent>
        <View style={styles.identity}>
          <Badge initial={initial.toUpperCase()} />
          <View style={styles.names}>
            <Text variant="subheading" numberOfLines={1}>
              {displayName || username || tr('Commander')}
            </Text>
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {user?.email}
            </Text>
          </View>
        </View>
      </Panel>
      <Panel title={tr('Profile')}>
        <Form>
          <TextField
            label={tr('Username')}
            value={username}
            onChangeText={(text) => setUsername(text.replace(/\s/g, ''))}
            placeholder="iron_marshal"
            autoCapitalize="none"
            maxLength={MAX_USERNAME}
          />
          <TextField
            label={tr('Display name')}
            value={displayName}
            onChangeText={setDisplayName}
            placeholder={tr('Iron Marshal')}
            maxLength={MAX_DISPLAY_NAME}
          />
          <Notice text={notice.text} tone={notice.success ? 'success' : 'danger'} />
          <AccentButton
            fullWidth
            title={saving ? tr('Saving…') : tr('Save Profile')}
            disabled={saving}
            onPress={save}
          />
        </Form>
      </Panel>
      {user && <CommunityProfilePanel key={user.id} userId={user.id} username={profile?.username} />}
      <PhotoSyncPanel />
      <LanguagePanel />
      <CentredCaption>
        {tr('Your lists back up to this account automatically. Sign in on any device to pull them down.')}
      </CentredCaption>
      <CentredCaption>{tr('Forces and battles of the Horus Heresy stay on this device.')}</CentredCaption>
      <CentredCaption>{tr('A running battle stays on the device where it was started.')}</CentredCaption>
      <AccentButton fullWidth variant="outline" title={tr('Change Password')} onPress={onChangePassword} />
      <AccentButton
        fullWidth
        variant="outline"
        title={leaving ? tr('Please wait…') : tr('Sign Out')}
        disabled={leaving}
        onPress={() => void leave()}
      />
      <Notice text={undeleted} tone="danger" />
      <AccentButton
        fullWidth
        variant="ghost"
        accentColor={Palette.danger}
        title={deleting ? tr('Deleting…') : tr('Delete Account')}
        disabled={deleting}
        onPress={askToRemove}
      />
    </Screen>
  )
}

/**
 * A circle with the player's initial, in the colours of the current faction theme. These colours
 * are set inline, because the style sheet below is shared and doesn't know the faction.
 */
function Badge({ initial }: { initial: string }) {
  const { faction } = useFactionTheme()
  return (
    <View style={[styles.badge, { borderColor: faction.accent, backgroundColor: faction.accentSoft }]}>
      <Text variant="subheading" tone="accent">
        {initial}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  identity: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  names: { flex: 1 },
  badge: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.pill,
  },
}))
