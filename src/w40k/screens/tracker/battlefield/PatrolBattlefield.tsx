/*
 * Shows the map of a patrol battle with its layout, the setup line, both sides' missions and the
 * format's rules, inside a collapsible panel. The outer component needs just the layout for the
 * summary, while the inner one reads the whole session. Parts whose data is not there yet are left
 * out one by one, so the panel also works before the layout or a patrol has been chosen.
 */
import { View } from 'react-native'
import type { BySide } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import type { HoldHandlers } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import {
  PATROL_SETUP_LINES,
  patrolLayoutText,
  patrolOf,
  patrolRuleLines,
} from '@/w40k/battle/rules/formats/patrolBattle'
import { terrainLegendAspect, terrainLegendSvg } from '@/w40k/boards/layoutKey'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { useBattleSession } from '../useSession'
import type { SideLook } from '../view'
import { BattlefieldPanel, BoardPicture, LayoutLegend, NamedRule } from './BattlefieldPanel'
import { useBattleBoard } from './useBattleBoard'

/**
 * `sides` supplies the colours for the board and the names above the missions. The fields after
 * `flipped` go straight to `BattlefieldPanel`.
 */
interface PatrolBattlefieldProps {
  sides: BySide<SideLook>
  /** Turns the map by 180°. */
  flipped?: boolean
  defaultCollapsed?: boolean
  hold?: HoldHandlers
}

/** The small table of a Combat Patrol battle, and both sides' missions. */
export function PatrolBattlefield({ sides, flipped, ...panel }: PatrolBattlefieldProps) {
  // Without a layout the summary falls back to the name of the format.
  const v = useBattleSession((session) => session.terrainLayout)
  return (
    <BattlefieldPanel {...panel} icon="banner" summary={v ? tr('Layout {v}', { v }) : tr(PATROL.name)}>
      <Table sides={sides} flipped={flipped} />
    </BattlefieldPanel>
  )
}

/**
 * Kept apart from the panel so that the board is built only when the panel mounts its content.
 */
function Table({ sides, flipped }: Pick<PatrolBattlefieldProps, 'sides' | 'flipped'>) {
  const board = useBattleBoard(sides, flipped)
  // Only a board of the layout kind is drawn here. Otherwise the picture and the legend both
  // disappear, and the missions and rules stay.
  const table = board?.kind === 'layout' ? board : undefined
  const battle = useBattleSession((session) => session)
  // The check comes first, so `patrolLayoutText` is called only for a battle that has a layout.
  const layout = battle.terrainLayout && patrolLayoutText(battle)
  return (
    <View style={styles.body}>
      {layout && <Text tone="accent">{layout}</Text>}
      {table && <BoardPicture board={table} />}
      <Text variant="bodySm" tone="secondary">
        {tr(PATROL_SETUP_LINES.table)}
      </Text>
      {(['me', 'opponent'] as const).map((side) => {
        // A side without a patrol or mission gives a falsy value, which renders no rule for that
        // side and leaves the other side's in place.
        const mission = patrolOf(battle, side)?.mission
        return (
          mission && (
            <NamedRule
              key={side}
              name={`${sides[side].name} · ${tg(mission.name)}`}
              text={mission.info.rules}
            />
          )
        )
      })}
      {patrolRuleLines(battle).map(({ name, text }, at) => (
        <NamedRule key={at} name={name} text={text} />
      ))}
      {table && <LayoutLegend svg={terrainLegendSvg} aspect={terrainLegendAspect()} />}
    </View>
  )
}

const styles = themedSheet(() => ({ body: { gap: Spacing.three } }))
