import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Overlay } from '@/ui/Overlay'
import { Text } from '@/ui/Text'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { missionOf } from '@/w40k/battle/rules/primaryMissions'
import { PRIMARY_MAX, PRIMARY_ROUND_MAX } from '@/w40k/data/missions'
import { useSession } from '../useSession'
import type { SideProps } from '../view'
import { FormLines } from './FormLines'
import { PointsSheet } from './PointsSheet'
import { ScoreRow } from './ScoreRow'
import { primaryForm } from './scoringForm'
import { ticksKey, useScoring } from './useScoring'

/** What a side's primary mission gave in the round. */
export function PrimaryScore({ side, view, editable }: SideProps) {
  const { viewed: round } = view
  const [open, setOpen] = useState(false)
  const { mission, total, vp, ticks } = useSession((session) => ({
    mission: missionOf(session, side),
    total: session[side].primary,
    vp: session.primaryByRound[side][round - 1] ?? 0,
    ticks: session.ticks?.[ticksKey(round, side)],
  }))
  const form = useMemo(() => primaryForm(mission, round), [mission, round])
  const scoring = useScoring(side, round)
  const name = tg(mission) || tr('Primary Mission')
  // Nobody knows what an unknown mission gives at the end of the battle.
  const roundCap = form?.cap ?? (round === LAST_ROUND ? PRIMARY_MAX : PRIMARY_ROUND_MAX)
  const values = { v: view.sides[side].name.toUpperCase(), n: round }
  return (
    <View style={styles.part}>
      <View style={styles.head}>
        <Text variant="label" tone="muted">
          {tr('Primary')}
        </Text>
        <Text variant="caption" tone="muted">
          {`${total} / ${PRIMARY_MAX}`}
        </Text>
      </View>
      <ScoreRow
        name={name}
        sub={form && tr('How it scores')}
        vp={vp}
        onOpen={editable ? () => setOpen(true) : undefined}
      />
      <Overlay visible={open} onRequestClose={() => setOpen(false)}>
        <PointsSheet
          eyebrow={tr('{v} · PRIMARY MISSION · ROUND {n}', values)}
          title={name}
          value={vp}
          cap={Math.min(roundCap, PRIMARY_MAX - (total - vp))}
          onSet={scoring.primary}
          onClose={() => setOpen(false)}
        >
          {form && (
            <>
              <FormLines
                form={form}
                ticked={ticks ?? {}}
                onChange={(counts) => scoring.tickPrimary(form, counts)}
              />
              <Text variant="caption" tone="muted">
                {form.endgame
                  ? tr('Up to {cap} VP: the End of Battle bonus counts here too.', { cap: form.cap })
                  : tr('Up to {cap} VP this round.', { cap: form.cap })}
              </Text>
            </>
          )}
        </PointsSheet>
      </Overlay>
    </View>
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.one },
  head: { flexDirection: 'row', justifyContent: 'space-between' },
}))
