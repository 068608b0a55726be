/*
 * Keeps a dialog open while a signed-in user has no usable display name. `NameForm` saves the name
 * and then refreshes the profile. No code closes the dialog directly: it goes when the profile
 * passes `needsDisplayName`, or when signing out leaves no user.
 */
import { useState } from 'react'
import { ActivityIndicator, TextInput } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { noFocusRing } from '@/platform/keyboardFocus'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { FontFamily, inkOn, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useInputFont } from '@/ui/TextField'
import { useFirstFocus } from '@/ui/useFirstFocus'
import { DISPLAY_NAME_MAX, needsDisplayName, saveDisplayName } from './account/displayName'
import { PromptCard } from './PromptCard'

/** Asks a signed-in user without a usable name for one, and stays until it is saved or the user signs out. */
export function DisplayNamePrompt() {
  const { user, profile } = useAuth()
  // The empty `onRequestClose` ignores requests to close, such as Android's back button, so the
  // only ways out are the two in the form.
  return (
    <PromptCard visible={user !== null && needsDisplayName(profile)} onRequestClose={() => {}}>
      <NameForm />
    </PromptCard>
  )
}

/**
 * A component of its own, so that the field is empty each time it opens: the next user must not be offered the previous
 * one's name.
 */
function NameForm() {
  const { user, refreshProfile, signOut } = useAuth()
  const { faction } = useFactionTheme()
  const field = useFirstFocus(true)
  const [name, setName] = useState('')
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Has the danger colour while there is an error. Typing clears the error, and with it the
  // colour.
  const border = { borderColor: error ? Palette.danger : faction.accent }
  const font = useInputFont([styles.field, noFocusRing, border])

  const save = async () => {
    // The keyboard's done key calls `save` too, and isn't disabled along with the button. This
    // check turns away a second submit while the form shows that it is saving.
    if (!user || saving) return
    setSaving(true)
    setError(null)
    // A failure comes back as text in `result.error` and is shown below the field. The typed name
    // stays there for another try, and the profile isn't refreshed.
    const result = await saveDisplayName(user.id, name)
    if (result.error) setError(result.error)
    else await refreshProfile()
    // Comes after the refresh, so that the button stays disabled until the new profile has been
    // asked for. If it came earlier, the same name could be sent again while the dialog is still
    // open.
    setSaving(false)
  }

  return (
    <>
      <SheetHeader
        eyebrow={tr('ONE MORE THING')}
        title={tr('Choose A Display Name')}
        caption={tr(
          'This is the name your opponents see when you share an army, and the name organizers see on a bracket. You can change it later in Account.',
        )}
      />
      <TextInput
        ref={field}
        accessibilityLabel={tr('Your name')}
        placeholder={tr('Your name')}
        placeholderTextColor={Palette.textMuted}
        value={name}
        onChangeText={(text) => {
          setName(text)
          setError(null)
        }}
        maxLength={DISPLAY_NAME_MAX}
        autoCapitalize="words"
        returnKeyType="done"
        onSubmitEditing={save}
        style={font}
      />
      {error ? <Text tone="danger">{error}</Text> : null}
      <AccentButton
        fullWidth
        title={saving ? tr('Saving…') : tr('Continue')}
        left={saving ? <ActivityIndicator size="small" color={inkOn(faction.accent)} /> : undefined}
        disabled={saving || name.trim() === ''}
        onPress={save}
      />
      <LinkButton
        quiet
        align="center"
        label={tr('Sign out instead')}
        disabled={saving}
        onPress={() => void signOut()}
      />
    </>
  )
}

const styles = themedSheet(() => ({
  field: {
    minHeight: 44,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.sm,
    backgroundColor: Palette.well,
    color: Palette.text,
    fontFamily: FontFamily.regular,
    fontSize: 15,
  },
}))
