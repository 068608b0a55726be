/*
 * Shows the table of a battle in this format inside a collapsible panel, with the format's rules.
 * The outer component reads the session just for the one-line summary. The inner one fetches the
 * board, the twist and the rules, and chooses between the arena picture with its guide and a plain
 * note for a table of the players' own.
 */
import { View } from 'react-native'
import type { BySide } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import type { HoldHandlers } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { KOTC_SETUP_LINES, kotcRuleLines, playsInArena } from '@/w40k/battle/rules/formats/kotcBattle'
import { arenaLegendAspect, arenaLegendSvg } from '@/w40k/boards/arenaKey'
import { twistByName } from '@/w40k/data/twists'
import { useBattleSession } from '../useSession'
import type { SideLook } from '../view'
import { BattlefieldPanel, BoardPicture, LayoutLegend, NamedRule } from './BattlefieldPanel'
import { useBattleBoard } from './useBattleBoard'

/**
 * Everything except `sides` and `showTwist` is passed on to `BattlefieldPanel` unchanged.
 */
interface KotcBattlefieldProps {
  sides: BySide<SideLook>
  /** Set if the screen shows the twist nowhere else. */
  showTwist?: boolean
  defaultCollapsed?: boolean
  hold?: HoldHandlers
}

/** The Colosseum, or the table that the players chose in its place. */
export function KotcBattlefield({ sides, showTwist = false, ...panel }: KotcBattlefieldProps) {
  // Names the table first and then the twist, so a collapsed panel still tells both, or says that
  // there is no twist.
  const summary = useBattleSession((session) => {
    const table = playsInArena(session) ? tr('Colosseum') : tr('Other table')
    return `${table} · ${session.twist ? tg(session.twist) : tr('No Twist')}`
  })
  return (
    <BattlefieldPanel {...panel} icon="laurel" summary={summary}>
      <Table sides={sides} showTwist={showTwist} />
    </BattlefieldPanel>
  )
}

/**
 * A component of its own because of the rule on the panel's `children`: its hooks and the drawing
 * of the board wait until the panel mounts it.
 */
function Table({ sides, showTwist }: Pick<KotcBattlefieldProps, 'sides' | 'showTwist'>) {
  const board = useBattleBoard(sides)
  // Narrows the board to the arena kind. An undefined board and a board of another kind both lead
  // to the note about the players' own table, without picture or legend.
  const arena = board?.kind === 'arena' ? board : undefined
  const battle = useBattleSession((session) => session)
  // May find nothing, so the twist's text and terrain note are read with `?.`. The heading uses
  // the name stored in the battle instead, and therefore doesn't depend on this lookup.
  const twist = twistByName(battle.twist)
  return (
    <View style={styles.body}>
      {showTwist && (
        <NamedRule
          name={
            battle.twist
              ? tr('TWIST · {toUpperCase}', { toUpperCase: tg(battle.twist).toUpperCase() })
              : tr('No Twist')
          }
          text={twist?.text}
        />
      )}
      {arena ? (
        <>
          <BoardPicture board={arena} />
          <Text variant="caption" tone="muted" style={styles.centred}>
            {tr(KOTC_SETUP_LINES.arenaGuide)}
          </Text>
          {twist?.terrainNote && (
            <Text variant="caption" tone="accent" style={styles.centred}>
              {tg(twist.terrainNote)}
            </Text>
          )}
        </>
      ) : (
        <Text tone="muted">{tr('Played on a table of the players’ own.')}</Text>
      )}
      {kotcRuleLines(battle).map(({ name, text }) => (
        <NamedRule key={name} name={tr(name)} text={tr(text)} />
      ))}
      {arena && <LayoutLegend svg={arenaLegendSvg} aspect={arenaLegendAspect()} />}
    </View>
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.three },
  centred: { textAlign: 'center' },
}))
