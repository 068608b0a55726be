import { useRouter } from 'expo-router'
import { InstallOfferCard } from '@/app-services/install/InstallOfferCard'
import { RetiredBuildNotice } from '@/app-services/updates/RetiredBuildNotice'
import { tr } from '@/i18n/tr'
import { WaitingBattles } from '@/ui/home/WaitingBattles'
import { useBattles } from '@/w40k/battle/BattlesProvider'

/** What the HQ tells its player above all else. It comes with the page: later it would move what stands below. */
export function HQNotices() {
  const router = useRouter()
  const { waiting, takeUp } = useBattles(({ waiting, takeUpBattle }) => ({ waiting, takeUp: takeUpBattle }))
  return (
    <>
      <WaitingBattles
        battles={waiting.map((battle) => ({
          opponent: battle.session.opponentName,
          caption: tr('Round {n}', { n: battle.session.round }),
          onResume() {
            takeUp(battle)
            router.push({ pathname: '/battle/round/[n]', params: { n: battle.session.round } })
          },
        }))}
      />
      <RetiredBuildNotice />
      <InstallOfferCard />
    </>
  )
}
