import { type ComponentType, memo } from 'react'
import { shallow } from 'zustand/shallow'
import type { SectionProps as PropsOf } from '@/battle/TrackerSections'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { RoundView, SectionProps } from './view'

/** A section that is drawn from what it reads of the view: a change of anything else doesn't draw it anew. */
export function steadySection<Read extends object>(
  read: (view: RoundView) => Read,
  Body: ComponentType<PropsOf<Read>>,
): ComponentType<SectionProps> {
  const Kept = memo(
    function Kept(props: PropsOf<Read>) {
      useThemeRepaint()
      return <Body {...props} />
    },
    (before, now) => before.hold === now.hold && shallow(before.view, now.view),
  )
  return ({ view, hold }) => <Kept view={read(view)} hold={hold} />
}
