/*
 * Turns the reader's pairings and team matches into notices and shows each as a panel whose label
 * and colour depend on its kind. Readers who aren't players in the event get none.
 */
import { useMemo } from 'react'
import { playerNotices } from '@/events/notices'
import { tr } from '@/i18n/tr'
import { FormPanel } from '@/ui/FormPanel'
import { Text } from '@/ui/Text'
import { useEvent } from './EventProvider'

/** Results that the reader should know about: disputed ones, and those that the organizer has set. */
export function ResultNotices() {
  const { pairings, matches, me, isOpen, nameOf } = useEvent()
  const notices = useMemo(
    () => (me ? playerNotices(pairings, matches, me, isOpen ? nameOf : undefined) : []),
    [pairings, matches, me, isOpen, nameOf],
  )
  // Two notices can share a title, so the position is part of the key.
  return notices.map(({ kind, title, detail }, at) => (
    <FormPanel key={`${title} ${at}`}>
      <Text variant="label" tone={kind === 'disputed' ? 'danger' : 'accent'}>
        {kind === 'disputed'
          ? tr('⚠ RESULT NOT AGREED')
          : kind === 'ruled-contested'
            ? tr('ORGANIZER RULED')
            : tr('RESULT RECORDED')}
      </Text>
      <Text>{title}</Text>
      <Text variant="bodySm" tone="secondary">
        {detail}
      </Text>
    </FormPanel>
  ))
}
