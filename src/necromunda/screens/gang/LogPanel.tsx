import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { NecroGangEvent } from '../../lists/records'
import { signed } from '../../lists/statistics'
import { resultName } from '../words'

const ENTRIES_SHOWN = 30

function sentenceOf({ kind, text, result }: NecroGangEvent): string {
  switch (kind) {
    case 'battle': {
      const sentence = tr('Battle against {name}', { name: text })
      return result ? `${sentence} · ${resultName(result)}` : sentence
    }
    case 'recruit':
      return tr('Recruited {name}', { name: text })
    case 'xp':
      return tr('XP: {line}', { line: text })
    case 'injury':
      return tr('Lasting Injury: {line}', { line: text })
    case 'cycle':
      return tr('Cycle {n} began', { n: text })
    default:
      return text
  }
}

/** What has happened to the gang of late, the newest first. */
export const LogPanel = memo(function LogPanel({ log }: { log: readonly NecroGangEvent[] }) {
  useFactionTheme()
  if (!log.length) return null
  return (
    <Panel title={tr('Gang Log')}>
      <View style={rowStyles.column}>
        {log
          .slice(-ENTRIES_SHOWN)
          .reverse()
          .map((event) => (
            <View key={event.id} style={rowStyles.row}>
              <Text variant="caption" tone="muted" style={styles.date}>
                {prettyDate(dayOfTime(event.at), false)}
              </Text>
              <Text variant="bodySm" style={rowStyles.name}>
                {sentenceOf(event)}
              </Text>
              {event.credits ? (
                <View>
                  <Tag
                    small
                    color={event.credits > 0 ? Palette.success : Palette.danger}
                    label={signed(event.credits)}
                  />
                </View>
              ) : null}
            </View>
          ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({ date: { minWidth: 52 } }))
