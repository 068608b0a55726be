/*
 * Starts Chromium as a child process and drives it over its DevTools socket. The address is read
 * from the browser's error output, and then all commands share one WebSocket. Each command carries
 * a number by which its answer is found again. A page gets its own browser context and session,
 * and its commands differ from browser-wide ones only by the session id.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import WebSocket from 'ws'
import { findChromium } from '../workshop/chromium.mjs'

/**
 * Resolves with the result of a DevTools command, and rejects with the method's name when the
 * browser answers with an error.
 */
type Send = (method: string, params?: object) => Promise<Record<string, unknown>>

export interface BarePage {
  send: Send
  /** Runs an expression in the page and returns its value. */
  ask(expression: string): Promise<unknown>
  close(): Promise<void>
}

/**
 * A browser without Playwright, whose inspector makes the browser parse each script a second time. A start on a
 * player's phone never does that.
 */
export async function startBareBrowser() {
  // A fresh profile for every start, so nothing cached by an earlier browser speeds this one up.
  // It is deleted in close().
  const profile = mkdtempSync(join(tmpdir(), 'quorvel-start-'))
  const flags = ['--headless=new', '--no-first-run', '--no-sandbox', '--disable-background-networking']
  const browser = spawn(findChromium()!, [
    ...flags,
    '--remote-debugging-port=0',
    `--user-data-dir=${profile}`,
  ])
  const address = await new Promise<string>((resolve, reject) => {
    // Output arrives in pieces, so it is collected, and it also explains a failed start. An exit
    // after the address was found changes nothing, as the promise is already settled.
    let told = ''
    browser.stderr.on('data', (text) => {
      told += text
      const found = /DevTools listening on (\S+)/.exec(told)?.[1]
      if (found) resolve(found)
    })
    browser.on('exit', () => reject(new Error(`the browser did not start: ${told}`)))
  })
  const socket = new WebSocket(address)
  // Sending on a socket that is still connecting throws an error.
  await new Promise((resolve) => socket.once('open', resolve))
  const waiting = new Map<number, (answer: { result?: object; error?: { message: string } }) => void>()
  socket.on('message', (text) => {
    const answer = JSON.parse(String(text))
    // Events from the browser carry no id, so they match no entry and are dropped.
    waiting.get(answer.id)?.(answer)
    waiting.delete(answer.id)
  })
  let calls = 0
  const sendTo =
    (sessionId?: string): Send =>
    (method, params = {}) =>
      new Promise((resolve, reject) => {
        const id = ++calls
        // The callback is stored before the command is sent, so an answer cannot come too early.
        waiting.set(id, ({ result, error }) =>
          error ? reject(new Error(`${method}: ${error.message}`)) : resolve({ ...result }),
        )
        // JSON leaves out an undefined sessionId, and the command then goes to the browser as a
        // whole.
        socket.send(JSON.stringify({ id, method, params, sessionId }))
      })
  const whole = sendTo()

  return {
    /** A page with a storage of its own. */
    async page(): Promise<BarePage> {
      const { browserContextId } = await whole('Target.createBrowserContext')
      const { targetId } = await whole('Target.createTarget', {
        url: 'about:blank',
        browserContextId,
        width: 390,
        height: 844,
      })
      // With "flatten" the session's messages travel over the same socket, marked by their session
      // id.
      const { sessionId } = await whole('Target.attachToTarget', { targetId, flatten: true })
      const send = sendTo(String(sessionId))
      return {
        send,
        async ask(expression) {
          const { result } = await send('Runtime.evaluate', { expression, returnByValue: true })
          return (result as { value?: unknown }).value
        },
        // Disposing of the context closes the page and drops its storage.
        close: async () => void (await whole('Target.disposeBrowserContext', { browserContextId })),
      }
    },
    async close() {
      // Listening starts before the command, or a quick exit could be missed.
      const ended = new Promise((resolve) => browser.once('exit', resolve))
      // The browser may quit before it answers, so the exit is awaited and not this reply.
      void whole('Browser.close').catch(() => {})
      await ended
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
