import { type ReactElement, useCallback, useDeferredValue, useMemo, useState } from 'react'
import type { BySide } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { ListScreen } from '@/ui/ListScreen'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { BattleRecord } from '@/w40k/battle/records'
import { fullReport } from '@/w40k/battle/report/moves'
import { noLogText, reportCountsText, shortNoLogText } from '@/w40k/battle/report/transcript'
import { type BattleReportRow, BattleReportRowView, battleReportRows } from './battleReportRows'
import { sideColours } from './sideColours'

type Row = BattleReportRow | { type: 'head'; key: string } | { type: 'foot'; key: string }

const keyOf = ({ key }: Row) => key
const typeOf = ({ type }: Row) => type

interface ReportPageProps {
  battle: BattleRecord
  /** Names of the two sides, for a reader who played on neither. */
  seats?: BySide<string>
  summary: ReactElement
  /** Whether the page has a full report, with every move that the tracker recorded. */
  withMoves?: boolean
  /** Renders the foot of the page. Pass a new function only when the foot changes. */
  renderFoot: (unfolded: boolean) => ReactElement
}

/** A battle in full: its summary, its moves, and the actions for it. */
export function ReportPage({ battle, seats, summary, withMoves = true, renderFoot }: ReportPageProps) {
  const [unfolded, setUnfolded] = useState(false)
  // Deferred, so that the panel opens at once and its rows follow.
  const movesShown = useDeferredValue(withMoves && unfolded)
  const rows = useMemo<Row[]>(
    () => [
      ...(withMoves ? [{ type: 'head', key: 'head' } as const] : []),
      ...(movesShown ? battleReportRows(battle) : []),
      { type: 'foot', key: 'foot' },
    ],
    [battle, withMoves, movesShown],
  )
  const { me: mine, opponent: theirs } = sideColours(battle).inks
  const renderRow = useCallback(
    (row: Row) => {
      if (row.type === 'head') return <MovesHead battle={battle} unfolded={unfolded} onUnfold={setUnfolded} />
      if (row.type === 'foot') return renderFoot(unfolded)
      return <BattleReportRowView row={row} mine={mine} theirs={theirs} seats={seats} />
    },
    [battle, unfolded, mine, theirs, seats, renderFoot],
  )
  return <ListScreen rows={rows} renderRow={renderRow} keyOf={keyOf} typeOf={typeOf} head={summary} />
}

interface MovesHeadProps {
  battle: BattleRecord
  unfolded: boolean
  onUnfold: (unfolded: boolean) => void
}

function MovesHead({ battle, unfolded, onUnfold }: MovesHeadProps) {
  const { hasLog } = fullReport(battle)
  return (
    <Panel
      title={tr('Full Report')}
      collapsible
      collapsed={!unfolded}
      onCollapsedChange={(collapsed) => onUnfold(!collapsed)}
      collapsedSummary={
        <Text variant="caption" tone="muted">
          {hasLog ? reportCountsText(battle) : shortNoLogText(battle)}
        </Text>
      }
    >
      <Text variant={hasLog ? 'caption' : 'bodySm'} tone="muted">
        {hasLog
          ? tr('Every move the tracker recorded, in order. A struck-through line was undone during the game.')
          : noLogText(battle)}
      </Text>
    </Panel>
  )
}
