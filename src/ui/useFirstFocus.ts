import { type RefObject, useEffect, useRef } from 'react'
import type { TextInput } from 'react-native'
import { focusWithinTap } from '@/platform/keyboardFocus'
import { whenAnswered } from '@/platform/whenAnswered'
import { usePageEffect } from './pageOpening'

/**
 * For the field that is typed in first: it takes the keyboard once its page or sheet has come into view. To do so sooner,
 * a browser would have to lay out all of it twice.
 */
export function useFirstFocus(wanted = false): RefObject<TextInput | null> {
  const field = useRef<TextInput>(null)
  useEffect(() => (wanted ? focusWithinTap(field.current) : undefined), [wanted])
  usePageEffect(() => (wanted ? whenAnswered(() => field.current?.focus()) : undefined), [wanted])
  return field
}
