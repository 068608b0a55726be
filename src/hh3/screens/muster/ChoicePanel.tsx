import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

/** A panel with more rows starts collapsed, since players mostly come for the detachments below it. */
const OPEN_UP_TO = 3

interface ChoicePanelProps {
  title: string
  note?: string
  /** The number of rows. */
  count: number
  /** Names of the current choices, shown while the panel is collapsed. */
  chosen: readonly string[]
  children: ReactNode
}

/** A panel for something that an army, or one of its contingents, chooses once. */
export function ChoicePanel({ title, note, count, chosen, children }: ChoicePanelProps) {
  useThemeRepaint()
  return (
    <Panel
      accent
      collapsible
      defaultCollapsed={count > OPEN_UP_TO}
      title={title}
      collapsedSummary={
        <Text variant="subheading" tone={chosen.length ? 'accent' : 'muted'}>
          {chosen.join(' · ') || tr('Not chosen')}
        </Text>
      }
    >
      <View style={styles.rows}>
        {note ? (
          <Text variant="bodySm" tone="secondary">
            {note}
          </Text>
        ) : null}
        {children}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.two } }))
