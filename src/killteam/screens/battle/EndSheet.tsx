/*
 * Renders the sheet that closes a battle: both primary ops, each side's points, who won and a
 * button that saves. What it displays is worked out from the battle prop on each render, with our
 * side and theirs going through the same row. Saving works on the battle held by the rosters store
 * instead: it is turned into a game, added to its roster's record and then cleared from the store.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { resultFromScores } from '@/basics/gameResult'
import { sheetStaysClosed } from '@/battle/sheetStaysClosed'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { gameOf, type KTSideScore, scores } from '../../battle/scoring'
import { KT_OPS } from '../../data/game'
import { recordGame } from '../../lists/games'
import type { KTBattle, KTSide } from '../../lists/records'
import { rosters } from '../../lists/rosters'
import { KT_SIDES, sideName } from './ScorePanels'
import { PrimaryPills } from './StrategyParts'

interface EndSheetProps {
  visible: boolean
  battle: KTBattle
  onClose: () => void
}

/** Shows the final score, and adds the game to the roster's record. */
export const EndSheet = memo(function EndSheet({ visible, battle, onClose }: EndSheetProps) {
  useThemeRepaint()
  const score = scores(battle, true)
  const { opponent } = battle
  // Our total goes in first, so a win is ours and a loss names the opponent. The keys have to
  // match what resultFromScores returns, since its answer picks the text directly.
  const result = {
    win: tr('You win'),
    loss: tr('{name} wins', { name: opponent }),
    draw: tr('A draw'),
  }[resultFromScores(score.us.total, score.them.total)]
  // The steps run in a fixed order: close the sheet, record the game on the roster, clear the
  // battle, then tell the player. Because clearing comes after recording, an error thrown while
  // recording leaves the battle in the store.
  const save = () => {
    onClose()
    // Read at the time of the press, because the battle prop in this closure stays what it was
    // when the sheet last rendered, even after the store has been cleared.
    const { battle: finished } = rosters.view()
    // Ignore a second press: the battle has already been stored as a game.
    if (!finished) return
    // The game is stamped with the moment of saving, as an ISO string in UTC.
    const game = gameOf(finished, new Date().toISOString())
    rosters.editAside(finished.rosterId, (roster) => recordGame(roster, game))
    rosters.setBattle(null)
    confirm({
      eyebrow: tr('KILL TEAM'),
      title: tr('Saved.'),
      message: tr('You’ll find this battle on its roster’s page and in your statistics.'),
    })
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      eyebrow={tr('KILL TEAM')}
      icon="battle"
      title={tr('End of the Battle')}
      primary={{ title: tr('Save to Roster'), onPress: save }}
    >
      <View style={rowStyles.roomy}>
        <PrimaryPills battle={battle} side="us" label={tr('Your Primary Op')} />
        <PrimaryPills battle={battle} side="them" label={tr('Their Primary Op')} />
        <Labelled tone="muted" label={tr('Final Score')}>
          {KT_SIDES.map((side) => (
            <FinalRow key={side} name={sideName(battle, side)} side={battle[side]} score={score[side]} />
          ))}
        </Labelled>
        <Text variant="heading">{result}</Text>
        <Text variant="caption" tone="muted">
          {tr('The higher kill grade at the end scores 1 more on the kill op, counted above.')}
        </Text>
      </View>
    </CrusadeSheet>
  )
}, sheetStaysClosed)

/**
 * Adds nothing up itself: the total and its parts come ready from scores, and the side is needed
 * just for the name of its primary op.
 */
function FinalRow({ name, side, score }: { name: string; side: KTSide; score: KTSideScore }) {
  const { crit, tac, kill, bonus, total } = score
  // Nothing is found while the side has no primary op, and the row then reads "None" beside
  // whatever bonus was scored.
  const primary = KT_OPS.find(({ id }) => id === side.primary)
  return (
    <View style={styles.final}>
      <View style={rowStyles.name}>
        <Text variant="subheading" numberOfLines={1}>
          {name}
        </Text>
        <Text variant="caption" tone="muted">
          {tr('Crit {c} · Tac {t} · Kill {k} · Primary ({p}) +{x}', {
            c: crit,
            t: tac,
            k: kill,
            p: primary ? tr(primary.name) : tr('None'),
            x: bonus,
          })}
        </Text>
      </View>
      <Text variant="statLg">{total}</Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  final: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
}))
