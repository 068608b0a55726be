/*
 * Lists the player's own reports in a panel that starts folded up. The list is fetched each time
 * the page gets the focus, and until the first answer the head shows a spinner. The head sums up
 * how many reports there are and how many are unresolved, and a tap unfolds one Entry per report.
 * A player without reports sees no panel at all.
 */
import { useCallback, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { backend } from '@/backend/client'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useFocusEffect } from '@/ui/useFocusEffect'
import { type BugReport, RESOLVED_STATUSES, reportLabel, reportSummary } from './records'
import { fetchMyReports } from './service'

const SUMMARY_MAX = 160

/** The signed-in player's reports, and what became of them. */
export function ReportHistory() {
  const { accent } = useFactionTheme().faction
  // Undefined until the first answer, which is not the same as an empty list: the first shows
  // "Loading…", the second hides the panel.
  const [reports, setReports] = useState<BugReport[]>()
  const [open, setOpen] = useState(false)
  useFocusEffect(
    useCallback(() => {
      // An answer that comes after the page has lost the focus is dropped. The next focus fetches
      // again anyway.
      let wanted = true
      void fetchMyReports(backend).then((found) => wanted && setReports(found))
      return () => {
        wanted = false
      }
    }, []),
  )
  if (reports?.length === 0) return null
  // Undefined while loading, so the texts below check reports first. Of 3 reports with 2 resolved,
  // 1 is open; a count of 0 is falsy and leads to "All resolved".
  const openCount = reports?.filter(({ status }) => !RESOLVED_STATUSES.includes(status)).length
  // The head can be tapped while loading. The entries then appear as soon as the reports are
  // there.
  return (
    <Panel title={tr('Your reports')}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        hitSlop={8}
        onPress={() => setOpen(!open)}
        style={styles.head}
      >
        <View style={styles.texts}>
          <Text variant="subheading">
            {reports ? trn(reports.length, '{n} report filed', '{n} reports filed') : tr('Loading…')}
          </Text>
          <Text variant="caption" tone="muted">
            {!reports
              ? ' '
              : openCount
                ? tr('{openCount} still open · tap to see them all', { openCount })
                : tr('All resolved · tap to see them all')}
          </Text>
        </View>
        {reports ? (
          <Icon name={open ? 'chevron-down' : 'chevron-right'} size={18} color={accent} />
        ) : (
          <ActivityIndicator size="small" color={accent} />
        )}
      </Pressable>
      {open && reports?.map((report) => <Entry key={report.id} report={report} />)}
    </Panel>
  )
}

function Entry({ report }: { report: BugReport }) {
  const { accent } = useFactionTheme().faction
  const { code, status, resolvedVersion, resolution, createdAt } = report
  // Any status other than 'fixed' and 'open' is muted, including one added later. The colour marks
  // both the left edge and the label.
  const colour = status === 'fixed' ? Palette.success : status === 'open' ? accent : Palette.textMuted
  return (
    <View style={[styles.entry, { borderLeftColor: colour }]}>
      <View style={styles.line}>
        <Text variant="label" color={accent}>
          {code || tr('n/a')}
        </Text>
        <Text variant="label" color={colour}>
          {reportLabel(report).toUpperCase()}
        </Text>
        {resolvedVersion && (
          <Text variant="label" tone="muted">
            {`v${resolvedVersion}`}
          </Text>
        )}
        <Text variant="caption" tone="muted" style={styles.date}>
          {createdAt ? prettyDate(dayOfTime(createdAt)) : ''}
        </Text>
      </View>
      <Text variant="bodySm" tone="secondary">
        {`“${reportSummary(report, SUMMARY_MAX)}”`}
      </Text>
      {resolution && <Text variant="bodySm">{resolution}</Text>}
    </View>
  )
}

/**
 * The entry sets only the width of its edge, as the colour depends on the status. The date takes
 * the rest of its line and so stands at the right.
 */
const styles = themedSheet(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1 },
  entry: { gap: Spacing.one, marginTop: Spacing.three, paddingLeft: Spacing.two, borderLeftWidth: 3 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  date: { flex: 1, textAlign: 'right' },
}))
