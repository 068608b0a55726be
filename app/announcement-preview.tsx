import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function AnnouncementPreviewScreen() {
  return <ComingLater title={tr('What’s New')} />
}
