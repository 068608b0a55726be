import { useRouter } from 'expo-router'
import { InstallOfferCard } from '@/app-services/install/InstallOfferCard'
import { RetiredBuildNotice } from '@/app-services/updates/RetiredBuildNotice'
import { tr } from '@/i18n/tr'
import { WaitingBattles } from '@/ui/home/WaitingBattles'
import { useBattles } from '@/w40k/battle/BattlesProvider'

/**
 * The notices at the top of the HQ. Rendered together with the page, since they would push down everything below them
 * if they came later.
 */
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
