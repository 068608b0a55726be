import { tr } from '@/i18n/tr'
import { Chip } from '@/ui/Chip'
import { useCollection, useEditCollection } from './CollectionProvider'
import { setWant } from './edits'
import { type CollectionTarget, wishFor } from './records'

interface WishChipProps {
  target: CollectionTarget
  /** How many models one press adds to the wish list. */
  count: number
  /** Name of the unit, as it is shown. */
  label: string
  accent: string
}

/** Adds a unit to the wish list, or removes it. */
export function WishChip({ target, count, label, accent }: WishChipProps) {
  const edit = useEditCollection()
  const want = useCollection(({ collection }) => wishFor(collection, target)?.want ?? 0)
  return (
    <Chip
      small
      on={want > 0}
      label={want ? tr('WISHED ×{want}', { want }) : tr('WISH')}
      accessibilityLabel={tr('{label} wishlist', { label })}
      accent={accent}
      onPress={() => edit((now, at) => setWant(now, target, want ? 0 : count, at))}
    />
  )
}
