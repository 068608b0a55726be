import { useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { WaitingBattles } from '@/ui/home/WaitingBattles'
import { gangs, useNecromunda } from '../lists/gangs'
import { SignedOutGangsOffer } from './SignedOutGangsOffer'

/** Battles that can be resumed besides the running one. */
export function UnfinishedBattles() {
  const router = useRouter()
  const waiting = useNecromunda((state) => state.waiting)
  return (
    <>
      <SignedOutGangsOffer forBattle />
      <WaitingBattles
        battles={waiting.map((one) => ({
          opponent: one.opponent,
          caption: tr('Round {n}', { n: one.round }),
          onResume() {
            gangs.takeUp(one)
            router.navigate('/necromunda/battle')
          },
        }))}
      />
    </>
  )
}
