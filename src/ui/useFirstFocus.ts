import { type RefObject, useEffect, useRef } from 'react'
import type { TextInput } from 'react-native'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { focusDuringTap } from '@/platform/keyboardFocus'
import { usePageEffect } from './pageOpening'

/**
 * Focuses the first field of a page or sheet once the page or sheet is in view. Sooner, it would make the browser lay
 * out the whole page twice.
 */
export function useFirstFocus(wanted = false): RefObject<TextInput | null> {
  const field = useRef<TextInput>(null)
  useEffect(() => (wanted ? focusDuringTap(field.current) : undefined), [wanted])
  usePageEffect(() => (wanted ? afterNextPaint(() => field.current?.focus()) : undefined), [wanted])
  return field
}
