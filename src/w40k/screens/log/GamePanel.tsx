/*
 * Lists the facts of a battle as rows, followed by both clock times and a drawing of the arena
 * where they apply. The facts come from `gameFacts`, each with the side it belongs to, and
 * `sideColours` turns that side into the colour of the row's bar. The same colours go to the arena
 * drawing.
 */
import { View } from 'react-native'
import { formatClock } from '@/battle/clock'
import { tr } from '@/i18n/tr'
import { SvgPicture } from '@/platform/SvgPicture'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import type { BattleRecord } from '@/w40k/battle/records'
import { gameFacts } from '@/w40k/battle/report/facts'
import { playsInArena } from '@/w40k/battle/rules/formats/kotcBattle'
import { arenaBoard, arenaOptsFor } from '@/w40k/boards/battleBoard'
import { ReportRow } from './ReportRow'
import { sideColours } from './sideColours'

/** Details of the game, each player's time, and the arena if the game was played in one. */
export function GamePanel({ battle }: { battle: BattleRecord }) {
  const { mode } = useFactionTheme()
  const { clock } = battle
  const { markOf, inks } = sideColours(battle)
  const facts = gameFacts(battle)
  // Either the facts or the clock is enough to show the panel, so it is left out only when both
  // are missing.
  if (!facts.length && !clock) return null
  return (
    <Panel title={tr('Game')}>
      <View style={styles.rows}>
        {facts.map(({ side, ...fact }) => (
          <ReportRow key={fact.label} {...fact} accent={markOf(side)} />
        ))}
        {clock && (
          <>
            <ReportRow label={tr('Your time')} value={formatClock(clock.me)} accent={markOf('me')} />
            <ReportRow
              label={tr('{oppName}’s time', { oppName: tr('Opponent') })}
              value={formatClock(clock.opponent)}
              accent={markOf('opponent')}
            />
          </>
        )}
        {playsInArena(battle) && (
          <Arena mode={mode} mine={inks.me} theirs={inks.opponent} defender={battle.defender} />
        )}
      </View>
    </Panel>
  )
}

/**
 * The props are typed by the first parameter of `arenaOptsFor`, so a change to that function shows
 * up as a type error where `Arena` is rendered.
 */
function Arena(sides: Parameters<typeof arenaOptsFor>[0]) {
  const board = arenaBoard(arenaOptsFor(sides))
  return (
    <View style={styles.board}>
      <SvgPicture svg={board.svg()} aspect={board.aspect} label={tr('Colosseum')} />
    </View>
  )
}

/**
 * The board fills a narrow panel, but stops growing at a width of 240 and is then centred.
 */
const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  board: { width: '100%', maxWidth: 240, alignSelf: 'center' },
}))
