import { useRouter } from 'expo-router'
import { useMemo, useRef } from 'react'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { isKotcGame } from '@/w40k/battle/rules/formats/gameTypes'
import { playerNames } from './names'
import { useBattleSession } from './useSession'

// Ends a battle, which saves it to the Battle Log, or abandons it without a trace.

/** What the confirmation dialogs need to know about the battle. */
interface Ending extends Pick<BattleEngine, 'linked' | 'connected'> {
  oppName: string
  /** Whether the battle has been played to its end. */
  isPlayed: boolean
  /** Whether the log has an earlier version of the battle, which was ended and then resumed. */
  isLogged: boolean
  /** Whether it is a King of the Colosseum game, which doesn't count in the community stats. */
  isKotc: boolean
  /** Whether the battle is tracked phase by phase. Ending at the current scores then needs a second confirmation. */
  byPhase: boolean
}

type Finish = (conceded?: Side) => void

export type BattleEnd = ReturnType<typeof useBattleEnd>

export function useBattleEnd({ byPhase = false } = {}) {
  const router = useRouter()
  const oppName = useBattleSession((session) => playerNames(session).opponent)
  const isLogged = useBattleSession(({ endedAs }) => endedAs !== undefined)
  const isKotc = useBattleSession(isKotcGame)
  const { endBattle, abandonBattle, isPlayed, linked, connected } = useBattleEngine((engine) => ({
    endBattle: engine.endBattle,
    abandonBattle: engine.abandonBattle,
    isPlayed: engine.isLastTurn && (!byPhase || engine.atLastPhase),
    linked: engine.linked,
    connected: engine.connected,
  }))
  // The returned callbacks read these values through a ref, so that they stay the same when a value changes.
  const ending: Ending = { isPlayed, isLogged, isKotc, byPhase, linked, connected, oppName }
  const latest = useRef(ending)
  latest.current = ending
  /** Set while the page navigates away, so that the missing battle doesn't redirect it to the setup. */
  const isLeaving = useRef(false)
  return useMemo(() => {
    const finish: Finish = (conceded) => {
      if (isLeaving.current) return
      isLeaving.current = true
      const id = endBattle({ conceded, complete: !conceded && latest.current.isPlayed })
      if (id) router.replace({ pathname: '/battle/[id]', params: { id } })
      else isLeaving.current = false
    }
    const abandon = () => {
      isLeaving.current = true
      abandonBattle()
      router.replace('/(tabs)')
    }
    return {
      isLeaving,
      finish,
      askEnd: () => askEnd(latest.current, finish),
      /** Like `askEnd`, but calls `first`, which can ask for the final scores before it finishes the battle. */
      askEndAfter: (first: Finish) => askEnd(latest.current, first),
      /** The same as `askEndAfter`, for a battle whose last phase is over. */
      askEndOfPlayAfter: (first: Finish) => askEndNow(latest.current, first),
      /** Asks whether to abandon the battle, or to end it with `end` so that it is saved. */
      askAbandon: (end: () => void) => askAbandon(latest.current, abandon, end),
    }
  }, [router, endBattle, abandonBattle])
}

function endLines({ isPlayed, linked, isKotc, oppName }: Ending): string {
  const lines = [
    tr('The game will be saved to your Battle Log with the current scores.'),
    !isPlayed &&
      tr(
        'The battle hasn’t reached the end of the final round. The result is recorded as it stands right now.',
      ),
    linked &&
      (isKotc
        ? tr('{oppName}’s tracker will continue solo and can finish scoring.', { oppName })
        : tr(
            '{oppName}’s tracker will continue solo and can finish scoring. The community stats record each player’s own final score.',
            { oppName },
          )),
  ]
  return lines.filter(Boolean).join('\n\n')
}

function askEnd(ending: Ending, finish: Finish) {
  const { byPhase, linked, connected, oppName } = ending
  const theyConceded = {
    text: tr('{oppName} Conceded: I Take the Win', { oppName }),
    onPress: () => askTheyConceded(ending, finish),
  }
  confirm({
    eyebrow: tr('END BATTLE'),
    title: tr('How does this game end?'),
    message: byPhase ? undefined : endLines(ending),
    buttons: [
      {
        text: tr('End at the Current Scores'),
        onPress: () => (byPhase ? askEndNow(ending, finish, () => askEnd(ending, finish)) : finish()),
      },
      {
        text: tr('I Concede: I Take the Loss'),
        style: 'destructive',
        onPress: () => askConcede(ending, finish),
      },
      // An opponent who is connected concedes on their own phone.
      ...(linked && connected ? [] : [theyConceded]),
      { text: tr('Keep Playing'), style: 'cancel' },
    ],
  })
}

function askEndNow(ending: Ending, finish: Finish, back?: () => void) {
  confirm({
    eyebrow: ending.isPlayed ? tr('END BATTLE NOW?') : tr('END BATTLE EARLY?'),
    title: tr('End at the Current Scores'),
    message: endLines(ending),
    buttons: [
      { text: tr('End Battle'), onPress: () => finish() },
      { text: back ? tr('Back') : tr('Keep Playing'), style: 'cancel', onPress: back },
    ],
  })
}

function askConcede(ending: Ending, finish: Finish) {
  const { linked, oppName } = ending
  const v = linked ? tr('\n\n{oppName} will be told, and the win is theirs.', { oppName }) : ''
  confirm({
    eyebrow: tr('CONCEDE THE BATTLE?'),
    title: tr('I Concede'),
    message: tr('You take the LOSS regardless of the score. The scores are saved as they stand.{v}', { v }),
    buttons: [
      { text: tr('Concede'), style: 'destructive', onPress: () => finish('me') },
      { text: tr('Back'), style: 'cancel', onPress: () => askEnd(ending, finish) },
    ],
  })
}

function askTheyConceded(ending: Ending, finish: Finish) {
  const { oppName } = ending
  confirm({
    eyebrow: tr('RECORD {toUpperCase} AS CONCEDED?', { toUpperCase: oppName.toUpperCase() }),
    title: tr('{oppName} Conceded', { oppName }),
    message: tr(
      'For an opponent who left early or quit the game: the WIN is yours regardless of the score. Their device isn’t asked. This records your account of the game.',
    ),
    buttons: [
      { text: tr('Record the Win'), onPress: () => finish('opponent') },
      { text: tr('Back'), style: 'cancel', onPress: () => askEnd(ending, finish) },
    ],
  })
}

function askAbandon({ isLogged }: Ending, abandon: () => void, end: () => void) {
  confirm({
    title: tr('Abandon Battle?'),
    message: isLogged
      ? tr('Your Battle Log keeps the earlier version. Everything since you resumed the battle will be lost.')
      : tr('This game will not be saved to your Battle Log.'),
    buttons: [
      { text: tr('End Battle'), onPress: end },
      { text: tr('Abandon'), style: 'destructive', onPress: abandon },
      { text: tr('Keep Playing'), style: 'cancel' },
    ],
  })
}
