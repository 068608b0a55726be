import { useRef, useState } from 'react'

/** Runs one change at a time for each id: a second press does nothing while the first change is running. */
export function useBusy() {
  const running = useRef(new Set<string>())
  const [busy, setBusy] = useState<ReadonlySet<string>>(running.current)
  const show = () => setBusy(new Set(running.current))
  return {
    isBusy: (id: string) => busy.has(id),
    async run(id: string, work: () => Promise<void>): Promise<void> {
      if (running.current.has(id)) return
      running.current.add(id)
      show()
      try {
        await work()
      } finally {
        running.current.delete(id)
        show()
      }
    },
  }
}
