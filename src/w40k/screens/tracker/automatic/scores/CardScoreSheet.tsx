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
import type { TickCounts } from '@/w40k/battle/records'
import { queueCountLabel, secondaryWindowOpen } from '@/w40k/battle/rules/scoringWindows'
import { secondaryPerTurnCap, whenText } from '@/w40k/battle/rules/secondaryCards'
import { secondaryModeFor } from '@/w40k/battle/rules/secondaryDeck'
import { roundSecondaries } from '@/w40k/battle/rules/secondaryRounds'
import { FormLines } from '../../scoring/FormLines'
import { pointsOf, secondaryForm } from '../../scoring/scoringForm'
import { useSession } from '../../useSession'
import { useFlow } from '../flow/TrackerFlow'
import type { LayerProps } from '../layers'
import { PointsPad, Total } from './PointsPad'
import { RoundLeft } from './RoundLeft'
import { SideSheet } from './SideSheet'

/** Where a secondary card is scored, from its printed lines or as a number. */
export function CardScoreSheet({ sheet, view, onClose }: LayerProps<'card'>) {
  const { side, name, round, due } = sheet
  const spot = useFlow(({ dueScores }) => dueScores.find(({ id }) => id === due)?.spot)
  const { linked, scoreSecondary, unscoreSecondary } = useBattleEngine((engine) => ({
    linked: engine.linked,
    scoreSecondary: engine.scoreSecondary,
    unscoreSecondary: engine.unscoreSecondary,
  }))
  const battle = useSession((session) => session)
  const mode = secondaryModeFor(battle, side)
  const form = secondaryForm(name, mode)
  const cap = secondaryPerTurnCap(name, mode)
  const scored = roundSecondaries(battle, round, side).find(
    (row) => row.name === name && row.scored !== undefined,
  )?.scored

  const [points, setPoints] = useState(scored ?? 0)
  const [counts, setCounts] = useState<TickCounts>({})
  const [adjusts, setAdjusts] = useState(points > 0)
  const [anyway, setAnyway] = useState(false)

  const window = round === battle.round ? secondaryWindowOpen(battle, name, side, linked) : undefined
  const isShut = scored === undefined && !due && !window?.open && !anyway
  const onPad = adjusts || !form
  const isList = !onPad && form.blocks[0]?.alt === true
  const total = onPad ? points : pointsOf(form, counts)
  const score = (vp: number) => {
    scoreSecondary(name, vp, round, side)
    onClose()
  }
  const when = whenText(name, mode)
  return (
    <SideSheet
      side={side}
      view={view}
      eyebrow={
        tr('SCORE SECONDARY · R{secRound} · {v}', { secRound: round, v: view.sides[side].name }) +
        queueCountLabel(spot)
      }
      title={tg(name)}
      caption={when ? tg(when) : undefined}
      leave={tr('CANCEL')}
      onClose={onClose}
      action={
        <>
          {scored !== undefined && (
            <AccentButton
              variant="ghost"
              accentColor={Palette.danger}
              title={tr('CLEAR SCORE')}
              onPress={() => {
                unscoreSecondary(name, round, side)
                onClose()
              }}
            />
          )}
          {!isList && (
            <AccentButton
              title={tr('Score {total} VP', { total })}
              disabled={!total || isShut}
              onPress={() => score(total)}
            />
          )}
        </>
      }
    >
      {form && !form.blocks[0]?.alt && (
        <Text variant="label" tone="accent">
          {tr('Maximum {secCap} VP', { secCap: cap })}
        </Text>
      )}
      <RoundLeft side={side} round={round} card={name} />
      {isShut && (
        <View style={styles.shut}>
          <Text variant="caption" tone="warning" style={styles.why}>
            {tr('Not its scoring window{v}', { v: window?.why ? ` · ${tg(window.why)}` : '' })}
          </Text>
          <LinkButton small label={tr('SCORE ANYWAY')} onPress={() => setAnyway(true)} />
        </View>
      )}
      {onPad && (
        <>
          <Text variant="caption" tone="secondary">
            {adjusts ? tr('Already scored · adjust up or down.') : tr('Enter the VP scored.')}
          </Text>
          <PointsPad value={points} max={cap} onChange={setPoints} />
          {adjusts && form && (
            <LinkButton
              label={tr('Score it from the card instead')}
              align="center"
              onPress={() => setAdjusts(false)}
            />
          )}
        </>
      )}
      {isList && (
        <>
          <SheetScrollView style={styles.lines} contentContainerStyle={choiceListStyle}>
            {form.blocks[0]?.lines.map(({ text, vp }) => (
              <ChoiceRow key={text} dim={isShut} onPress={() => score(vp)}>
                <Text style={styles.why}>{tg(text)}</Text>
                <Text variant="mono" tone="accent">
                  {tr('{vp} VP', { vp })}
                </Text>
              </ChoiceRow>
            ))}
          </SheetScrollView>
          <Text variant="caption" tone="muted">
            {tr('Tap the result that applies.')}
          </Text>
        </>
      )}
      {!onPad && !isList && (
        <>
          <SheetScrollView style={styles.lines}>
            <FormLines form={form} counts={counts} onChange={setCounts} />
          </SheetScrollView>
          <Total value={total} cap={cap} />
        </>
      )}
    </SideSheet>
  )
}

const styles = themedSheet(() => ({
  shut: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  why: { flex: 1 },
  lines: { maxHeight: 360 },
}))
