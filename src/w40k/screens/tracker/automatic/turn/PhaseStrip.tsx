/*
 * Shows the phases as a row of pills and lets the player jump between them. `PhaseStrip` reads the
 * current phase and the reachable ones, and reduces them to two flags per pill; each pill takes
 * `goToPhase` from the engine itself. An earlier round clears both flags, so the strip is then
 * dimmed and can't be tapped.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { PHASES, phaseShort, phaseTitle } from '@/w40k/battle/rules/rows/phaseTexts'
import { useBattleSession } from '../../useSession'

/** The phases of the turn. The player can jump to any that the battle has reached. */
export function PhaseStrip({ tint, isPast }: { tint: string; isPast: boolean }) {
  useThemeRepaint()
  const current = useBattleSession((session) => session.phase)
  // Reachability is tested inside the selector, so the strip works from the resulting ids and not
  // from the function.
  const reachable = useBattleEngine(({ phaseReachable }) =>
    PHASES.map(({ id }) => id).filter((id) => phaseReachable(id)),
  )
  return (
    <View style={[styles.strip, isPast && styles.dim]}>
      {PHASES.map((phase) => (
        <Pill
          key={phase.id}
          phase={phase}
          tint={tint}
          isCurrent={!isPast && phase.id === current}
          canGo={!isPast && reachable.includes(phase.id)}
        />
      ))}
    </View>
  )
}

interface PillProps {
  phase: (typeof PHASES)[number]
  tint: string
  isCurrent: boolean
  canGo: boolean
}

/**
 * The props are plain values and an entry of `PHASES`, so `memo` can skip pills that did not
 * change. When the battle moves on one phase, just two pills change `isCurrent`, besides those
 * whose `canGo` changes.
 */
const Pill = memo(function Pill({ phase, tint, isCurrent, canGo }: PillProps) {
  // Called here as well as in the strip, because `memo` stops the strip's re-render from reaching
  // a pill with unchanged props.
  useThemeRepaint()
  const goToPhase = useBattleEngine((engine) => engine.goToPhase)
  // Later styles win: a reachable pill gets a border at half opacity, and the current one replaces
  // it with the full tint.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Go to the {phase}', { phase: phaseTitle(phase.id) })}
      accessibilityState={{ selected: isCurrent, disabled: !canGo }}
      disabled={!canGo}
      hitSlop={PILL_SLOP}
      onPress={() => goToPhase(phase.id)}
      style={[
        styles.pill,
        canGo && { borderColor: hexToRgba(tint, 0.5) },
        isCurrent && { borderColor: tint, backgroundColor: hexToRgba(tint, 0.18) },
      ]}
    >
      <Text
        variant="label"
        tone={canGo ? 'secondary' : 'muted'}
        color={isCurrent ? tint : undefined}
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.7}
      >
        {phaseShort(phase)}
      </Text>
    </Pressable>
  )
})

/**
 * Adds 6 above and below the minimum height of 34, which makes 46 to tap. The sides get none, as
 * the neighbouring pills are close.
 */
const PILL_SLOP = { top: 6, bottom: 6 }

const styles = themedSheet(() => ({
  strip: { flexDirection: 'row', gap: Spacing.one },
  dim: { opacity: 0.5 },
  pill: {
    flex: 1,
    minHeight: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.line,
  },
}))
