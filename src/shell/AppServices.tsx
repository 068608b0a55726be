import { useEffect, useState } from 'react'
import { lateAddition } from '@/ui/lateAddition'

/** The first screen and what it still fetches go first. */
const LATER_MS = 3000

const LateServices = lateAddition(() => import('./lateServices'))

/** What the app does beside its pages: new versions, and the word to the service that it is in use. */
export function AppServices() {
  const [due, setDue] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), LATER_MS)
    return () => clearTimeout(timer)
  }, [])
  return due && <LateServices />
}
