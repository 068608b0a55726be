/*
 * Compares the result stored for a battle with the claim from the opponent's device, and lets the
 * player settle the difference. The claim comes from `useDisputedResult`, and the panel stays
 * empty while there is none. Opening the battle asks for fresh claims and applies event rulings.
 * Accepting goes through `gameClaims.accept` at once, while keeping one's own result asks for
 * confirmation and then dismisses the claim.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { gameClaims, useDisputedResult } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import { playerNames } from '@/w40k/battle/report/facts'
import { RESULT_META } from '@/w40k/battle/rules/results'
import { applyRulingsForBattle } from '../events/applyRulingsToLog'

/**
 * Shown if the other phone reports a different result for a linked game. One of the players can accept the other's
 * result, or the organizer of their event decides.
 */
export function DisputePanel({ battle }: { battle: BattleRecord }) {
  const { id, myScore, opponentScore } = battle
  const claim = useDisputedResult(id)
  const [isAsking, setAsking] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: ask only once, when the battle is opened
  usePageEffect(() => {
    // Neither call is awaited, so the panel draws at once from the claim it already has.
    void gameClaims.refresh()
    void applyRulingsForBattle(battle)
  }, [])
  // The effect above is set up before this return, so claims are refreshed even for a battle that
  // has none yet.
  if (!claim) return null

  const accept = async () => {
    setAsking(true)
    // True means that the opponent accepted this player's result first, so the player is told that
    // it stands. On false, no message is shown.
    const isMineTaken = await gameClaims.accept(id)
    setAsking(false)
    if (isMineTaken)
      confirm({
        eyebrow: tr('RESULT'),
        title: tr('Your Result Stands'),
        message: tr('{oppName} has already accepted your tally.', {
          oppName: playerNames(battle).opponent,
        }),
      })
  }
  // Cancel leaves the claim in place, so the panel stays.
  const keepMine = () =>
    confirm({
      title: tr('Keep Your Result?'),
      message: tr(
        'The game will stay disputed. It won’t count in community stats unless one of you accepts the other’s tally.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Keep Mine'), onPress: () => gameClaims.dismiss(id) },
      ],
    })
  // The claim is already told from this player's side: its `myScore` is what the other device
  // gives this player. It can therefore be compared with the battle's own scores without swapping.
  const { myScore: mine, opponentScore: theirs, result } = claim
  // If the scores are the same, the phones disagree on who won.
  const isSameScore = mine === myScore && theirs === opponentScore
  // With 70-70 on both devices the scores alone would look identical, so the label of the claimed
  // result is added after them. With 70-65 here and 72-65 in the claim, the numbers show the
  // difference and only "72-65" appears.
  const ending = isSameScore && result ? ` · ${tr(RESULT_META[result].label)}` : ''
  return (
    <Panel title={tr('Opponent Reports a Different Result')} accent accentColor={Palette.warning}>
      <View style={styles.rows}>
        <Text variant="bodySm">
          {tr('{oppName}’s device reports this game ended', { oppName: playerNames(battle).opponent })}{' '}
          <Text variant="bodySm" tone="warning">{`${mine}-${theirs}${ending}`}</Text>{' '}
          {tr(
            '(you have {myScore}-{opponentScore}). Until one of you accepts the other’s tally, the game is disputed and doesn’t count in community stats.',
            { myScore, opponentScore },
          )}
        </Text>
        <AccentButton
          fullWidth
          title={tr('Accept Their Tally ({myScore}-{opponentScore})', {
            myScore: mine,
            opponentScore: theirs,
          })}
          disabled={isAsking}
          onPress={accept}
        />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Keep My Result')}
          disabled={isAsking}
          onPress={keepMine}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.three } }))
