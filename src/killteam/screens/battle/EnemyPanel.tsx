/*
 * Keeps the count of enemy operatives during a battle and shows the kill grade that follows from
 * it. The steppers change the battle in the rosters store, and the new numbers come back as props.
 * An enemy's fall goes through one helper, which records it and then asks about activations if the
 * battle can't tell. A stepper reaches its limit by getting undefined in place of a handler.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { withLastFallenActivated } from '@/battle/activations'
import { askIfActivated } from '@/battle/askIfActivated'
import { tr } from '@/i18n/tr'
import { lazySectionStyle } from '@/platform/longPage'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import {
  addEnemyOutsideKillOp,
  ENEMIES_MAX,
  fallingEnemyHadActivated,
  recordEnemyFall,
  recordFallOutsideKillOp,
  setEnemyStart,
  someEnemiesActTwice,
  undoEnemyFall,
  withLostActivations,
} from '../../battle/firefight'
import { killGrade, toNextGrade } from '../../data/game'
import { ktTeam } from '../../data/teams'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { UnscoredEnemiesRow } from './UnscoredEnemiesRow'

/**
 * Just the fields the panel shows, so that memo can compare them one by one and skip a render when
 * something else in the battle changes, such as our wounds.
 */
type EnemyPanelProps = Pick<KTBattle, 'enemyDown' | 'enemyStart' | 'enemyOthers' | 'opponentTeamId'>

/**
 * Records a fall and asks the player for what the battle doesn't know about it. Both kinds of fall
 * come here: plus on the incapacitated count, and minus on the unscored enemies, whose number goes
 * down as they fall.
 */
function takeOut(falls: (battle: KTBattle) => KTBattle): void {
  // Taken before the edit, so the checks below judge the battle as it stood when the enemy fell.
  const { battle } = rosters.view()
  rosters.editBattle(falls)
  // Only undefined means that the answer is unknown. A plain false is an answer too, so a
  // truthiness test here would ask needlessly.
  if (!battle || fallingEnemyHadActivated(battle) !== undefined) return
  const eyebrow = tr('KILL TEAM')
  if (someEnemiesActTwice(battle)) {
    confirm({
      eyebrow,
      title: tr('How many activations did it have left?'),
      message: tr('Not counting the one during which it fell.'),
      buttons: [0, 1, 2].map((left) => ({
        text: String(left),
        // The fall is already recorded by now; the answer makes a second edit on top of it.
        onPress: () => rosters.editBattle(withLostActivations(left)),
      })),
    })
  } else {
    askIfActivated({
      eyebrow,
      title: tr('Had it activated this turning point?'),
      // Only a yes changes anything. Without it the battle stays as the fall left it.
      onYes: () => rosters.editBattle(withLastFallenActivated),
    })
  }
}

/** Counts the enemy operatives: how many there were, and how many have fallen. */
export const EnemyPanel = memo(function EnemyPanel(props: EnemyPanelProps) {
  useThemeRepaint()
  const wayTo = useWayToPage()
  // A battle may lack this field, and the comparisons with the limits below need a number.
  const { enemyDown, enemyStart, enemyOthers = 0, opponentTeamId } = props
  const grade = killGrade(enemyDown, enemyStart)
  // Undefined when there is no higher grade to reach, which selects the "highest" caption.
  const next = toNextGrade(enemyDown, enemyStart)
  const team = ktTeam(opponentTeamId)
  // The first call fixes the step and the second is the press. The sum starts from the battle
  // handed in by the store, not from the rendered number, so two quick presses on 10 aim for 12
  // and not twice for 11.
  const start = (by: number) => () => rosters.editBattle((now) => setEnemyStart(now, now.enemyStart + by))
  return (
    <Panel title={tr('Enemy Operatives')} style={lazySectionStyle}>
      <View style={rowStyles.column}>
        <View style={rowStyles.row}>
          <Text style={rowStyles.name}>{tr('Incapacitated')}</Text>
          <StepControl
            compact
            label={tr('Incapacitated')}
            value={enemyDown}
            onMinus={enemyDown > 0 ? () => rosters.editBattle(undoEnemyFall) : undefined}
            onPlus={enemyDown < enemyStart ? () => takeOut(recordEnemyFall) : undefined}
          />
        </View>
        <View style={rowStyles.row}>
          <Text style={rowStyles.name}>{tr('Started With')}</Text>
          <StepControl
            compact
            label={tr('Started With')}
            value={enemyStart}
            onMinus={enemyStart > 1 ? start(-1) : undefined}
            onPlus={enemyStart < ENEMIES_MAX ? start(1) : undefined}
          />
        </View>
        <Text variant="caption" tone="muted">
          {next === undefined
            ? tr('Kill grade {g}, the highest.', { g: grade })
            : tr('Kill grade {g}. {n} more for the next.', { g: grade, n: next })}
        </Text>
        <UnscoredEnemiesRow
          teamId={opponentTeamId}
          value={enemyOthers}
          onMinus={enemyOthers > 0 ? () => takeOut(recordFallOutsideKillOp) : undefined}
          onPlus={enemyOthers < ENEMIES_MAX ? () => rosters.editBattle(addEnemyOutsideKillOp) : undefined}
        />
        {team && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('{team} Datacards', { team: team.name })}
            {...wayTo({ pathname: '/killteam/team/[id]', params: { id: team.id } })}
          />
        )}
      </View>
    </Panel>
  )
})
