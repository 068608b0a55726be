import type { ReactNode } from 'react'
import { tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { CollapsibleGroup, type useCollapsedGroups } from '@/ui/Collapsible'
import type { HoldHandlers } from '@/ui/Panel'
import {
  MY_ORDER,
  type Section,
  type UnitWithAttachments,
  unitWithAttachmentsKey,
} from '@/w40k/lists/listItems'

interface FamilySectionsProps {
  sections: readonly Section[]
  /** While the player searches, all sections are open and nothing can be moved. */
  searching: boolean
  folds: ReturnType<typeof useCollapsedGroups>
  renderFamily: (family: UnitWithAttachments, hold?: HoldHandlers) => ReactNode
  /** Whether units can't be dragged to another place. */
  locked: boolean
  onDragging: (dragging: boolean) => void
  /**
   * Called when a family (a unit with those attached to it) is dropped. `slot` is the number of other families above
   * it.
   */
  onMove: (key: string, slot: number) => void
}

/** The units of a list, by role or in the player's own order. */
export function UnitListSections(props: FamilySectionsProps) {
  const { sections, searching, folds, renderFamily, locked, onDragging, onMove } = props
  return sections.map(([label, families]) =>
    label === MY_ORDER && !searching ? (
      <ArrangeList
        key={label}
        gap={Spacing.two}
        items={families.map((family) => ({
          key: unitWithAttachmentsKey(family),
          node: (hold: HoldHandlers) => renderFamily(family, hold),
        }))}
        locked={locked}
        onDragging={onDragging}
        onMove={onMove}
      />
    ) : (
      <CollapsibleGroup
        key={label}
        label={tr(label)}
        count={families.flat().length}
        open={searching || folds.isOpen(label)}
        onToggle={() => folds.toggle(label)}
      >
        {families.map((family) => renderFamily(family))}
      </CollapsibleGroup>
    ),
  )
}
