/** What a phone keeps while the app is closed. */
export interface Disk {
  /** The rows of the app's one table. */
  texts: Map<string, string>
  files: Map<string, string>
  secrets: Map<string, string>
}

export const createEmptyDisk = (): Disk => ({ texts: new Map(), files: new Map(), secrets: new Map() })

const CREATE = /^PRAGMA journal_mode = WAL; CREATE TABLE IF NOT EXISTS texts /
const READ = /^SELECT ([a-z, ]+) FROM texts WHERE (key = |key IN |substr\(key, 1, \?\) = \? ORDER BY key$)/
const PUT = /^INSERT INTO texts \(key, value\) VALUES \(\?, \?\) ON CONFLICT \(key\) DO UPDATE /
const REMOVE = /^DELETE FROM texts WHERE key = \?$/

/**
 * Simulates the phone's SQLite database, with only the statements that src/platform/storage.ts uses. Any other
 * statement throws an error.
 */
export function simulatedSqliteClasses({ texts }: Disk) {
  let before: [string, string][] = []

  class NativeDatabase {
    async initAsync() {}
    async closeAsync() {}
    async execAsync(source: string) {
      if (source.startsWith('BEGIN')) before = [...texts]
      else if (source === 'ROLLBACK') {
        texts.clear()
        for (const [key, value] of before) texts.set(key, value)
      } else if (source !== 'COMMIT' && !CREATE.test(source)) throw new Error(`unknown: ${source}`)
    }
    async prepareAsync(statement: NativeStatement, source: string) {
      statement.source = source
    }
  }

  class NativeStatement {
    source = ''
    columns: string[] = []
    rows: string[][] = []

    async runAsync(_: unknown, named: Record<string, string> | string[]) {
      const values = Object.values(named)
      const [key, value] = values as [string, string]
      const [, columns, where] = READ.exec(this.source) ?? []
      if (columns) {
        this.columns = columns.split(', ')
        const keys = where!.startsWith('substr')
          ? [...texts.keys()].filter((one) => one.startsWith(value)).sort()
          : values.filter((one) => texts.has(one))
        this.rows = keys.map((one) =>
          this.columns.map((column) => (column === 'key' ? one : texts.get(one)!)),
        )
      } else if (PUT.test(this.source)) texts.set(key, value)
      else if (REMOVE.test(this.source)) texts.delete(key)
      else throw new Error(`unknown: ${this.source}`)
      return { lastInsertRowId: 0, changes: 1, firstRowValues: this.rows.shift() ?? [] }
    }
    async getColumnNamesAsync() {
      return this.columns
    }
    async stepAsync() {
      return this.rows.shift()
    }
    async getAllAsync() {
      return this.rows
    }
    async resetAsync() {}
    async finalizeAsync() {}
  }

  return { NativeDatabase, NativeStatement }
}
