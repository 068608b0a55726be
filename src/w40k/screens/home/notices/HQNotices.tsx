import { InstallOfferCard } from '@/app-services/install/InstallOfferCard'
import { RetiredBuildNotice } from '@/app-services/updates/RetiredBuildNotice'

/** What the HQ tells its player, in this order; each decides by itself whether it shows. */
export default function HQNotices() {
  return (
    <>
      <RetiredBuildNotice />
      <InstallOfferCard />
    </>
  )
}
