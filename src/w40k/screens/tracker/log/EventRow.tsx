/*
 * Draws one row of the log: a stripe in the side's colour, what happened, the change in points
 * and, if `action` is set, a button. The row doesn't decide whether an entry can be undone; the
 * caller does, and a tap on the button only reports the entry's id.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { LinkButton } from '@/ui/LinkButton'
import { Text, type TextTone } from '@/ui/Text'
import { useLargeText } from '@/ui/useLargeText'
import type { CpLogEntry } from '@/w40k/battle/records'
import { cpEntryText, cpKindLabel } from '@/w40k/battle/rules/ledgerTexts'
import { outOfPhaseNote } from '@/w40k/battle/rules/rows/phaseTexts'

interface EventRowProps {
  entry: CpLogEntry
  /** Name of the player, for entries that don't say who did it. */
  who: string
  tint: string
  /**
   * Unset draws no button.
   */
  action?: 'undo' | 'redo'
  /**
   * Serves redo as well. The id is that of the row's own entry, so a redo passes the id of the
   * undo entry and not of the entry that was undone.
   */
  onUndo: (id: string) => void
}

/** One entry of the battle's log. */
export const EventRow = memo(function EventRow({ entry, who, tint, action, onUndo }: EventRowProps) {
  useThemeRepaint()
  const { id, by, round, kind, undone, recordedIn } = entry
  // An undone entry keeps its text here but loses its tone: it is drawn muted and struck through.
  const value = changeOf(entry)
  // Large text may wrap onto more lines; otherwise the entry is cut to one line to keep rows even.
  const isLarge = useLargeText()
  return (
    <View style={styles.row}>
      <View style={[styles.stripe, { backgroundColor: tint }]} />
      <View style={styles.texts}>
        <Text variant="bodySm" numberOfLines={isLarge ? undefined : 1} style={undone && styles.undone}>
          {cpEntryText(entry)}
        </Text>
        <Text variant="caption" tone="muted" numberOfLines={1}>
          {`${by || who} · R${round} · ${cpKindLabel(kind)}`}
        </Text>
        {recordedIn && (
          <Text variant="caption" tone="warning">
            {outOfPhaseNote(entry)}
          </Text>
        )}
      </View>
      <Text variant="mono" tone={undone ? 'muted' : value.tone} style={undone && styles.struck}>
        {value.text}
      </Text>
      {action && (
        <LinkButton
          small
          label={action === 'undo' ? tr('UNDO') : tr('REDO')}
          onPress={singleTap(() => onUndo(id))}
        />
      )}
    </View>
  )
})

/**
 * Scores show their points and ignore `delta`; a missing `vp` counts as 0. Other kinds show
 * `delta` with its sign: 2 gives "+2", and −1 is negated first and gets a typographic minus, "−1".
 * Zero gives a plain dash.
 */
function changeOf({ kind, vp = 0, delta }: CpLogEntry): { text: string; tone: TextTone } {
  if (kind === 'primary' || kind === 'secondary') return { text: tr('{vp} VP', { vp }), tone: 'accent' }
  if (delta === 0) return { text: '-', tone: 'muted' }
  return delta > 0 ? { text: `+${delta}`, tone: 'success' } : { text: `−${-delta}`, tone: 'danger' }
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingVertical: Spacing.one,
  },
  stripe: { alignSelf: 'stretch', width: 3, borderRadius: 2 },
  texts: { flex: 1, minWidth: 0 },
  undone: { opacity: 0.5, textDecorationLine: 'line-through' },
  struck: { textDecorationLine: 'line-through' },
}))
