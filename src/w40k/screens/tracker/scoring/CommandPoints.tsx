import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { cpAfterRound, cpInRound, cpTakeBack } from '@/w40k/battle/rules/ledger'
import { useBattleSession } from '../useSession'

interface CommandPointsProps {
  side: Side
  name: string
  /** The viewed round. */
  round: number
  /** Whether the points are entered on this phone. */
  editable: boolean
}

/** The command points that a side gained and spent in a round, entered as on a paper sheet. */
export function CommandPoints({ side, name, round, editable }: CommandPointsProps) {
  const { accent } = useFactionTheme().faction
  const { adjustCp, undoCp } = useBattleEngine(({ adjustCp, undoCp }) => ({ adjustCp, undoCp }))
  const { command, gained, spent, held, now, lastGain, lastSpend } = useBattleSession((session) => ({
    ...cpInRound(session.cpLog, side, round),
    held: cpAfterRound(session.cpLog, side, round),
    now: session[side].cp,
    lastGain: cpTakeBack(session.cpLog, side, round, 1),
    lastSpend: cpTakeBack(session.cpLog, side, round, -1),
  }))
  const takeBack = (entry: string | undefined) =>
    editable && entry !== undefined ? () => undoCp(entry) : undefined
  const enter = (step: 1 | -1) => () => adjustCp(side, step, round)
  return (
    <View style={styles.block}>
      <View style={styles.head}>
        <Text variant="label" tone="muted">
          {tr('Command Points')}
        </Text>
        {command > 0 && (
          <Text variant="caption" tone="muted">
            {tr('+{n} CP in the Command phase', { n: command })}
          </Text>
        )}
      </View>
      <View style={styles.counters}>
        <Counter
          label={tr('CP Gained')}
          owner={name}
          value={gained}
          editable={editable}
          onMinus={takeBack(lastGain)}
          onPlus={enter(1)}
        />
        <Counter
          label={tr('CP Spent')}
          owner={name}
          value={spent}
          editable={editable}
          onMinus={takeBack(lastSpend)}
          onPlus={now > 0 ? enter(-1) : undefined}
        />
        <View style={[styles.held, { borderColor: accent, backgroundColor: hexToRgba(accent, 0.1) }]}>
          <Text variant="statLg" tone="accent">
            {held}
          </Text>
          <Text variant="label" tone="muted">
            {tr('CP')}
          </Text>
        </View>
      </View>
    </View>
  )
}

interface CounterProps {
  label: string
  /** Name of the side whose points they are, for screen readers. */
  owner: string
  value: number
  editable: boolean
  onMinus?: () => void
  onPlus?: () => void
}

const Counter = ({ label, owner, value, editable, onMinus, onPlus }: CounterProps) => (
  <View style={styles.counter}>
    {editable ? (
      <StepControl value={value} label={`${owner}, ${label}`} onMinus={onMinus} onPlus={onPlus} />
    ) : (
      <Text variant="stat" style={styles.read}>
        {value}
      </Text>
    )}
    <Text variant="caption" tone="muted" style={styles.label}>
      {label}
    </Text>
  </View>
)

const styles = themedSheet(() => ({
  block: { gap: Spacing.one },
  head: { flexDirection: 'row', justifyContent: 'space-between', gap: Spacing.two },
  counters: { flexDirection: 'row', gap: Spacing.two },
  counter: { flex: 1, gap: 2 },
  read: { textAlign: 'center', lineHeight: 36 },
  label: { textAlign: 'center' },
  held: {
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 52,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
}))
