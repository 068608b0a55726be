import { Announcement } from '@/app-services/news/Announcement'
import { FixNotice } from '@/app-services/reports/FixNotice'
import { SupportReminderCard } from '@/app-services/tips/SupportReminderCard'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useRosters } from '@/w40k/lists/RostersProvider'

/** The notices that open over the HQ, in this order. Each decides by itself whether it shows. */
export default function HQNews() {
  const player = useRosters(({ loaded, allRosters }) => ({ ready: loaded, newcomer: !allRosters.length }))
  const inBattle = useBattles(({ session }) => Boolean(session))
  return (
    <>
      <FixNotice />
      <Announcement {...player} />
      <SupportReminderCard {...player} inBattle={inBattle} />
    </>
  )
}
