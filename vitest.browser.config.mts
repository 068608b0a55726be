import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** The screen tests drive a real browser against the built app and the embedded backend. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['e2e/**/*.spec.ts'],
    testTimeout: 180_000,
    hookTimeout: 180_000,
    // On a busy machine, pages take longer to render.
    expect: { poll: { timeout: 15_000 } },
    // Let the test files share their loaded code, which takes seconds to load. They share nothing else.
    isolate: false,
    // Don't optimise WebAssembly: each file starts a database, which does too little for that to pay off.
    execArgv: ['--liftoff-only'],
    // The report names tests that needed a second attempt.
    retry: process.env.CI ? 1 : 0,
    globalSetup: 'server/testSetup.ts',
  },
})
