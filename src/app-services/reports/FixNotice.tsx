/*
 * Shows a dialog when reports of the signed-in player have news. useNews fetches the reports and
 * fetches them again whenever the watcher calls, and FixNotice decides from that list and the ids
 * already put away whether the dialog is due. Closing the dialog only hides those reports in this
 * component, while the button and an answer also acknowledge them at the backend. News draws the
 * list and keeps the last one that wasn't empty.
 */
import { useRouter } from 'expo-router'
import { useCallback, useState } from 'react'
import { ScrollView, useWindowDimensions, View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { useNoUpdateExpected } from '../updates/updateWork'
import { type BugReport, isQuestion, noticeTitle, reportLabel, reportSummary } from './records'
import { acknowledgeFixedReport, fetchFixedReports, watchFixedReports } from './service'

const SUMMARY_MAX = 140

/** The player's reports that have news, kept up to date while the page is in front. */
function useNews() {
  // The effect depends on the id and not on the user object, so a new object for the same player
  // doesn't restart the watcher.
  const userId = useAuth().user?.id
  const [reports, setReports] = useState<readonly BugReport[]>([])
  useFocusEffect(
    useCallback(() => {
      if (!userId) {
        setReports([])
        return
      }
      // Turned off when the page loses focus or the player changes. Without it, a late answer
      // could put one player's reports in front of the next.
      let wanted = true
      const load = () => void fetchFixedReports(backend).then((found) => wanted && setReports(found))
      load()
      const end = watchFixedReports(backend, userId, load)
      return () => {
        wanted = false
        end()
      }
    }, [userId]),
  )
  // The state is cleared in an effect, which runs only after a render. This check hides the
  // reports in the very render in which the player is gone.
  return { reports: userId ? reports : [], setReports }
}

/** A notice on the HQ, 40k's home page: bug reports of the player were fixed or declined, or need an answer. */
export function FixNotice() {
  const router = useRouter()
  const { reports, setReports } = useNews()
  const isSettled = useNoUpdateExpected()
  const [saving, setSaving] = useState(false)
  /** Ids of the reports that were shown when the player closed the notice. Any other report opens it again. */
  const [putAway, setPutAway] = useState<ReadonlySet<string>>(new Set())
  // After a and b were put away, fetching a and b again changes nothing, but a list of a, b and c
  // opens the dialog with all three.
  const isDue = reports.some(({ id }) => !putAway.has(id))
  const dismiss = (left = reports) => setPutAway(new Set(left.map(({ id }) => id)))

  async function acknowledge() {
    // Taken before the wait, so that a report that arrives while saving is not removed unread.
    const known = new Set(reports.map(({ id }) => id))
    // Also closes the dialog at once, since visible requires that nothing is being saved.
    setSaving(true)
    await Promise.all(reports.map(({ id }) => acknowledgeFixedReport(backend, id)))
    // Remove only the acknowledged reports: the list may have been fetched again meanwhile.
    setReports((now) => now.filter(({ id }) => !known.has(id)))
    // Only now may the dialog come back, and by this time the acknowledged reports have left the
    // list.
    setSaving(false)
  }

  function answer(report: BugReport) {
    // With reports a, b and c, answering b leaves a and c in the list and puts both away. The
    // dialog closes for the page that opens, but a and c remain unacknowledged.
    const left = reports.filter(({ id }) => id !== report.id)
    setReports(left)
    dismiss(left)
    // Not awaited, so the form opens without waiting for the backend.
    void acknowledgeFixedReport(backend, report.id)
    // ReportBugScreen selects the category and starts the message with the code.
    router.push({ pathname: '/report-bug', params: { category: report.category, ref: report.code } })
  }

  return (
    <Dialog visible={isDue && isSettled && !saving} onClose={() => dismiss()}>
      <News reports={reports} onAnswer={answer} />
      <AccentButton
        fullWidth
        title={saving ? tr('Saving…') : tr('Got it')}
        disabled={saving}
        onPress={() => void acknowledge()}
      />
    </Dialog>
  )
}

interface NewsProps {
  reports: readonly BugReport[]
  onAnswer: (report: BugReport) => void
}

function News({ reports, onAnswer }: NewsProps) {
  const { accent } = useFactionTheme().faction
  const { height } = useWindowDimensions()
  // Keeps the content while the closing dialog fades out.
  const [shown, setShown] = useState(reports)
  // Setting state while rendering makes React render again at once, before anything is drawn. The
  // comparison ends that after one round, and the length check keeps the old list when the new one
  // is empty.
  if (reports.length && reports !== shown) setShown(reports)
  // The list gets 90% of the window height less 260 for the rest of the dialog, but at least 120.
  // A height of 800 gives 460; a height of 400 would give 100, and so gives 120.
  return (
    <>
      <SheetHeader {...noticeTitle(shown)} />
      <ScrollView
        style={{ flexGrow: 0, maxHeight: Math.max(120, Math.round(0.9 * height) - 260) }}
        contentContainerStyle={styles.list}
      >
        {shown.map((report) => (
          <View key={report.id} style={styles.entry}>
            <Text variant="label">
              <Text variant="label" color={accent}>
                {report.code}
              </Text>
              {`  ${reportLabel(report)}`}
              {report.resolvedVersion && `  v${report.resolvedVersion}`}
            </Text>
            <Text variant="bodySm" tone="secondary">
              {`“${reportSummary(report, SUMMARY_MAX)}”`}
            </Text>
            {report.resolution && <Text variant="bodySm">{report.resolution}</Text>}
            {isQuestion(report) && (
              <View style={styles.answer}>
                <AccentButton
                  size="sm"
                  variant="outline"
                  title={tr('Answer')}
                  accessibilityLabel={tr('Answer the question about {code}', { code: report.code })}
                  onPress={() => onAnswer(report)}
                />
              </View>
            )}
          </View>
        ))}
      </ScrollView>
      {shown.length > 2 && (
        <Text variant="caption" tone="muted">
          {tr('Scroll for the rest ({reportsCount} in total)', { reportsCount: shown.length })}
        </Text>
      )}
      <Text variant="caption" tone="secondary">
        {tr('Thanks for reporting it. That is how these get found.')}
      </Text>
    </>
  )
}

const styles = themedSheet(() => ({
  list: { gap: Spacing.three },
  entry: { gap: Spacing.one },
  answer: { alignItems: 'flex-start', marginTop: Spacing.one },
}))
