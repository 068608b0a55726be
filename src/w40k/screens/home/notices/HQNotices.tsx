import { InstallOfferCard } from '@/app-services/install/InstallOfferCard'
import { Announcement } from '@/app-services/news/Announcement'
import { FixNotice } from '@/app-services/reports/FixNotice'
import { SupportReminderCard } from '@/app-services/tips/SupportReminderCard'
import { RetiredBuildNotice } from '@/app-services/updates/RetiredBuildNotice'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** What the HQ tells its player, in this order; each decides by itself whether it shows. */
export default function HQNotices() {
  const player = useRosters(({ loaded, allRosters }) => ({ ready: loaded, newcomer: !allRosters.length }))
  const inBattle = useBattles(({ session }) => Boolean(session))
  return (
    <>
      <FixNotice />
      <Announcement {...player} />
      <RetiredBuildNotice />
      <InstallOfferCard />
      <SupportReminderCard {...player} inBattle={inBattle} />
    </>
  )
}
