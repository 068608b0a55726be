/*
 * Shows the score of a battle and lets the player correct command points and the points for the
 * crit and tac ops. ScorePanel and VictoryPointsPanel work out the scores anew on each render and
 * pass plain values to Standing and Points, which are memoised by value and so skip the render if
 * the numbers are the same. Corrections go to rosters.editBattle and come back as a new battle.
 * SidesHeader, VpRow and KT_SIDES are exported, so that other score tables can have the same
 * columns.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import { lazySectionStyle } from '@/platform/longPage'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { changeCp, changeOpTotal, scores } from '../../battle/scoring'
import { OP_CAP } from '../../data/game'
import { archetypeName } from '../../data/rules'
import type { KTBattle, KTSideName } from '../../lists/records'
import { rosters } from '../../lists/rosters'

/**
 * The order of the columns. Headings and numbers are both drawn by going through this list, so
 * they can't end up under the wrong side.
 */
export const KT_SIDES: readonly KTSideName[] = ['us', 'them']

/**
 * Needs only the opponent's name, so memoised parts can call it without getting the whole battle.
 */
export const sideName = (battle: Pick<KTBattle, 'opponent'>, side: KTSideName): string =>
  side === 'us' ? tr('You') : battle.opponent

/** Compares props by value, so that a score panel only re-renders when what it shows has changed. */
const sameValues = (before: object, now: object) => JSON.stringify(before) === JSON.stringify(now)

/** Victory points and command points of both sides. */
export function ScorePanel({ battle }: { battle: KTBattle }) {
  const { opponent, initiative, critOp, killzone, tacArchetype, us, them } = battle
  // Totals are derived from the battle and not stored with it, so a correction or a kill shows up
  // here without another step.
  const score = scores(battle)
  // The objects for vp and cp are new on each render. The usual comparison of props would find
  // them different each time, which is why Standing is compared by value.
  return (
    <Standing
      opponent={opponent}
      initiative={initiative}
      critOp={critOp}
      killzone={killzone}
      tacArchetype={tacArchetype}
      vp={{ us: score.us.total, them: score.them.total }}
      cp={{ us: us.cp, them: them.cp }}
    />
  )
}

/**
 * These props are compared as JSON, which leaves functions out. A handler added here could change
 * without a re-render, so the steppers make theirs inside SideBox.
 */
interface StandingProps
  extends Pick<KTBattle, 'opponent' | 'initiative' | 'critOp' | 'killzone' | 'tacArchetype'> {
  vp: Record<KTSideName, number>
  cp: Record<KTSideName, number>
}

const Standing = memo(function Standing({ vp, cp, ...battle }: StandingProps) {
  useThemeRepaint()
  const { initiative, critOp, killzone, tacArchetype } = battle
  // Each part that hasn't been picked is falsy and drops out, so the separator stands only between
  // parts that are there. Without any, the line is left out.
  const mission = [
    critOp && tr('Crit op: {name}', { name: tr(critOp) }),
    killzone && tr(killzone),
    tacArchetype && tr('Tac op: {name}', { name: tr(archetypeName(tacArchetype)) }),
  ].filter(Boolean)
  // Before anyone has the initiative, neither box is highlighted and the line that names the side
  // is missing.
  return (
    <Panel accent>
      <View style={rowStyles.column}>
        <View style={styles.sides}>
          {KT_SIDES.map((side) => (
            <SideBox
              key={side}
              side={side}
              label={sideName(battle, side)}
              vp={vp[side]}
              cp={cp[side]}
              initiative={initiative === side}
            />
          ))}
        </View>
        {initiative && (
          <Text variant="bodySm" tone="secondary">
            {joinWithColon(tr('Initiative'), '')}
            <Text variant="bodySm" tone="accent">
              {sideName(battle, initiative)}
            </Text>
          </Text>
        )}
        {mission.length > 0 && (
          <Text variant="caption" tone="muted" numberOfLines={2}>
            {mission.join(' · ')}
          </Text>
        )}
      </View>
    </Panel>
  )
}, sameValues)

/**
 * Plain strings, numbers and a boolean only, so the usual memo is enough: a command point for one
 * side re-renders that box and not the other.
 */
interface SideBoxProps {
  side: KTSideName
  label: string
  vp: number
  cp: number
  initiative: boolean
}

const SideBox = memo(function SideBox({ side, label, vp, cp, initiative }: SideBoxProps) {
  const { accent } = useFactionTheme().faction
  // Makes a press handler that changes this side's command points in the battle at that time. At 0
  // the stepper gets no handler for minus; upwards this panel sets no limit.
  const step = (by: number) => () => rosters.editBattle((now) => changeCp(now, side, by))
  return (
    <View
      style={[styles.side, initiative && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.06) }]}
    >
      <Text variant="label" tone={initiative ? 'accent' : 'muted'} numberOfLines={1}>
        {label.toUpperCase()}
      </Text>
      <Text variant="statLg" numberOfLines={1} adjustsFontSizeToFit>
        {tr('{n} VP', { n: vp })}
      </Text>
      <View style={styles.cp}>
        <Text variant="label" tone="muted">
          {tr('CP')}
        </Text>
        <StepControl
          compact
          bare
          label={joinWithColon(label, tr('CP'))}
          value={cp}
          onMinus={cp > 0 ? step(-1) : undefined}
          onPlus={step(1)}
        />
      </View>
    </View>
  )
})

