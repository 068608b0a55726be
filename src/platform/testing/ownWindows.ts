import { threadId } from 'node:worker_threads'

/**
 * Gives each test file its own channels: test files run in threads of one process, and would receive each other's
 * messages like windows of one browser.
 */
const Shared = globalThis.BroadcastChannel

globalThis.BroadcastChannel = class extends Shared {
  constructor(name: string) {
    super(`${name} ${threadId}`)
  }
}
