import { useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { WaitingBattles } from '@/ui/home/WaitingBattles'
import { rosters, useKillTeam } from '../lists/rosters'
import { SignedOutRostersOffer } from './SignedOutRostersOffer'

/** Battles that can be resumed besides the running one. */
export function UnfinishedBattles() {
  const router = useRouter()
  const waiting = useKillTeam((state) => state.waiting)
  return (
    <>
      <SignedOutRostersOffer forBattle />
      <WaitingBattles
        battles={waiting.map((one) => ({
          opponent: one.opponent,
          caption: tr('Turning Point {n}', { n: one.tp }),
          onResume() {
            rosters.takeUp(one)
            router.navigate('/killteam/battle')
          },
        }))}
      />
    </>
  )
}
