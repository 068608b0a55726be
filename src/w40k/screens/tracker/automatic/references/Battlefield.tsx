/*
 * Shows the battlefield panels that suit the current game: one for each of two special formats, or
 * a terrain layout with its picture and a caption. The session decides the format, and
 * useBattleBoard supplies the board that the layout panel draws.
 */
import { View } from 'react-native'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { isKotcGame, isPatrolGame } from '@/w40k/battle/rules/formats/gameTypes'
import type { BattleBoard } from '@/w40k/boards/battleBoard'
import { BoardPicture } from '../../battlefield/BattlefieldPanel'
import { KotcBattlefield } from '../../battlefield/KotcBattlefield'
import { PatrolBattlefield } from '../../battlefield/PatrolBattlefield'
import { useBattleBoard } from '../../battlefield/useBattleBoard'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import { useBattleSession } from '../../useSession'

/** The battlefield, with the rules of the game format for it. */
export function Battlefield({ view: { sides }, hold }: RoundIndependentSectionProps) {
  const isKotc = useBattleSession(isKotcGame)
  const isPatrol = useBattleSession(isPatrolGame)
  // Looked up for every format, since a hook can't be called conditionally; the kind check below
  // decides whether the board is used.
  const board = useBattleBoard(sides)
  const [flipped] = usePanelCollapsed('mapFlip')
  const common = { defaultCollapsed: true, sides, hold }
  // A Patrol game suppresses the layout panel even if a layout board exists. The other format
  // doesn't, so its panel and the layout can appear together. A board that is missing or of
  // another kind adds nothing.
  return (
    <View style={styles.panels}>
      {isKotc && <KotcBattlefield {...common} />}
      {isPatrol && <PatrolBattlefield {...common} flipped={flipped} />}
      {!isPatrol && board?.kind === 'layout' && <Layout board={board} hold={hold} />}
    </View>
  )
}

/**
 * Narrowing the union here lets the components below read board.layout without checking the kind
 * again. The caller must have made that check.
 */
type LayoutBoard = Extract<BattleBoard, { kind: 'layout' }>

const Layout = ({ board, hold }: { board: LayoutBoard } & Pick<RoundIndependentSectionProps, 'hold'>) => (
  <Panel title={tr('Terrain Layout {v}', { v: board.layout.v })} collapsible defaultCollapsed hold={hold}>
    <LayoutPicture board={board} />
  </Panel>
)

function LayoutPicture({ board }: { board: LayoutBoard }) {
  // Either disposition can be missing from the session, so both get a default and tg is handed a
  // string in any case.
  const { myDisposition = '', opponentDisposition = '' } = useBattleSession((session) => session)
  return (
    <>
      <BoardPicture board={board} />
      <Text variant="caption" tone="muted">
        {tr(
          '{dispositionName} vs {dispositionName2}, layout {v}. Chosen at Battle Setup; a mid-game change there updates this map.',
          {
            dispositionName: tg(myDisposition),
            dispositionName2: tg(opponentDisposition),
            v: board.layout.v,
          },
        )}
      </Text>
    </>
  )
}

const styles = themedSheet(() => ({ panels: { gap: Spacing.two } }))
