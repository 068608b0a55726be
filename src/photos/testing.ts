import type { PhotoFiles } from '@/platform/photoFiles'

export interface MemoryFiles extends PhotoFiles {
  /** The folder: bytes by file name. */
  folder: Map<string, Uint8Array>
  /** Pictures that the player can pick, by address. */
  picks: Map<string, Uint8Array>
  fail: boolean
}

/** A folder of photos for tests. Its files look old, so unused ones are deleted at the next start. */
export function memoryFiles(): MemoryFiles {
  const folder = new Map<string, Uint8Array>()
  const picks = new Map<string, Uint8Array>()
  const address = (name: string) => (folder.has(name) ? `file:${name}` : undefined)
  const files: MemoryFiles = {
    folder,
    picks,
    fail: false,
    address,
    original: address,
    async open() {},
    async copy(from, name) {
      const bytes = picks.get(from) ?? folder.get(from.slice(5))
      if (files.fail || !bytes) throw new Error('the file cannot be copied')
      folder.set(name, bytes)
      return bytes.length
    },
    async write(name, bytes) {
      folder.set(name, bytes)
    },
    read: async (name) => folder.get(name) ?? null,
    async remove(name) {
      folder.delete(name)
    },
    async removeAll() {
      folder.clear()
    },
    list: async () => [...folder.keys()].map((name) => ({ name, at: 0 })),
  }
  return files
}
