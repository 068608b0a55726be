import { type ComponentType, memo, useState } from 'react'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { ArrangeSheet } from '@/ui/arrange/ArrangeSheet'
import {
  type Arrangement,
  arrangementToSave,
  keyAtSlot,
  moveBeforeKey,
  normalizeArrangement,
  shownKeys,
} from '@/ui/arrange/arrangement'
import { trackerOrder, useLayoutLock } from '@/ui/arrange/arrangementPrefs'
import { LinkButton } from '@/ui/LinkButton'
import type { SectionProps, TrackerView } from './view'

interface TrackerSection {
  title: string
  Body: ComponentType<SectionProps>
}

interface TrackerSectionsProps<Key extends string> {
  /** Under which the preferences keep the player's order. */
  tracker: string
  /** In their usual order. */
  keys: readonly Key[]
  sections: Readonly<Record<Key, TrackerSection>>
  view: TrackerView
  /** For turning off the scrolling around them. */
  onDragging: (dragging: boolean) => void
}

/** The sections of a tracker in the player's own order, without those that were put away. */
export function TrackerSections<Key extends string>(props: TrackerSectionsProps<Key>) {
  const { tracker, keys, sections, view, onDragging } = props
  const { accent } = useFactionTheme().faction
  const [orders, setOrders] = usePref(trackerOrder)
  const [layoutLocked] = useLayoutLock()
  const [arranging, setArranging] = useState(false)
  const arrangement = normalizeArrangement(orders[tracker], keys)
  const shown = shownKeys(arrangement) as Key[]
  const save = (next: Arrangement) =>
    setOrders((stored) => ({ ...stored, [tracker]: arrangementToSave(next, keys) }))
  return (
    <>
      <ArrangeList
        locked={layoutLocked}
        onDragging={onDragging}
        onMove={(key, slot) => save(moveBeforeKey(arrangement, key, keyAtSlot(shown, key, slot)))}
        items={shown.map((key) => ({
          key,
          node: (hold) => <Section Body={sections[key].Body} view={view} hold={hold} />,
        }))}
      />
      <LinkButton
        small
        quiet
        align="center"
        label={tr('Show or Hide Sections')}
        onPress={() => setArranging(true)}
      />
      <ArrangeSheet
        open={arranging}
        onClose={() => setArranging(false)}
        eyebrow={tr('BATTLE')}
        title={tr('Show or Hide Sections')}
        caption={tr('Switch a section off to put it away. Hold one to move it, here or on the page.')}
        rows={Object.fromEntries(keys.map((key) => [key, { key, title: tr(sections[key].title) }]))}
        keys={keys}
        arrangement={arrangement}
        onChange={save}
        accent={accent}
      />
    </>
  )
}

/** Stays as it is while another one is moved. */
const Section = memo(function Section({
  Body,
  ...props
}: SectionProps & { Body: ComponentType<SectionProps> }) {
  useThemeRepaint()
  return <Body {...props} />
})
