/*
 * Shows the figures of the battle and, below them, one of two sets of controls. Without manual
 * tracking that is the count of their fighters, where taking one away can lead to a question; with
 * it, the buttons that end the round or the battle. The battle isn't copied: presses edit the
 * store, and the result arrives as props. The only local state is the round in which the Bottle
 * check was shown.
 */
import { memo, useState } from 'react'
import { View } from 'react-native'
import { withLastFallenActivated } from '@/battle/activations'
import { askIfActivated } from '@/battle/askIfActivated'
import { UndoLast } from '@/battle/StepParts'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { isManualTracking } from '@/prefs/trackingMode'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { Figure } from '@/ui/Figure'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { type FightersById, fallenThisRound, fightersOnTable, totalFallen } from '../../battle/crew'
import {
  fallingEnemyHadActivated,
  nextRound,
  ourToActivate,
  theirFighterArrives,
  theirFighterFalls,
  undoLastStep,
} from '../../battle/rounds'
import { THEIR_CREW_MAX } from '../../battle/startBattle'
import { gangs } from '../../lists/gangs'
import type { NecroBattle } from '../../lists/records'
import { BottleCallout, BottleOutNote } from './Bottle'

interface SummaryPanelProps {
  battle: NecroBattle
  fighters: FightersById
  wayToEnd: PressHandlers
}

/** The present state of the battle; with manual tracking, also the buttons that end a round. */
export function SummaryPanel({ battle, fighters, wayToEnd }: SummaryPanelProps) {
  const { scenario, crew, theirCrew = 0 } = battle
  // Entries whose fighter is missing from the map aren't counted. The total is made up of those
  // who have activated and those who still can: with 2 and 3 the figure reads "2 / 5".
  const activated = crew.filter((entry) => entry.activated && fighters.has(entry.fighterId)).length
  return (
    <Panel accent>
      <View style={rowStyles.roomy}>
        {scenario ? <Text variant="subheading">{scenario}</Text> : null}
        <Figures
          standing={fightersOnTable(battle, fighters).length}
          fallen={totalFallen(battle)}
          activated={`${activated} / ${activated + ourToActivate(battle, fighters).length}`}
        />
        {isManualTracking(battle) ? (
          <ManualTrackingButtons battle={battle} fighters={fighters} wayToEnd={wayToEnd} />
        ) : (
          <TheirCrew size={theirCrew} />
        )}
      </View>
    </Panel>
  )
}

interface FiguresProps {
  standing: number
  fallen: number
  activated: string
}

/**
 * Gets numbers and a finished string, which memo compares by value, so a tap that changes none of
 * the three doesn't render the figures again.
 */
const Figures = memo(function Figures({ standing, fallen, activated }: FiguresProps) {
  useThemeRepaint()
  return (
    <View style={rowStyles.row}>
      <Figure label={tr('On the Table')} value={standing} />
      <Figure label={tr('Out of Action')} value={fallen} tone={fallen ? 'danger' : undefined} />
      <Figure label={tr('Activated')} value={activated} />
    </View>
  )
})

function removeTheirFighter(): void {
  // Taken before the edit, because the question is about the battle in which the fighter was still
  // standing. If fallingEnemyHadActivated gives true or false, the answer is known and nobody is
  // asked; only undefined leads to the question.
  const { battle } = gangs.view()
  gangs.editBattle(theirFighterFalls)
  if (!battle || fallingEnemyHadActivated(battle) !== undefined) return
  askIfActivated({
    eyebrow: tr('NECROMUNDA'),
    title: tr('Had it activated this round?'),
    // The fall is already stored at this point, so a yes is a second edit on top of it. A no gets
    // no handler here.
    onYes: () => gangs.editBattle(withLastFallenActivated),
  })
}

/**
 * A handler is left out at either end of the range, so this control can't take the count below 0
 * or above THEIR_CREW_MAX.
 */
const TheirCrew = memo(function TheirCrew({ size }: { size: number }) {
  useThemeRepaint()
  return (
    <View style={rowStyles.row}>
      <Text style={rowStyles.name}>{tr('Their Fighters Standing')}</Text>
      <StepControl
        compact
        label={tr('Their Fighters Standing')}
        value={size}
        onMinus={size > 0 ? removeTheirFighter : undefined}
        onPlus={size < THEIR_CREW_MAX ? () => gangs.editBattle(theirFighterArrives) : undefined}
      />
    </View>
  )
})

/**
 * Buttons for manual tracking. If a fighter fell this round, the first press shows the Bottle check and only the second
 * ends the round.
 */
function ManualTrackingButtons({ battle, fighters, wayToEnd }: SummaryPanelProps) {
  // Holds the round in which the check was shown, not just a yes or no, so it lapses by itself
  // when the round changes.
  const [checked, setChecked] = useState<number>()
  const { round } = battle
  const due = fallenThisRound(battle) > 0
  // If a fighter falls in round 3, the first press sets checked to 3, which shows the callout and
  // renames the button to Next Round; the second press runs nextRound. In round 4 checked is still
  // 3, so a new fall brings up the check again. If nobody fell, the first press ends the round at
  // once.
  const showsCheck = due && checked === round
  return (
    <>
      {showsCheck && <BottleCallout battle={battle} fighters={fighters} />}
      <BottleOutNote battle={battle} />
      <View style={rowStyles.buttons}>
        <AccentButton
          title={showsCheck ? tr('Next Round') : tr('End Round')}
          style={rowStyles.half}
          onPress={singleTap(() => (due && !showsCheck ? setChecked(round) : gangs.editBattle(nextRound)))}
        />
        <AccentButton variant="outline" title={tr('End Battle')} style={rowStyles.half} {...wayToEnd} />
      </View>
      {undoLastStep(battle) !== battle && (
        <View style={rowStyles.row}>
          <UndoLast onUndo={() => gangs.editBattle(undoLastStep)} />
        </View>
      )}
    </>
  )
}
