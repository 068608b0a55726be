import type { LoadState } from '@/backend/onceLoader'
import { tr } from '@/i18n/tr'
import { EmptyState } from '@/ui/EmptyState'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SplitPane } from '@/ui/SplitView'
import { HH3DataState } from './DataState'

interface UnitNotLoadedProps {
  embedded: boolean
  /** Load state of the game data; undefined if the data is loaded. */
  load: LoadState | undefined
}

/** Shown if a slot or its unit no longer exists, or if the game data isn't loaded. */
export function UnitNotLoaded({ embedded, load }: UnitNotLoadedProps) {
  const Frame = embedded ? SplitPane : Screen
  const title = tr('Unit Not Loaded')
  return (
    <Frame>
      {!embedded && <ScreenHeader overline={tr('Horus Heresy')} title={title} />}
      {load ? (
        <HH3DataState {...load} />
      ) : (
        <EmptyState accent title={title} text={tr('This slot no longer holds a unit.')} />
      )}
    </Frame>
  )
}
