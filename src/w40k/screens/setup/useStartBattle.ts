import { useRouter } from 'expo-router'
import { useCallback } from 'react'
import { battlePoints, battleTracking, manualDraws, oppManualDraws } from '@/prefs/commonPrefs'
import { battles } from '@/w40k/battle/BattlesProvider'
import { battleFromSetup } from '@/w40k/battle/setup/begin'
import { realCardsSetting, type Setup, trackingModeOf, usesBattlePoints } from '@/w40k/battle/setup/setup'
import { useSetupStore } from './SetupProvider'

/** Makes these choices the defaults of the next setup. */
function rememberChoices(setup: Setup): void {
  battleTracking.set(trackingModeOf(setup))
  battlePoints.set(usesBattlePoints(setup))
  manualDraws.set(realCardsSetting(setup, 'me'))
  if (!setup.choices.linkedCode) oppManualDraws.set(realCardsSetting(setup, 'opponent'))
}

/** Starts the battle as it is set up, and leaves the setup for its first round. */
export function useStartBattle(): () => void {
  const { data } = useSetupStore()
  const router = useRouter()
  return useCallback(() => {
    const setup = data.getState()
    // A second tap can come before the page has closed, and must not deal the cards again.
    if (battles.data.getState().session) return
    const session = battleFromSetup(setup, new Date().toISOString())
    if (!session) return
    battles.startSession(session)
    rememberChoices(setup)
    router.replace({ pathname: '/battle/round/[n]', params: { n: 1 } })
  }, [data, router])
}
