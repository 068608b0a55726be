import { type ComponentType, memo } from 'react'
import { shallow } from 'zustand/shallow'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { SectionProps } from './TrackerSections'

/** A section that re-renders only when the parts of the view that it reads change. */
export function memoizedSection<View, Read extends object>(
  read: (view: View) => Read,
  Body: ComponentType<SectionProps<Read>>,
): ComponentType<SectionProps<View>> {
  const Kept = memo(
    function Kept(props: SectionProps<Read>) {
      useThemeRepaint()
      return <Body {...props} />
    },
    (before, now) => before.hold === now.hold && shallow(before.view, now.view),
  )
  return ({ view, hold }) => <Kept view={read(view)} hold={hold} />
}
