import { useState } from 'react'

type Task = () => void

/**
 * Delays tasks that show something until the modal over the page has gone: the page schedules them, closes the modal,
 * and passes `flush` as the modal's `onDismiss`.
 */
export function usePresentAfterModal(): { schedule: (task: Task) => void; flush: () => void } {
  const [queue] = useState(createQueue)
  return queue
}

function createQueue() {
  let tasks: Task[] = []
  return {
    schedule(task: Task) {
      tasks.push(task)
    },
    flush() {
      const due = tasks
      tasks = []
      for (const task of due) task()
    },
  }
}
