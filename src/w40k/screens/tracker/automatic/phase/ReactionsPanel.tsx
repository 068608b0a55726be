/*
 * Shows what can be used in reply to the current turn, in one collapsible panel. The rows come as
 * two lists: `items`, which have actions, and `theirs`, which are the opponent's and read-only.
 * Whose turn it is decides the headings, the accent and, on a phone that isn't linked, who pays.
 * While the panel is folded, a summary counts and names the rows of both lists.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isLinked } from '@/w40k/battle/engine/battle'
import { useBattleSession } from '../../useSession'
import type { SectionProps } from '../../view'
import { HiddenRows, RowList } from './RowList'
import { hasReactions, useReactingPlayerRows } from './usePhaseRows'

/** What can be used in response to the current turn; on a linked phone also what the opponent can use. */
export function ReactionsPanel({ view, hold }: SectionProps) {
  const [folded, toggle] = usePanelCollapsed('reactive')
  const rows = useReactingPlayerRows()
  const { items, theirs } = rows
  const isShown = useBattleEngine(hasReactions)
  const lists = useBattleEngine((engine) => engine.priorityList)
  const turn = useBattleSession((session) => session.activeTurn)
  // On a linked phone 'me' pays, whoever's turn it is. Otherwise the side that reacts pays: in the
  // turn of 'me', that is 'opponent'.
  const payer = useBattleSession<Side>((session) => (isLinked(session) ? 'me' : flip(session.activeTurn)))
  if (!isShown) return null
  const headingOf = (side: Side, stratagems: boolean) => {
    const values = { side: view.sides[side].name.toUpperCase() }
    return stratagems ? tr('{side} · STRATAGEMS', values) : tr('{side} · REACTIONS', values)
  }
  const onlyTheirs = theirs.length > 0 && !items.length
  // The opponent's rows are stratagems in their own turn and reactions in the other. They name the
  // whole panel only if there are no `items`.
  const areStratagems = onlyTheirs && turn === 'opponent'
  const theirHeading = headingOf('opponent', turn === 'opponent')
  // In the opponent's turn with rows in both lists, the title is 'me' with REACTIONS, so the
  // opponent's heading is shown above their rows. If only `theirs` has rows, or it is the turn of
  // 'me', title and heading are equal and the second one is left out.
  const title = areStratagems ? theirHeading : headingOf(flip(turn), false)
  // Without `as const`, the seat would be typed as string and not fit TurnRole.
  const common = { view, seat: 'reacting' } as const
  return (
    <Panel
      title={title}
      titleName={view.sides[areStratagems ? 'opponent' : flip(turn)].name.toUpperCase()}
      accentColor={view.sides[flip(turn)].accent}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      collapsedSummary={<Summary rows={rows} stratagems={areStratagems} />}
      hold={hold}
    >
      <View style={styles.panel}>
        <RowList {...common} items={items} list={lists.reacting} side={payer} />
        {theirs.length > 0 && theirHeading !== title && (
          <Text variant="label" tone="muted">
            {theirHeading}
          </Text>
        )}
        <RowList {...common} readOnly items={theirs} list={lists.theirs} side="opponent" />
        <HiddenRows seat="reacting" />
      </View>
    </Panel>
  )
}

interface SummaryProps {
  rows: ReturnType<typeof useReactingPlayerRows>
  stratagems: boolean
}

function Summary({ rows: { items, theirs }, stratagems }: SummaryProps) {
  // The same order as in the open panel. One row in `items` and two in `theirs` are counted as 3.
  const listed = [...items, ...theirs]
  const names = listed.map(({ row }) => tgRule(row.name)).join(', ')
  return (
    <Text variant="caption" tone="muted" numberOfLines={2}>
      {stratagems
        ? trn(listed.length, '{n} stratagem · {names}', '{n} stratagems · {names}', { names })
        : trn(listed.length, '{n} reaction · {names}', '{n} reactions · {names}', { names })}
    </Text>
  )
}

const styles = themedSheet(() => ({ panel: { gap: Spacing.one } }))
