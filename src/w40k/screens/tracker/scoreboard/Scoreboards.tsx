import type { Side } from '@/battle/sides'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { AccentScope } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { HoldSection } from '@/ui/arrange/ArrangeList'
import { missionLimits, secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { battleReadySides, sessionBattlePoints } from '@/w40k/battle/rules/results'
import { useBattleSession } from '../useSession'
import type { SectionProps, TrackerView } from '../view'
import { Scoreboard } from './Scoreboard'

/** Adjusts the command points of a side. */
type AdjustCp = (side: Side, step: number) => void

interface BoardsProps extends SectionProps {
  onAdjustCp?: AdjustCp
  /** Whether the side's command points can be adjusted. */
  adjusts?: (side: Side) => boolean
}

/** Both sides' scoreboards, the player's own first. They collapse together. */
export function Scoreboards({ view, hold, onAdjustCp, adjusts = () => true }: BoardsProps) {
  return (
    <HoldSection hold={hold} style={styles.boards}>
      {(['me', 'opponent'] as const).map((side) => (
        <Board key={side} side={side} view={view} onAdjustCp={adjusts(side) ? onAdjustCp : undefined} />
      ))}
    </HoldSection>
  )
}

function Board({ side, view, onAdjustCp }: { side: Side; view: TrackerView; onAdjustCp?: AdjustCp }) {
  const [collapsed, toggle] = usePanelCollapsed('boards')
  const board = useBattleSession((session) => ({
    score: session[side],
    active: session.activeTurn === side && !view.isPast,
    battleReady: battleReadySides(session)[side],
    secondaries: secondariesPlayed(session),
    limits: missionLimits(session),
    battlePoints: sessionBattlePoints(session)?.[side],
  }))
  const { name, accent, bright } = view.sides[side]
  return (
    <AccentScope accent={accent} bright={bright}>
      <Scoreboard
        {...board}
        name={name}
        tint={accent}
        collapsed={collapsed}
        onToggle={toggle}
        onAdjustCp={onAdjustCp && ((step) => onAdjustCp(side, step))}
      />
    </AccentScope>
  )
}

const styles = themedSheet(() => ({ boards: { flexDirection: 'row', gap: Spacing.two } }))
