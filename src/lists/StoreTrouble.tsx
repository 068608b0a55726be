import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'

/** Tells that the device's store doesn't give the lists. That it doesn't take them is told over every page. */
export function StoreTrouble({ trouble }: { trouble: 'unread' | 'unsaved' | null }) {
  if (trouble !== 'unread') return null
  return (
    <Text tone="danger">
      {tr("Your saved lists can't be read right now. They are kept, and the app tries again.")}
    </Text>
  )
}
