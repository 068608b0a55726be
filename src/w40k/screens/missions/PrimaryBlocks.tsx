/*
 * Lays out a primary mission from top to bottom: its general rules, its action, then its scoring
 * blocks in the order of the data. Each block turns its lines into `ScoringRow`s, and `tint` runs
 * through to the headings and points to show whose mission it is.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { PrimaryBlock, PrimaryLine, PrimaryMission } from '@/w40k/data/missions'
import { ActionBlock } from './ActionBlock'
import { ScoringRow } from './ScoringRow'

interface PrimaryBlocksProps {
  info: PrimaryMission
  /** Colour of the side that plays the mission. */
  tint: string
}

/** Shows how a primary mission scores. */
export function PrimaryBlocks({ info, tint }: PrimaryBlocksProps) {
  useThemeRepaint()
  // Rules and action are left out when the mission has none.
  const { rules, action, blocks } = info
  return (
    <View style={styles.mission}>
      {rules && <RulesText text={rules} variant="caption" />}
      {action && <ActionBlock action={action} />}
      {blocks.map((block, at) => (
        <Block key={at} block={block} tint={tint} />
      ))}
    </View>
  )
}

/**
 * In a block with `alt` the lines are alternatives, so each one after the first begins with "or".
 * A cumulative line is marked twice, before its text and before its points: with 2 VP and `per`
 * set, it reads "+ …" and "+2 VP ea". A line that is both begins with "or + ".
 */
function Block({ block: { round, when, alt, lines }, tint }: { block: PrimaryBlock; tint: string }) {
  return (
    <View style={styles.block}>
      <Text variant="subheading" color={tint}>
        {tg(round)}
      </Text>
      {when && (
        <Text variant="caption" tone="muted">
          {tg(when)}
        </Text>
      )}
      {lines.map((line, at) => (
        <ScoringRow
          key={at}
          text={(alt && at > 0 ? tr('or ') : '') + (line.cumulative ? '+ ' : '') + tg(line.text)}
          points={worthOf(line)}
          color={tint}
        />
      ))}
    </View>
  )
}

/** Points of a scoring line: "+2 VP ea". */
const worthOf = ({ vp, cumulative, per }: PrimaryLine): string =>
  tr('{v}{vp} VP{v2}', { v: cumulative ? '+' : '', vp, v2: per ? tr(' ea') : '' })

const styles = themedSheet(() => ({
  mission: { gap: Spacing.three },
  block: { gap: Spacing.one },
}))
