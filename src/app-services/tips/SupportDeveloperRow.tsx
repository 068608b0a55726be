import { tr } from '@/i18n/tr'
import { PageRow } from '@/ui/PageRow'
import { useWayTo } from '@/ui/preparedPage'
import { supportOfferOn, useSupportMode } from './supportMode'
import { useMySupport } from './tips'

/** The way to give a tip, in the settings; nothing where none are taken. */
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
