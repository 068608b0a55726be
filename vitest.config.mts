import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

// Test in a time zone where a player's day ends at another time than the records' day in UTC.
process.env.TZ = 'America/New_York'

export default defineConfig({
  resolve: {
    alias: [
      {
        find: '@/platform/storage',
        replacement: fileURLToPath(new URL('./src/platform/testing/storage.ts', import.meta.url)),
      },
      {
        find: /^@\/w40k\/data\/(packed\w+)$/,
        replacement: `${fileURLToPath(new URL('./src/w40k/data/', import.meta.url))}$1.ts`,
      },
      { find: /^@\//, replacement: fileURLToPath(new URL('./src/', import.meta.url)) },
      { find: /^react-native$/, replacement: 'react-native-web' },
    ],
    extensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'true' },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'server/**/*.test.ts', 'tools/**/*.test.ts'],
    // Threads start faster than processes.
    pool: 'threads',
    setupFiles: [
      'src/platform/testing/ownWindows.ts',
      ...(process.env.TEST_DATABASE_URL ? ['server/onPostgres.ts'] : []),
    ],
    server: { deps: { inline: [/react-native/] } },
    globalSetup: 'server/testSetup.ts',
    // A slow or busy machine takes its time.
    testTimeout: 120_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 15_000 } },
  },
})