interface SidesHeadProps {
  battle: Pick<KTBattle, 'opponent'>
  /** What the numbers below the names count, such as "Total" or "Turning Point 2". */
  title: string
}

/** The names of both sides, above two columns of numbers. */
export const SidesHeader = ({ battle, title }: SidesHeadProps) => (
  <View style={rowStyles.row}>
    <Text variant="label" tone="muted" style={rowStyles.name}>
      {title.toUpperCase()}
    </Text>
    {KT_SIDES.map((side) => (
      <Text key={side} variant="label" tone="muted" numberOfLines={1} style={styles.column}>
        {sideName(battle, side).toUpperCase()}
      </Text>
    ))}
  </View>
)

/**
 * The points are passed as the props us and them, not as one object. They are compared as numbers,
 * so a new object on each render can't defeat the memo.
 */
interface VpRowProps extends Record<KTSideName, number> {
  label: string
  most?: number
  onStep: (side: KTSideName, by: number) => void
}

/** The victory points of both sides for one op. */
export const VpRow = memo(function VpRow({ label, most = OP_CAP, onStep, ...values }: VpRowProps) {
  useThemeRepaint()
  return (
    <View style={rowStyles.row}>
      <Text style={rowStyles.name}>{label}</Text>
      {KT_SIDES.map((side) => {
        // The rest of the props holds just the two sides, so the name of a side picks its number.
        const value = values[side]
        // Both steppers of a row belong to one visible label. The spoken one tells them apart:
        // "Tac Op" for us, "Tac Op, Opponent" for the other side.
        const spoken = side === 'us' ? label : `${label}, ${tr('Opponent')}`
        // The value stays between 0 and the limit because a stepper at either end gets no handler.
        // With a limit of 2, a value of 2 can only go down and 0 can only go up. The limit is
        // OP_CAP unless the caller gives another.
        return (
          <View key={side} style={styles.column}>
            <StepControl
              compact
              bare
              label={spoken}
              value={value}
              onMinus={value > 0 ? () => onStep(side, -1) : undefined}
              onPlus={value < most ? () => onStep(side, 1) : undefined}
            />
          </View>
        )
      })}
    </View>
  )
})

/**
 * Fixes the op first and gets the side and the step from VpRow later. It is called once for each
 * op when the module loads, so onStep is the same function on each render and doesn't defeat the
 * memo of VpRow.
 */
const correct = (op: 'crit' | 'tac') => (side: KTSideName, by: number) =>
  rosters.editBattle((now) => changeOpTotal(now, side, op, by))

/**
 * The list is built once, so the labels are translated with tr only when they are drawn. The const
 * assertion keeps op as "crit" or "tac", which lets it index the score of a side.
 */
const CORRECTED = [
  { op: 'crit', label: trk('Crit Op'), onStep: correct('crit') },
  { op: 'tac', label: trk('Tac Op'), onStep: correct('tac') },
] as const

/** The points scored for each op so far. The kill op is scored automatically. */
export const VictoryPointsPanel = ({ battle }: { battle: KTBattle }) => (
  <Points opponent={battle.opponent} score={scores(battle)} />
)

/**
 * Takes its type from scores, so a change to what that returns is caught here by the compiler.
 */
interface PointsProps extends Pick<KTBattle, 'opponent'> {
  score: ReturnType<typeof scores>
}

const Points = memo(function Points({ opponent, score }: PointsProps) {
  useThemeRepaint()
  // The kill op has no stepper, so it is drawn as plain numbers in the same columns instead of as
  // a VpRow.
  return (
    <Panel title={tr('Victory Points')} style={lazySectionStyle}>
      <View style={rowStyles.column}>
        <SidesHeader battle={{ opponent }} title={tr('Total')} />
        {CORRECTED.map(({ op, label, onStep }) => (
          <VpRow key={op} label={tr(label)} us={score.us[op]} them={score.them[op]} onStep={onStep} />
        ))}
        <View style={rowStyles.row}>
          <Text style={rowStyles.name}>{tr('Kill Op')}</Text>
          {KT_SIDES.map((side) => (
            <Text key={side} variant="stat" style={styles.column}>
              {score[side].kill}
            </Text>
          ))}
        </View>
        <Text variant="caption" tone="muted">
          {tr(
            'Each op scores {cap} at most. The kill op counts itself from the operatives incapacitated on each side.',
            { cap: OP_CAP },
          )}
        </Text>
      </View>
    </Panel>
  )
}, sameValues)

/**
 * The fixed column width is shared by the names, the steppers and the kill op numbers, which keeps
 * them in line. The minWidth of 0 lets a box shrink below the width of a long name, so both sides
 * stay equally wide.
 */
const styles = themedSheet(() => ({
  sides: { flexDirection: 'row', gap: Spacing.two },
  side: {
    flex: 1,
    minWidth: 0,
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  cp: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.one },
  column: { width: 104, alignItems: 'center', textAlign: 'center' },
}))
