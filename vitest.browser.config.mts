import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** The screen tests drive a real browser against the built app and the embedded backend. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    include: ['e2e/**/*.spec.ts'],
    testTimeout: 180_000,
    hookTimeout: 180_000,
    // A busy machine takes its time to draw a page.
    expect: { poll: { timeout: 15_000 } },
    // The files share nothing but code, which takes seconds to load.
    isolate: false,
    // Each file starts a database, which does too little there to be worth optimising.
    execArgv: ['--liftoff-only'],
    // A test that needs a second attempt is told in the report.
    retry: process.env.CI ? 1 : 0,
    globalSetup: 'server/testSetup.ts',
  },
})
