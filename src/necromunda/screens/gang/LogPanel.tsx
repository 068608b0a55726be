import { memo, useState } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { dayOfTime, prettyDate } from '@/ui/dates'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { injuryBand } from '../../data/injuries'
import type { NecroGangEvent } from '../../lists/records'
import { numberWithSign } from '../../lists/statistics'
import { resultName } from '../words'

const ENTRIES_SHOWN = 30

/**
 * Adds the name of the injury to a log text: "Mercy: 53", where 53 is the D66 roll, becomes "Mercy: 53 · Lasting
 * Injury".
 */
function injuryLine(text: string): string {
  const band = injuryBand(Number(text.slice(-2)))
  return band ? `${text} · ${tr(band.name)}` : text
}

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
      return tr('Lasting Injury: {line}', { line: injuryLine(text) })
    case 'cycle':
      return tr('Cycle {n} began', { n: text })
    default:
      return text
  }
}

/** Text of a log entry, with its change to the reputation. */
function lineOf(event: NecroGangEvent): string {
  const { reputation } = event
  const sentence = sentenceOf(event)
  if (!reputation) return sentence
  const name = tr('Reputation')
  const change = joinWithColon(name, numberWithSign(reputation))
  return sentence === name ? change : `${sentence} · ${change}`
}

/** The gang's log, newest first. Older entries are shown on request. */
export const LogPanel = memo(function LogPanel({ log }: { log: readonly NecroGangEvent[] }) {
  useFactionTheme()
  const [isWhole, setIsWhole] = useState(false)
  if (!log.length) return null
  return (
    <Panel title={tr('Gang Log')}>
      <View style={rowStyles.column}>
        {log
          .slice(isWhole ? 0 : -ENTRIES_SHOWN)
          .reverse()
          .map((event) => (
            <View key={event.id} style={rowStyles.row}>
              <Text variant="caption" tone="muted" style={styles.date}>
                {prettyDate(dayOfTime(event.at), false)}
              </Text>
              <Text variant="bodySm" style={rowStyles.name}>
                {lineOf(event)}
              </Text>
              {event.credits ? (
                <View>
                  <Tag
                    small
                    color={event.credits > 0 ? Palette.success : Palette.danger}
                    label={numberWithSign(event.credits)}
                  />
                </View>
              ) : null}
            </View>
          ))}
        {!isWhole && log.length > ENTRIES_SHOWN && (
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Show All {n}', { n: log.length })}
            onPress={() => setIsWhole(true)}
          />
        )}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({ date: { minWidth: 52 } }))
