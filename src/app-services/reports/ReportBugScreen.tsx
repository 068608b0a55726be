/*
 * Collects a report in a form, sends it and then shows a receipt in place of the form. Category,
 * message and contact live in a draft, while the screenshots and the state of sending are plain
 * component state. A follow-up arrives with the code of an earlier report in the route, which
 * becomes the start of the message and part of the draft's key. The draft is forgotten only once
 * the report has been accepted, so a failed attempt can be repeated as it stands.
 */
import { useLocalSearchParams } from 'expo-router'
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { useSignedIn } from '@/account/AuthProvider'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { backend } from '@/backend/client'
import { tr, trn } from '@/i18n/tr'
import { appVersion, platform, updateId } from '@/platform/environment'
import type { Screenshot } from '@/platform/screenshots'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { ReportHistory } from './ReportHistory'
import { BUG_CATEGORIES, type BugCategory } from './records'
import { Screenshots } from './Screenshots'
import { type SentReport, submitBugReport } from './submit'

/**
 * The part of the report that the draft keeps. Screenshots are not in it.
 */
interface ReportForm {
  category: BugCategory
  message: string
  contact: string
}

/** The form for reporting a bug, wrong data or an idea to the developer. */
export function ReportBugScreen() {
  const params = useLocalSearchParams<{ category?: string; ref?: string }>()
  const isSignedIn = useSignedIn()
  // For the code AB12 this is "AB12: ", and without a code it is empty. It serves as the draft's
  // key, as the first words of the message, and as the measure for an empty message.
  const start = params.ref ? `${params.ref}: ` : ''
  // Each reference has its own key, so an answer to AB12 doesn't mix with an ordinary report or
  // with another answer. A category from the route counts only if its id is in BUG_CATEGORIES;
  // otherwise the form starts with 'bug'.
  const draft = useDraft<ReportForm>(`report ${start}`, {
    category: BUG_CATEGORIES.find(({ id }) => id === params.category)?.id ?? 'bug',
    message: start,
    contact: '',
  })
  const { category, message, contact } = draft.form
  const [images, setImages] = useState<readonly Screenshot[]>([])
  const [sending, setSending] = useState(false)
  const [sent, setSent] = useState<SentReport>()
  // Shared by sending and by Screenshots, which clears it when the player picks or pastes a
  // picture.
  const [error, setError] = useState<string>()
  // A ref, because the cleanup below is created once and must find the controller of the latest
  // attempt when the page is left.
  const leaving = useRef<AbortController>(undefined)
  // Leaving the page cancels a report that is still being sent.
  usePageEffect(() => () => leaving.current?.abort(), [])

  async function send() {
    setSending(true)
    setError(undefined)
    // Each attempt needs a new controller, since an aborted signal stays aborted.
    leaving.current = new AbortController()
    // Everything is copied here, so typing on while the report is sent doesn't change it. A
    // contact of spaces becomes undefined, and pictures are reduced to name, type and content,
    // without the local uri. With the reference AB12, an untouched message trims to "AB12:", which
    // equals the trimmed start, and is sent as ''.
    const report = {
      category,
      // The text begins with the reference to an earlier report. Without anything else, it counts as empty.
      message: message.trim() === start.trim() ? '' : message,
      contact: contact.trim() || undefined,
      platform,
      appVersion,
      updateId: updateId() ?? undefined,
      images: images.map(({ name, type, base64 }) => ({ name, type, base64 })),
      notify: true,
    }
    // A refusal comes back as a result with ok false and a text for the player, not as an
    // exception.
    const result = await submitBugReport(backend, report, leaving.current.signal)
    // Comes before the check of the result, so that the button works again after a failure.
    setSending(false)
    // Returns before the draft is forgotten: text and pictures stay in the form for another try.
    if (!result.ok) return setError(result.error)
    draft.forget()
    setSent(result)
  }

  // Must stay below all the hooks, because React needs the same hooks in the same order in every
  // render.
  if (sent) return <ReportSent sent={sent} isSignedIn={isSignedIn} />
  return (
    <Screen>
      <ScreenHeader title={tr('Report a Bug')} overline={tr('Support')} />
      <DraftNotice of={draft} />
      <Panel accent title={tr('What kind of report?')}>
        <View style={rowStyles.column}>
          {BUG_CATEGORIES.map(({ id, label, hint }) => (
            <ChoiceRow
              key={id}
              radio
              selected={id === category}
              onPress={() => draft.change({ category: id })}
            >
              <View style={rowStyles.name}>
                <Text variant="subheading">{tr(label)}</Text>
                <Text variant="caption" tone="muted">
                  {tr(hint)}
                </Text>
              </View>
              <ChoiceCheck on={id === category} />
            </ChoiceRow>
          ))}
        </View>
      </Panel>
      <Panel title={tr('What happened?')}>
        <View style={rowStyles.roomy}>
          <TextField
            accessibilityLabel={tr('What happened?')}
            placeholder={tr(
              'What went wrong, and what were you doing when it happened? Unit names help a lot for data issues.',
            )}
            multiline
            numberOfLines={6}
            value={message}
            onChangeText={(text) => draft.change({ message: text })}
            style={styles.message}
          />
          <TextField
            label={tr('HOW CAN WE REACH YOU? (OPTIONAL)')}
            placeholder={tr('Discord handle or email')}
            autoCapitalize="none"
            value={contact}
            onChangeText={(text) => draft.change({ contact: text })}
          />
          <Screenshots images={images} onChange={setImages} onError={setError} />
          {!isSignedIn && (
            <Text variant="caption" tone="secondary">
              {tr('Sign in before reporting and the app can tell you when this one is fixed.')}
            </Text>
          )}
          {error && (
            <Text variant="bodySm" tone="danger" accessibilityLiveRegion="polite">
              {error}
            </Text>
          )}
          <AccentButton
            fullWidth
            title={sending ? tr('Sending…') : tr('Send Report')}
            disabled={sending}
            onPress={() => void send()}
          />
          <Text variant="caption" tone="muted">
            {tr(
              'Your platform and app version are included automatically so the problem can be reproduced.\nSigned in? Your account name is attached for follow-up.',
            )}
          </Text>
        </View>
      </Panel>
      {/* Keep the history below the form: it appears later, and would push the form down. */}
      {isSignedIn && <ReportHistory />}
    </Screen>
  )
}

