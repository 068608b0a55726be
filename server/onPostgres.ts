import { vi } from 'vitest'

/** With TEST_DATABASE_URL set, all test servers without a folder keep their data in that PostgreSQL. */
vi.mock('./database.ts', async (original) => {
  const embedded = await original<typeof import('./database.ts')>()
  const openDatabase = async (folder?: string) =>
    folder ? embedded.openDatabase(folder) : (await import('./testDatabases.ts')).openDatabaseCopy()
  return { ...embedded, openDatabase }
})
