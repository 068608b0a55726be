/*
 * Announces the result of a battle and closes it, with or without a record. The score comes from
 * the mission in the session. The function made by useFinish does the closing: it stores the
 * record, leaves for /hh3 and ends the battle, in that order. Without a link the player picks
 * their own side on screen, and a linked device that just watches leaves without recording.
 */
import { useRouter } from 'expo-router'
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { clockTotals } from '@/battle/clock'
import { currentClock } from '@/battle/clockStore'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { todayIso } from '@/ui/dates'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { battleRecordOf } from '../../battle/battleRecord'
import { hh3LoggedArmies, hh3RecordDetail } from '../../battle/log/records'
import { battleLog } from '../../battle/log/useHH3Log'
import { missionResult } from '../../battle/missions'
import { type HH3Side, otherSide, unitKey } from '../../battle/records'
import { unitConditionOf } from '../../battle/units'
import { hh3Battle, useHH3Battle } from '../../battle/useHH3Battle'
import { YourArmy } from '../YourArmy'
import { Caption } from './parts'
import type { RoundView, SectionProps } from './view'

/** Shows who has won, and records the battle. */
export function VerdictSection({ view, hold }: { view: RoundView; hold?: SectionProps['hold'] }) {
  const { session, forces, themes, acting } = view
  const seat = useHH3Battle(({ link }) => link?.seat)
  const [mySide, setMySide] = useState(view.ownSide)
  // The picked side counts only without a link. With one, the view's side is used and mySide is
  // ignored, since it keeps the value it had at the first render.
  const finish = useFinish(view, seat === undefined ? mySide : view.ownSide)
  const watches = seat === 'watch'
  return (
    <Panel accent title={tr('The Verdict')} hold={hold}>
      <View style={rowStyles.roomy}>
        <Text variant="heading" color={themes[acting].accentBright}>
          {winnerLine(view)}
        </Text>
        <Caption>
          {session.mission.suddenDeath
            ? tr('Sudden Death: Last Man Standing is never scored on an early end.')
            : tr('Last Man Standing may still be scored below before the verdict is final.')}
        </Caption>
        {seat === undefined && (
          <YourArmy
            names={[forces[0].name, forces[1].name]}
            accents={[themes[0].accent, themes[1].accent]}
            side={mySide}
            onChoose={setMySide}
          />
        )}
        <AccentButton
          fullWidth
          title={watches ? tr('Leave The Link') : tr('Record And End Battle')}
          onPress={() => void finish(!watches)}
        />
      </View>
    </Panel>
  )
}

export function winnerLine({ session, forces }: RoundView): string {
  const { winner, vp } = missionResult(session.mission)
  // On a draw winner is null, and side 0 is put first. Otherwise the winner's points lead: with
  // points of 5 and 8, winner is 1 and the score reads 8 : 5. The checks look for null, because
  // side 0 is a valid winner but falsy.
  const ahead = winner ?? 0
  // Non-breaking spaces keep the score on one line.
  const score = `${vp[ahead]}\u00a0:\u00a0${vp[otherSide(ahead)]}`
  return winner === null
    ? tr('A draw, {score}.', { score })
    : tr('{name} wins, {score}.', { name: tg(forces[winner].name), score })
}

/** Ends the battle. If it is to be recorded, it is only removed once its record is stored on the device. */
function useFinish({ data, session, forces, ownSide }: RoundView, mySide: HH3Side) {
  const router = useRouter()
  // A ref changes at once. State would change with the next render, and a quick second press could
  // record the battle twice.
  const busy = useRef(false)
  const record = () => {
    const used = clockTotals(currentClock(), session.id, Date.now())
    // If two players share a phone, the clock counts Side One as "me", so swap the times if the player was Side Two.
    const clock = used && mySide !== ownSide ? { me: used.opponent, opponent: used.me } : used
    // Losses are taken from the destroyed mark on each unit's condition, found by the same key
    // that the unit sheet uses.
    const armies = hh3LoggedArmies(
      data,
      forces,
      (side, detachment, slot) =>
        unitConditionOf(session, unitKey(side, detachment, slot)).destroyed === true,
    )
    const entry = {
      ...battleRecordOf(session, forces, mySide, todayIso(), clock),
      ...hh3RecordDetail({ armies, log: session.log, turn: session.turn }),
    }
    return battleLog.record(entry, session.id)
  }
  return async (keeps: boolean) => {
    if (busy.current) return
    busy.current = true
    try {
      // If storing fails, control jumps to the catch before the battle is ended, so nothing is
      // lost. After a success busy stays true, and further presses do nothing.
      const id = keeps ? await record() : undefined
      // Replaces the route instead of adding one, so that going back doesn't lead to the battle
      // that has ended.
      router.replace('/hh3')
      hh3Battle.end(id)
    } catch {
      // Released so that the player can try again after freeing some space.
      busy.current = false
      confirm({
        title: tr('Battle Not Recorded'),
        message: tr(
          'This device could not save the record. The battle is still here: free some space and try again.',
        ),
      })
    }
  }
}
