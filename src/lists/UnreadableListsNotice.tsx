import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'

/**
 * Tells the player that the stored lists can't be read ('unread'). For 'unsaved', `PagesWithSaveNotice` shows a notice
 * above every page instead.
 */
export function UnreadableListsNotice({ trouble }: { trouble: 'unread' | 'unsaved' | null }) {
  if (trouble !== 'unread') return null
  return (
    <Text tone="danger">
      {tr("Your saved lists can't be read right now. They aren't lost: the app will retry.")}
    </Text>
  )
}
