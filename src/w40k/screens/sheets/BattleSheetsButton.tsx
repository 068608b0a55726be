import { trc } from '@/i18n/tr'
import { BannerButton } from '@/ui/BannerButton'
import { useWayToPage } from '@/ui/wayTo'

/** The button at the head of a running battle that opens the datasheets of its list. */
export function BattleSheetsButton() {
  const wayTo = useWayToPage()
  return <BannerButton icon="datasheets" label={trc('nav', 'Battle Sheets')} {...wayTo('/battle/sheets')} />
}
