import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { onTestFinished } from 'vitest'

/** Key under which the protocol returns an element: https://www.w3.org/TR/webdriver2/#elements */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf'

/** How long a busy machine may take until something shows. */
const PATIENCE_MS = 30_000

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

/** Starts WebKit, the engine of Safari, for one test, with its own virtual screen and an empty storage. */
export async function startWebKit() {
  const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] })
  onTestFinished(() => void screen.kill())
  const [display] = await once(screen.stdout, 'data')
  const port = await freePort()
  const env = { ...process.env, DISPLAY: `:${display}`.trim() }
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { env, stdio: 'ignore' })
  onTestFinished(() => void driver.kill())

  async function call(method: string, path: string, body?: object) {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: JSON.stringify(body) })
    const { value } = await answer.json()
    if (!answer.ok) throw new Error(`${value.error} ${value.message}`)
    return value
  }
  while (!(await call('GET', '/status').catch(() => null))) await pause(50)
  const { sessionId } = await call('POST', '/session', { capabilities: {} })
  const session = `/session/${sessionId}`
  onTestFinished(() => call('DELETE', session))

  /** Waits for an element to appear. */
  async function find(path: string): Promise<string> {
    for (const end = Date.now() + PATIENCE_MS; ; await pause(50)) {
      try {
        const found = await call('POST', `${session}/element`, { using: 'xpath', value: path })
        return `${session}/element/${found[ELEMENT]}`
      } catch (error) {
        if (Date.now() > end) throw new Error(`${path} didn't come`, { cause: error })
      }
    }
  }

  return {
    go: (url: string) => call('POST', `${session}/url`, { url }),
    /** Runs a function in the page, and awaits its result. */
    run: <Args extends unknown[], T>(work: (...args: Args) => T, ...args: Args): Promise<Awaited<T>> =>
      call('POST', `${session}/execute/sync`, { script: `return (${work})(...arguments)`, args }),
    sees: (text: string) => find(`//*[text()="${text}"]`),
    press: async (name: string) =>
      call('POST', `${await find(`//button[normalize-space()="${name}"]`)}/click`, {}),
    type: async (field: string, text: string) =>
      call('POST', `${await find(`//*[@placeholder="${field}"]`)}/value`, { text }),
    /** Does something in a second window, and comes back to this one. */
    async aside(work: () => Promise<unknown>) {
      const here = await call('GET', `${session}/window`)
      await call('POST', `${session}/window`, await call('POST', `${session}/window/new`, {}))
      await work()
      await call('POST', `${session}/window`, { handle: here })
    },
  }
}
