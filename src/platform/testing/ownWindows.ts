import { threadId } from 'node:worker_threads'

/** Test files run in threads of one process, where they would hear each other like windows of one browser. */
const Shared = globalThis.BroadcastChannel

globalThis.BroadcastChannel = class extends Shared {
  constructor(name: string) {
    super(`${name} ${threadId}`)
  }
}
