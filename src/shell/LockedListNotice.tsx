import { useEffect, useRef } from 'react'
import { tr } from '@/i18n/tr'
import { type EditRefusal, onEditRefused } from '@/lists/refusals'
import { confirm } from '@/ui/confirm'

function explain({ name, kind, reason, unlock, events }: EditRefusal, onEnd: () => void): void {
  const buttons = [{ text: tr('OK'), style: 'cancel' as const }]
  if (reason === 'submitted') {
    confirm({
      eyebrow: tr('LOCKED'),
      title: tr('List Locked'),
      message: tr(
        '“{name}” is your list for {event}, and the organizer has locked the lists. It unlocks when the event ends, when you leave it, or when the organizer turns the lock off.',
        { name, event: (events ?? []).map(({ event }) => event).join(', ') },
      ),
      buttons,
      onEnd,
    })
  } else if (reason === 'patrol' || !unlock) {
    confirm({
      eyebrow: tr('COMBAT PATROL'),
      title: tr('Combat Patrol'),
      message: tr('A Combat Patrol keeps the units in its box.'),
      buttons,
      onEnd,
    })
  } else {
    confirm({
      eyebrow: tr('LOCKED'),
      title: kind === 'force' ? tr('Force Locked') : tr('List Locked'),
      message: tr('Unlock “{name}” to change it.', { name }),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Unlock'),
          onPress: () => {
            // End this dialog first: `unlock` opens another one if the list has been submitted in the meantime.
            onEnd()
            unlock()
          },
        },
      ],
      onEnd,
    })
  }
}

/** Explains a refused edit, one dialog at a time. */
export function LockedListNotice() {
  const open = useRef<EditRefusal>(undefined)
  useEffect(
    () =>
      onEditRefused((refusal) => {
        if (open.current) return
        open.current = refusal
        explain(refusal, () => {
          // "Unlock" may have opened the next dialog already.
          if (open.current === refusal) open.current = undefined
        })
      }),
    [],
  )
  return null
}
