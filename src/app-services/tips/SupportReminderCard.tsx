import { useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { tr, trc } from '@/i18n/tr'
import { kvGet } from '@/platform/kv'
import { AccentButton } from '@/ui/AccentButton'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { PATCH_NOTES } from '../news/patchNotes'
import { ANNOUNCEMENT_SEEN_KEY, whatsNew } from '../news/whatsNew'
import { useIsAppUpdating } from '../updates/updateWork'
import { reminderDue, useSupportReminder } from './reminder'
import { supportOfferOn, useSupportMode } from './supportMode'
import { supportLead, useMySupport } from './tips'

interface ReminderProps {
  /** Whether the player's data has loaded. */
  ready: boolean
  newcomer: boolean
  inBattle: boolean
}

/** Reminds players that they can give a tip; renders nothing while the app accepts no tips. */
export const SupportReminderCard = (props: ReminderProps) =>
  supportOfferOn(useSupportMode()) ? <Reminder {...props} /> : null

const WAIT_MS = 2500

function Reminder({ ready, newcomer, inBattle }: ReminderProps) {
  const router = useRouter()
  const { state, hydrated, shown } = useSupportReminder()
  const supporter = useMySupport()?.active === true
  const isUpdating = useIsAppUpdating()
  // The release note that the player had last seen when the page opened. If there is a newer one, the reminder waits
  // for the next visit.
  const [seen, setSeen] = useState<{ key: string | null }>()
  const [open, setOpen] = useState(false)
  useEffect(() => void kvGet(ANNOUNCEMENT_SEEN_KEY).then((key) => setSeen({ key })), [])

  useEffect(() => {
    if (open || !hydrated || !ready || !seen) return
    const now = Date.now()
    const busy = isUpdating || whatsNew(PATCH_NOTES[0], seen.key, { now, newcomer }) === 'show'
    if (!reminderDue(state, { now, enabled: true, supporter, inBattle, busy })) return
    const timer = setTimeout(() => setOpen(true), WAIT_MS)
    return () => clearTimeout(timer)
  }, [open, hydrated, ready, seen, isUpdating, newcomer, state, supporter, inBattle])

  function close() {
    shown()
    setOpen(false)
  }

  return (
    <Dialog visible={open} onClose={close}>
      <SheetHeader eyebrow={tr('Support')} title={tr('Support the Developer')} />
      <Text>{supportLead()}</Text>
      <AccentButton
        fullWidth
        title={trc('tip', 'Support')}
        onPress={() => {
          close()
          router.push('/support-developer')
        }}
      />
      <AccentButton fullWidth variant="outline" title={tr('Not Now')} onPress={close} />
    </Dialog>
  )
}
