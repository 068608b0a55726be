import { createMemoryStore } from './memoryStore'

/** What `@/platform/storage` is in unit tests. */
export const storage = createMemoryStore()
