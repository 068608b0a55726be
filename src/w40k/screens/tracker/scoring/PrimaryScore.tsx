import { useCallback, useMemo, useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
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
  const [open, setOpen] = useState(false)
  const close = useCallback(() => setOpen(false), [])
  return (
    <View style={styles.part}>
      <Score side={side} round={view.viewed} onOpen={editable ? () => setOpen(true) : undefined} />
      <Overlay visible={open} onRequestClose={close}>
        <PrimarySheet side={side} round={view.viewed} owner={view.sides[side].name} onClose={close} />
      </Overlay>
    </View>
  )
}

interface InRound {
  side: Side
  round: number
}

/** The mission of a side, with its points so far. */
function usePrimary({ side, round }: InRound) {
  const { mission, total, vp } = useSession((session) => ({
    mission: missionOf(session, side),
    total: session[side].primary,
    vp: session.primaryByRound[side][round - 1] ?? 0,
  }))
  const form = useMemo(() => primaryForm(mission, round), [mission, round])
  return { name: tg(mission) || tr('Primary Mission'), total, vp, form }
}

function Score({ onOpen, ...inRound }: InRound & { onOpen?: () => void }) {
  const { name, total, vp, form } = usePrimary(inRound)
  return (
    <>
      <View style={styles.head}>
        <Text variant="label" tone="muted">
          {tr('Primary')}
        </Text>
        <Text variant="caption" tone="muted">
          {`${total} / ${PRIMARY_MAX}`}
        </Text>
      </View>
      <ScoreRow name={name} sub={form && tr('How it scores')} vp={vp} onOpen={onOpen} />
    </>
  )
}

interface PrimarySheetProps extends InRound {
  /** Whose points they are. */
  owner: string
  onClose: () => void
}

function PrimarySheet({ owner, onClose, ...inRound }: PrimarySheetProps) {
  const { side, round } = inRound
  const { name, total, vp, form } = usePrimary(inRound)
  const ticks = useSession((session) => session.ticks?.[ticksKey(round, side)])
  const scoring = useScoring(side, round)
  // Nobody knows what an unknown mission gives at the end of the battle.
  const roundCap = form?.cap ?? (round === LAST_ROUND ? PRIMARY_MAX : PRIMARY_ROUND_MAX)
  return (
    <PointsSheet
      eyebrow={tr('{v} · PRIMARY MISSION · ROUND {n}', { v: owner.toUpperCase(), n: round })}
      title={name}
      value={vp}
      cap={Math.min(roundCap, PRIMARY_MAX - (total - vp))}
      onSet={scoring.primary}
      onClose={onClose}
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
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.one },
  head: { flexDirection: 'row', justifyContent: 'space-between' },
}))