/**
 * The prop is renamed to report because it has a field called sent itself: the number of
 * screenshots that were sent.
 */
function ReportSent({ sent: report, isSignedIn }: { sent: SentReport; isSignedIn: boolean }) {
  const { accent } = useFactionTheme().faction
  // With 3 sent and 2 attached, the page warns "2 of 3"; with 3 and 3 it just gives the count, and
  // with 0 sent it says nothing about screenshots.
  const { attachments, sent, code, notifiable } = report
  // ReportHistory is mounted anew here, not carried over from the form, so it fetches the list
  // again after the report was sent.
  return (
    <Screen>
      <ScreenHeader title={tr('Report Sent')} overline={tr('Support')} />
      <Panel accent>
        <View style={rowStyles.roomy}>
          <View style={rowStyles.row}>
            <Icon name="check" size={20} color={accent} />
            <Text variant="subheading" style={rowStyles.name}>
              {tr('Thank you. Report received.')}
            </Text>
          </View>
          {sent > 0 &&
            (attachments < sent ? (
              <Text tone="danger">
                {tr('{attachments} of {sentImages} screenshots attached. The rest could not be delivered.', {
                  attachments,
                  sentImages: sent,
                })}
              </Text>
            ) : (
              <Text>{trn(attachments, '{n} screenshot attached.', '{n} screenshots attached.')}</Text>
            ))}
          {code && (
            <View style={styles.code}>
              <Text variant="label" tone="muted">
                {tr('REFERENCE')}
              </Text>
              <Tag accent label={code} />
            </View>
          )}
          <Text>{tr('It goes straight to the developer. Data fixes usually ship within a day or two.')}</Text>
          <Text tone="secondary">
            {notifiable
              ? tr(
                  'You will get a notice in the app when this one is resolved, and it stays in Your reports below either way.',
                )
              : tr('What was fixed is listed in the app’s Patch Notes.')}
          </Text>
        </View>
      </Panel>
      {isSignedIn && <ReportHistory />}
    </Screen>
  )
}

/**
 * Android centres the text of a tall field vertically unless it is told to start at the top.
 */
const styles = themedSheet(() => ({
  message: { minHeight: 132, textAlignVertical: 'top' },
  code: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
}))
