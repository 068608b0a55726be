import { threadId } from 'node:worker_threads'

/**
 * Separates the channels of test files: they run in threads of one process, and would hear each other like windows of
 * one browser.
 */
const Shared = globalThis.BroadcastChannel

globalThis.BroadcastChannel = class extends Shared {
  constructor(name: string) {
    super(`${name} ${threadId}`)
  }
}
