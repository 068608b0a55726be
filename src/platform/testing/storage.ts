import { createMemoryStore } from './memoryStore'

/** Replaces `@/platform/storage` in unit tests. */
export const storage = createMemoryStore()
