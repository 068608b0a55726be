import { useInsertionEffect } from 'react'

/**
 * In what is built ahead: React takes that out of the page until it opens. As long as its own styles keep it unseen, it
 * can have its layout before.
 */
export function LaidOut({ of: id }: { of: string }) {
  // Of all effects, these alone run ahead.
  useInsertionEffect(() => {
    queueMicrotask(() => {
      const element = document.getElementById(id)
      if (element?.style.display === 'none') element.style.display = 'flex'
    })
  }, [id])
  return null
}
