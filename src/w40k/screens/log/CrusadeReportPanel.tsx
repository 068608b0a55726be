/*
 * Draws the Crusade part of a battle report. `crusadeGameOf` combines the battle with the stored
 * lists, and the `settled` flag of the game it returns picks both the caption and the button.
 * Until the game is settled, the button opens the settle sheet, which gets the same game and
 * battle; after that it leads to the force's own page. An effect also brings the battle into line
 * with the force when only the force knows about the settling.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import { crusadeGameOf } from '@/w40k/battle/rules/formats/crusade'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { SettleSheet } from '../crusade/SettleSheet'
import { useUpdateTallyFromLog } from '../crusade/useUpdateTallyFromLog'
import { useIsReopened } from '../tracker/ReopenBattle'

/** For a Crusade battle: shows whether its results have been added to the force, or a button to add them. */
export function CrusadeReportPanel({ battle }: { battle: BattleRecord }) {
  const wayTo = useWayToPage()
  const updateBattle = useBattles((state) => state.updateBattle)
  // `lists` is only selected to re-render whenever a list changes.
  const { getRoster } = useRosters((state) => ({ getRoster: state.getRoster, lists: state.allRosters }))
  const settling = useSheetController<'battle'>()
  const isReopened = useIsReopened(battle.id)
  const game = crusadeGameOf(battle, getRoster)
  const forceId = game?.force.id
  // Compared with `true`, so that a battle without a Crusade game gives false here and never
  // undefined.
  const settled = game?.settled === true

  // True if the force has this battle's results, but the battle isn't marked as settled. An older copy may have
  // replaced it.
  const unmarked = settled && !battle.crusade
  // Once the battle comes back with `crusade` set, `unmarked` is false and there is nothing more
  // to write. `settledAt` gets the time of this write, not the time at which the force took the
  // results.
  usePageEffect(() => {
    if (unmarked && forceId)
      updateBattle(battle.id, { crusade: { forceId, settledAt: new Date().toISOString() } })
  }, [unmarked, forceId, battle.id, updateBattle])

  // Hooks must run in the same order on every render, so this one stands before the early return
  // and has to accept an undefined force.
  useUpdateTallyFromLog(game?.force)
  if (!game) return null
  const agendas = battle.crusadeGame?.agendas ?? []
  return (
    <Panel accent title={tr('Crusade')}>
      <View style={styles.rows}>
        <Text variant="subheading">{tg(game.force.name)}</Text>
        <Text variant="caption" tone="secondary">
          {settled ? tr('Settled.') : tr('Not settled yet.')}
        </Text>
        {agendas.length > 0 && (
          <Text variant="caption" tone="muted">
            {tr('Agendas: {names}', { names: agendas.map((name) => tg(name)).join(', ') })}
          </Text>
        )}
        {settled ? (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Open the Force')}
            {...wayTo('crusade/[id]', { id: game.force.id })}
          />
        ) : (
          <AccentButton
            fullWidth
            title={tr('Settle the Battle')}
            disabled={isReopened}
            {...settling.way('battle')}
          />
        )}
      </View>
      <SheetHost of={settling}>
        {(_, isOpen) =>
          isOpen && !settled && <SettleSheet game={game} battle={battle} onClose={settling.close} />
        }
      </SheetHost>
    </Panel>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.two } }))
