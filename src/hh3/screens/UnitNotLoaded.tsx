import type { LoadState } from '@/backend/onceLoader'
import { tr } from '@/i18n/tr'
import { EmptyState } from '@/ui/EmptyState'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SplitPane } from '@/ui/SplitView'
import { HH3DataState } from './DataState'

interface UnitNotLoadedProps {
  embedded: boolean
  /** The load state of the game data, if that is what is missing. */
  load: LoadState | undefined
}

/** Shown in place of a slot that the force no longer has, or whose unit is gone. */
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
