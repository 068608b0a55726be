import { tr } from '@/i18n/tr'
import { PageRow } from '@/ui/PageRow'
import { useWayTo } from '@/ui/wayTo'
import { supportOfferOn, useSupportMode } from './supportMode'
import { useMySupport } from './tips'

/** The row in the settings that leads to giving a tip; renders nothing if no tips are taken. */
export const SupportDeveloperRow = () => (supportOfferOn(useSupportMode()) ? <OfferRow /> : null)

function OfferRow() {
  const wayTo = useWayTo()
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
