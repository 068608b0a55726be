/*
 * Shows the last few events of the battle and the way out of it. The section takes from the round
 * view just what these two need, and the leave button is exported because it is needed elsewhere
 * when the log is folded. Which way out it offers depends on the seat of this phone and on whether
 * the battle is over.
 */
import { View } from 'react-native'
import { memoizedSection } from '@/battle/memoizedSection'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { hh3LogText } from '../../battle/records'
import { withoutRepeatedCorrections } from '../../battle/session'
import { useHH3Battle } from '../../battle/useHH3Battle'
import { useLeaveBattle } from './leaving'
import type { RoundView } from './view'

const LINES_SHOWN = 6

interface WayOutProps extends Pick<RoundView, 'data' | 'forces' | 'page'> {
  isOver: boolean
}

/** The button that ends the battle, or that stops watching it. */
export function LeaveBattleButton({ isOver, ...view }: WayOutProps) {
  const watches = useHH3Battle(({ link }) => link?.seat === 'watch')
  const { askToAbandon, askToEnd, stopWatching } = useLeaveBattle()
  // Watching is tested first, so a spectator can only leave the link, even after the battle is
  // over. For a player, a finished battle is discarded and a running one is ended.
  const way = watches
    ? { title: tr('Leave The Link'), onPress: stopWatching }
    : isOver
      ? { title: tr('End And Discard This Battle'), onPress: askToAbandon }
      : { title: tr('End Battle'), onPress: () => askToEnd(view) }
  return <AccentButton fullWidth variant="ghost" accentColor={Palette.danger} {...way} />
}

/** The latest events, and the button that ends the battle. */
export const LogSection = memoizedSection(
  ({ data, session, forces, page }: RoundView) => ({
    data,
    log: session.log,
    isOver: session.turn.over,
    forces,
    page,
  }),
  function Log({ view, hold }) {
    const [folded, toggle] = usePanelCollapsed('hh3Log')
    // What remains after taking out the log is exactly what the leave button needs.
    const { log, ...battle } = view
    // Repeated corrections go before the cut, so they don't use up places: of nine remaining
    // lines, the last six are shown.
    const lines = withoutRepeatedCorrections(log).slice(-LINES_SHOWN)
    // Undefined for an empty log, in which case the folded panel has no summary.
    const last = lines.at(-1)
    return (
      <Panel
        title={tr('Log')}
        hold={hold}
        collapsible
        collapsed={folded}
        onCollapsedChange={toggle}
        collapsedSummary={
          last && (
            <Text variant="caption" tone="secondary" numberOfLines={1}>
              {hh3LogText(last)}
            </Text>
          )
        }
      >
        <View style={rowStyles.column}>
          {lines.map((line, at) => (
            <Text key={`${line.at} ${at}`} variant="caption" tone="secondary">
              {hh3LogText(line)}
            </Text>
          ))}
          <LeaveBattleButton {...battle} />
        </View>
      </Panel>
    )
  },
)
