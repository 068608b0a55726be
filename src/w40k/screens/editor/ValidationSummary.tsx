import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { useDeferredRosters } from '@/w40k/lists/RostersProvider'
import type { ValidationIssue } from '@/w40k/lists/records'
import { validateRoster } from '@/w40k/lists/rules/validate'
import { IssueRow, withoutRepeatedExplanations } from './IssueRow'

/** Leaves out what an unattached Support unit needs, as the note above the units explains it at length. */
const briefly = (issue: ValidationIssue): ValidationIssue =>
  issue.id.startsWith('support-unattached-') ? { ...issue, detail: undefined } : issue

interface ValidationSummaryProps {
  /** Id of the list. */
  id: string
  onUnit: (uid: string) => void
  /** Rebuilds a Combat Patrol list from its box. */
  onRebuild?: () => void
}

/** The issues of the list, except too many points, which the points row shows itself. */
export const ValidationSummary = memo(function ValidationSummary(props: ValidationSummaryProps) {
  const { id, onUnit, onRebuild } = props
  const roster = useDeferredRosters((state) => state.getRoster(id))
  const issues = roster ? validateRoster(roster).filter((issue) => issue.id !== 'points-over') : []
  if (!issues.length) return null
  return (
    <View style={styles.list} testID="issues">
      {withoutRepeatedExplanations(issues.map(briefly)).map((issue) => (
        <IssueRow key={`${issue.id} ${issue.message}`} issue={issue} onUnit={onUnit}>
          {issue.id === 'patrol-box' && onRebuild ? (
            <AccentButton
              variant="outline"
              size="sm"
              title={tr('Rebuild From the Box')}
              onPress={() => askToRebuild(onRebuild)}
              style={styles.rebuild}
            />
          ) : null}
        </IssueRow>
      ))}
    </View>
  )
})

function askToRebuild(rebuild: () => void) {
  confirm({
    eyebrow: tr('COMBAT PATROL'),
    title: tr('Rebuild From the Box'),
    message: tr('This Combat Patrol has changed since this list was made.'),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Rebuild From the Box'), onPress: rebuild },
    ],
  })
}

const styles = themedSheet(() => ({
  list: { gap: Spacing.two, marginTop: Spacing.three },
  rebuild: { alignSelf: 'flex-start', marginTop: Spacing.one },
}))
