import { tr } from '@/i18n/tr'
import { PageRow } from '@/ui/PageRow'
import { useWayToPage } from '@/ui/wayTo'
import { supportOfferOn, useSupportMode } from './supportMode'
import { useMySupport } from './tips'

/** Row in the settings that opens the page for tips; renders nothing while the app accepts no tips. */
export const SupportDeveloperRow = () => (supportOfferOn(useSupportMode()) ? <OfferRow /> : null)

function OfferRow() {
  const wayTo = useWayToPage()
  const isSupporter = useMySupport()?.active
  return (
    <PageRow
      icon="star"
      title={tr('Support the Developer')}
      caption={
        isSupporter ? tr('Thank you for supporting the developer.') : tr('Server costs and future projects')
      }
      {...wayTo('/support-developer')}
    />
  )
}
