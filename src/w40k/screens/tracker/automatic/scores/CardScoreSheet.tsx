import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { LinkButton } from '@/ui/LinkButton'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { ScoringTickCounts } from '@/w40k/battle/records'
import { scoringLineKey } from '@/w40k/battle/rules/cards/primaryMissions'
import { cardTurnKey, queueCountLabel, secondaryWindowOpen } from '@/w40k/battle/rules/cards/scoringWindows'
import { cardWhenText, secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { maxPointsForCard } from '@/w40k/battle/rules/cards/secondaryRounds'
import { ActionBlock } from '../../../missions/ActionBlock'
import { FormLines } from '../../scoring/FormLines'
import { PointsLeft } from '../../scoring/PointsLeft'
import { effectiveTicks, pointsOfForm } from '../../scoring/scoringForm'
import { useBattleSession } from '../../useSession'
import { useTrackerFlow } from '../flow/TrackerFlow'
import type { TrackerSheetProps } from '../trackerSheets'
import { cardScoringForm, pointsOfCard, storeCardScore } from './cardForm'
import { DueCardActions } from './DueCardActions'
import { PhoneHandoverNote } from './PhoneHandoverNote'
import { PointsPad, PointsTotal } from './PointsPad'
import { SheetInSideColours } from './SheetInSideColours'

/**
 * Scores a secondary card, by its printed lines or as a number. When the card is due, the sheet opens by itself and
 * also asks whether to keep or discard the card; if it is dismissed, the card stays in hand.
 */
export function CardScoreSheet({ sheet, view, onClose }: TrackerSheetProps<'card'>) {
  const { side, name, round, due } = sheet
  const asked = useTrackerFlow(({ dueScores }) => dueScores.find(({ id }) => id === due))
  const { linked, noteAnswer, ...engine } = useBattleEngine((engine) => ({
    linked: engine.linked,
    scoreSecondary: engine.scoreSecondary,
    unscoreSecondary: engine.unscoreSecondary,
    noteAnswer: engine.noteAnswer,
  }))
  const battle = useBattleSession((session) => session)
  const mode = secondaryModeFor(battle, side)
  const most = maxPointsForCard(battle, side, round, name)
  const form = cardScoringForm(battle, sheet, asked?.ended)
  const base = form?.base ?? 0
  const scored = pointsOfCard(battle, sheet)
  /**
   * Whether the card already has points from the turn being scored, because the players went back and ended that turn
   * again.
   */
  const isAgain = due !== undefined && form !== undefined && (scored ?? 0) > base

  const [points, setPoints] = useState(scored ?? 0)
  const [ticked, setTicked] = useState<ScoringTickCounts>(form?.ticked ?? {})
  // Whether the player enters the card's total for the round as a number, instead of ticking lines. A sheet that opens
  // by itself starts with the lines, which score a single turn.
  const [adjusts, setAdjusts] = useState(points > 0 && !(due && form))
  const [anyway, setAnyway] = useState(false)

  const window = round === battle.round ? secondaryWindowOpen(battle, name, side, linked) : undefined
  const isShut = scored === undefined && !due && !window?.open && !anyway
  const onPad = adjusts || !form
  const isList = !onPad && form.blocks[0]?.alt === true
  const total = onPad ? points : pointsOfForm(form, ticked)
  const score = (vp: number, ticks = onPad ? undefined : effectiveTicks(form, ticked)) => {
    storeCardScore(engine, sheet, { base: onPad ? 0 : base, points: vp, ticks, ended: asked?.ended })
    onClose()
  }
  const player = view.sides[side].name
  const moment = asked?.window === 'command' ? tr('END OF COMMAND PHASE') : tr('END OF TURN')
  const keep = () => {
    if (isAgain) return score(0, {})
    if (asked) noteAnswer(cardTurnKey(sheet, asked.ended))
    onClose()
  }
  const when = cardWhenText(name, mode)
  const { note, action } = secondaryInfo(name) ?? {}
  const scoreButton = !isList && (
    <AccentButton
      fullWidth={Boolean(due)}
      title={tr('Score {total} VP', { total })}
      disabled={!total || isShut}
      onPress={() => score(total)}
    />
  )
  return (
    <SheetInSideColours
      side={side}
      view={view}
      eyebrow={
        (due
          ? `${moment} · R${round} · ${player}`
          : tr('SCORE SECONDARY · R{secRound} · {v}', { secRound: round, v: player })) +
        queueCountLabel(asked?.spot)
      }
      title={tg(name)}
      caption={when ? tg(when) : undefined}
      leave={due ? undefined : tr('CANCEL')}
      onClose={onClose}
      action={
        !due && (
          <>
            {scored !== undefined && (
              <AccentButton
                variant="ghost"
                accentColor={Palette.danger}
                title={tr('CLEAR SCORE')}
                onPress={() => {
                  engine.unscoreSecondary(name, round, side)
                  onClose()
                }}
              />
            )}
            {scoreButton}
          </>
        )
      }
    >
      <PhoneHandoverNote due={due} view={view} />
      {form && (base > 0 || !form.blocks[0]?.alt) && (
        <Text variant="label" tone="accent">
          {base > 0
            ? [
                tr('{primaryBase} already scored', { primaryBase: base }),
                tr('+{primaryWindowCap} max', { primaryWindowCap: form.cap }),
              ].join(' · ')
            : tr('Maximum {secCap} VP', { secCap: most })}
        </Text>
      )}
      {base === 0 && <PointsLeft side={side} round={round} card={name} />}
      {isShut && (
        <View style={styles.shut}>
          <Text variant="caption" tone="warning" style={styles.text}>
            {tr('Not its scoring window{v}', { v: window?.why ? ` · ${tg(window.why)}` : '' })}
          </Text>
          <LinkButton small label={tr('SCORE ANYWAY')} onPress={() => setAnyway(true)} />
        </View>
      )}
      {onPad ? (
        <>
          <Text variant="caption" tone="secondary">
            {adjusts ? tr('Already scored · adjust up or down.') : tr('Enter the VP scored.')}
          </Text>
          <PointsPad value={points} max={most} onChange={setPoints} />
          {adjusts && form && (
            <LinkButton
              label={tr('Score it from the card instead')}
              align="center"
              onPress={() => setAdjusts(false)}
            />
          )}
        </>
      ) : (
        <SheetScrollView style={styles.lines} contentContainerStyle={choiceListStyle}>
          {isList ? (
            form.blocks[0]?.lines.map(({ text, vp }, l) => (
              <ChoiceRow
                key={text}
                dim={isShut || !form.cap}
                onPress={() => score(vp, { [scoringLineKey(0, l)]: 1 })}
              >
                <Text style={styles.text}>{tg(text)}</Text>
                <Text variant="mono" tone="accent">
                  {tr('{vp} VP', { vp: Math.min(vp, form.cap) })}
                </Text>
              </ChoiceRow>
            ))
          ) : (
            <FormLines form={form} ticked={ticked} onChange={setTicked} />
          )}
          {note && (
            <Text variant="caption" tone="muted">
              {tg(note)}
            </Text>
          )}
          {action && <ActionBlock action={action} />}
        </SheetScrollView>
      )}
      {isList && (
        <Text variant="caption" tone="muted">
          {tr('Tap the result that applies.')}
        </Text>
      )}
      {!onPad && !isList && <PointsTotal value={total} cap={form.cap} />}
      {due && (
        <DueCardActions side={side} name={name} ended={asked?.ended} onKeep={keep} onClose={onClose}>
          {scoreButton}
        </DueCardActions>
      )}
    </SheetInSideColours>
  )
}

const styles = themedSheet(() => ({
  shut: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flex: 1 },
  lines: { maxHeight: 360 },
}))
