import { useState } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { ScoringTickCounts } from '@/w40k/battle/records'
import { primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import { primaryPointsInRound, scoringWindowKey } from '@/w40k/battle/rules/cards/primaryWindows'
import { queueCountLabel } from '@/w40k/battle/rules/cards/scoringWindows'
import { FormLines } from '../../scoring/FormLines'
import { pointsOfForm } from '../../scoring/scoringForm'
import { useBattleSession } from '../../useSession'
import type { PrimaryScoringMoment } from '../flow/sheets'
import { useFlowActions, useTrackerFlow } from '../flow/TrackerFlow'
import type { TrackerSheetProps } from '../trackerSheets'
import { PhoneHandoverNote } from './PhoneHandoverNote'
import { PointsPad, PointsTotal } from './PointsPad'
import {
  type PrimaryScoringForm,
  primaryScoringForm,
  submitPrimaryScore,
  tickedPoints,
} from './primaryScoringForm'
import { wholeRoundSheet, withoutDueScore } from './queue'
import { SheetInSideColours } from './SheetInSideColours'

type Props = TrackerSheetProps<'primary'>

/** Sheet for primary mission points, either of one scoring window or of a whole round. */
export function PrimaryScoreSheet(props: Props) {
  const { window, adjust } = props.sheet
  // Keyed, so that what is entered on one form doesn't carry over to another.
  return <Sheet key={`${window}-${adjust}`} {...props} />
}

function Sheet({ sheet, view, onClose }: Props) {
  const { side, round, window, adjust = false, due } = sheet
  const flow = useFlowActions()
  const { open } = flow
  const spot = useTrackerFlow(({ dueScores }) => dueScores.find(({ id }) => id === due)?.spot)
  const engine = useBattleEngine(({ scorePrimary, scoreWindow }) => ({ scorePrimary, scoreWindow }))
  const battle = useBattleSession((session) => session)
  const form = primaryScoringForm(battle, sheet)
  const scored = primaryPointsInRound(battle, side, round)
  const [points, setPoints] = useState(scored)
  const [ticked, setTicked] = useState<ScoringTickCounts>(
    () => (window !== 'all' && battle.ticks?.[scoringWindowKey({ round, side, window })]) || {},
  )

  const { blocks, roundCap, cap, base, mission } = form
  const hasLines = blocks.length > 0
  const onPad = adjust || !hasLines
  const isFull = hasLines && !adjust && window !== 'all' && cap === 0
  const total = onPad ? Math.min(points, roundCap) : pointsOfForm(form, ticked)

  const leave = () => {
    if (isFull) flow.change((now) => withoutDueScore(now, due))
    onClose()
  }

  const name = view.sides[side].name
  return (
    <SheetInSideColours
      side={side}
      view={view}
      eyebrow={tr('PRIMARY · R{viewedRound} · {v}', { viewedRound: round, v: name }) + queueCountLabel(spot)}
      title={tg(mission) || tr('Primary Mission')}
      leave={isFull ? tr('CLOSE') : tr('CANCEL')}
      onClose={leave}
      action={
        isFull ? (
          <AccentButton
            title={tr('Adjust This Round')}
            onPress={() => open({ ...wholeRoundSheet(side, round, scored), due })}
          />
        ) : (
          <AccentButton
            title={tr('Score {total} VP', { total })}
            onPress={() => {
              const entered = onPad ? total : tickedPoints(form, ticked)
              submitPrimaryScore(flow, engine, { sheet, points: entered, ticks: ticked })
            }}
          />
        )
      }
    >
      <PhoneHandoverNote due={due} view={view} />
      {isFull && <Full window={window} form={form} />}
      {onPad && (
        <>
          <Text variant="label" tone="accent">
            {adjust
              ? tr('Already scored · adjust up or down · max {primaryCap} VP', { primaryCap: roundCap })
              : tr('Enter this turn’s primary VP (max {primaryCap}).', { primaryCap: roundCap })}
          </Text>
          <PointsPad value={total} max={roundCap} onChange={setPoints} />
          {hasLines && (
            <LinkButton
              label={tr('Score it from the mission instead')}
              align="center"
              onPress={() => open({ ...sheet, adjust: false })}
            />
          )}
        </>
      )}
      {!onPad && !isFull && (
        <>
          <Text variant="label" tone="accent">
            {[
              windowName(window),
              ...(window === 'all' ? [tr('replaces the score')] : []),
              ...(base > 0
                ? [
                    tr('{primaryBase} already scored', { primaryBase: base }),
                    tr('+{primaryWindowCap} max', { primaryWindowCap: cap }),
                  ]
                : [tr('max {primaryWindowCap} VP', { primaryWindowCap: cap })]),
            ].join(' · ')}
          </Text>
          <SheetScrollView style={styles.lines} contentContainerStyle={styles.content}>
            <Rules mission={mission} />
            <FormLines form={form} ticked={ticked} onChange={setTicked} />
          </SheetScrollView>
          <PointsTotal value={total} cap={cap} />
          {window === 'all' && scored > 0 && (
            <LinkButton
              label={tr('Adjust the {v} VP already scored instead', { v: scored })}
              align="center"
              onPress={() => open({ ...sheet, adjust: true })}
            />
          )}
        </>
      )}
    </SheetInSideColours>
  )
}

function windowName(window: PrimaryScoringMoment): string {
  if (window === 'command') return tr('End of Command phase')
  if (window === 'endgame') return tr('End of the battle')
  return window === 'all' ? tr('Whole round') : tr('End of turn')
}

const Full = ({
  window,
  form: { roundCap, base },
}: {
  window: PrimaryScoringMoment
  form: PrimaryScoringForm
}) => (
  <View style={styles.content}>
    <Text variant="label" tone="accent">
      {tr('{v} · THIS ROUND IS ALREADY FULL', { v: windowName(window) })}
    </Text>
    <Text tone="secondary">
      {tr(
        'This battle round allows at most {primaryCap} VP from your primary mission and {primaryBase} are already scored, so nothing can be added in this window.',
        { primaryCap: roundCap, primaryBase: base },
      )}
    </Text>
  </View>
)

function Rules({ mission }: { mission: string }) {
  const rules = primaryInfo(mission)?.rules
  return rules ? <RulesText text={rules} variant="caption" /> : null
}

const styles = themedSheet(() => ({
  lines: { maxHeight: 420 },
  content: { gap: Spacing.three },
}))
