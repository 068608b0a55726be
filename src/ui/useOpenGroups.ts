import { useMemo, useState } from 'react'
import { toggled } from '@/basics/toggled'

/** The groups of a page whose content is shown: that of the active item, and those that the player opens. */
export function useOpenGroups(active: string | undefined) {
  const [open, setOpen] = useState<ReadonlySet<string>>(() => new Set(active ? [active] : []))
  const [lastActive, setLastActive] = useState(active)
  if (active !== lastActive) {
    setLastActive(active)
    if (active) setOpen(new Set([...open, active]))
  }
  return useMemo(
    () => ({
      isOpen: (id: string) => open.has(id),
      toggle: (id: string) => setOpen((now) => toggled(now, id)),
    }),
    [open],
  )
}
