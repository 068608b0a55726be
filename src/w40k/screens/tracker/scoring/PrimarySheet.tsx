/*
 * Reads a side's primary mission and points from the battle, and offers the sheet on which a
 * round's points are entered. Points can be set in two ways: the stepper sends a bare number,
 * while ticking form lines sends the counts along with the form, from which the points are worked
 * out. Either way the result goes to the battle and comes back through the session, so the sheet
 * holds no copy of its own.
 */
import { useMemo } from 'react'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import { missionOf } from '@/w40k/battle/rules/cards/primaryMissions'
import { primaryRoundMax, primaryTicksInRound } from '@/w40k/battle/rules/cards/primaryWindows'
import { missionLimits } from '@/w40k/battle/rules/formats/gameTypes'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { useBattleSession } from '../useSession'
import { FormLines } from './FormLines'
import { PointsSheet } from './PointsSheet'
import { primaryRoundForm } from './scoringForm'
import { useScoringActions } from './useScoringActions'

interface InRound {
  side: Side
  /**
   * Counted from 1, while the stored points per round are indexed from 0.
   */
  round: number
}

/** The mission of a side, with its points so far. */
export function usePrimaryMission({ side, round }: InRound) {
  // `mission` is taken out here because callers get the translated name instead; the remaining
  // numbers are passed through as they are.
  const { mission, ...points } = useBattleSession((session) => ({
    mission: missionOf(session, side),
    total: session[side].primary,
    vp: session.primaryByRound[side][round - 1] ?? 0,
    most: missionLimits(session).primary,
    // The last round can include points for the end of the battle, so only the battle's limit applies.
    roundMost: round === LAST_ROUND ? missionLimits(session).primary : primaryRoundMax(session, side),
  }))
  // Undefined for a mission without a known form. Callers then leave out the form lines, and the
  // points can still be entered with the stepper.
  const form = useMemo(() => primaryRoundForm(mission, round), [mission, round])
  return { name: tg(mission) || tr('Primary Mission'), ...points, form }
}

interface PrimarySheetProps extends InRound {
  /** Name of the side whose points are entered. */
  owner: string
  onClose: () => void
}

/** Sheet for entering the points of a primary mission. */
export function PrimarySheet({ owner, onClose, ...inRound }: PrimarySheetProps) {
  const { side, round } = inRound
  // The cap shown is the lower of the round's limit and what the battle's limit leaves. `total -
  // vp` is what the other rounds scored: with a total of 40, 5 of it in this round, and a battle
  // limit of 45, the others hold 35, so 10 are left even if the form allows 15.
  const { name, total, vp, most, roundMost, form } = usePrimaryMission(inRound)
  const ticks = useBattleSession((session) => primaryTicksInRound(session, side, round))
  const scoring = useScoringActions(side, round)
  return (
    <PointsSheet
      eyebrow={tr('{v} · PRIMARY MISSION · ROUND {n}', { v: owner.toUpperCase(), n: round })}
      title={name}
      value={vp}
      cap={Math.min(form?.cap ?? roundMost, most - (total - vp))}
      onSet={scoring.primary}
      onClose={onClose}
    >
      {form && (
        <>
          <FormLines form={form} ticked={ticks} onChange={(counts) => scoring.tickPrimary(form, counts)} />
          <Text variant="caption" tone="muted">
            {form.endgame
              ? tr('Up to {cap} VP: the End of Battle bonus counts here too.', { cap: form.cap })
              : tr('Up to {cap} VP this round.', { cap: form.cap })}
          </Text>
        </>
      )}
    </PointsSheet>
  )
}
