/*
 * Stacks the HQ's notices, from the battles waiting to be resumed down to the support reminder,
 * and feeds them from the rosters and the battles.
 */
import { useRouter } from 'expo-router'
import { InstallOfferCard } from '@/app-services/install/InstallOfferCard'
import { Announcement } from '@/app-services/news/Announcement'
import { FixNotice } from '@/app-services/reports/FixNotice'
import { SupportReminderCard } from '@/app-services/tips/SupportReminderCard'
import { RetiredBuildNotice } from '@/app-services/updates/RetiredBuildNotice'
import { tr } from '@/i18n/tr'
import { WaitingBattles } from '@/ui/home/WaitingBattles'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** What the HQ tells its player, in this order; each decides by itself whether it shows. */
export default function HQNotices() {
  // An empty allRosters counts as a newcomer even before loading is done, so newcomer means
  // something only once ready is true.
  const player = useRosters(({ loaded, allRosters }) => ({ ready: loaded, newcomer: !allRosters.length }))
  const router = useRouter()
  const { inBattle, waiting, takeUp } = useBattles(({ session, waiting, takeUpBattle }) => ({
    inBattle: Boolean(session),
    waiting,
    takeUp: takeUpBattle,
  }))
  return (
    <>
      <WaitingBattles
        battles={waiting.map((battle) => ({
          opponent: battle.session.opponentName,
          caption: tr('Round {n}', { n: battle.session.round }),
          onResume() {
            // The route takes its round from the waiting battle itself, not from the session that
            // takeUp changes: a battle waiting in round 3 opens with n = 3.
            takeUp(battle)
            router.push({ pathname: '/battle/round/[n]', params: { n: battle.session.round } })
          },
        }))}
      />
      <FixNotice />
      <Announcement {...player} />
      <RetiredBuildNotice />
      <InstallOfferCard />
      <SupportReminderCard {...player} inBattle={inBattle} />
    </>
  )
}
