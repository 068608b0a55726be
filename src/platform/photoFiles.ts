import { Directory, File, Paths } from 'expo-file-system'

/** The files of the player's own pictures, which are all in one folder. */
export interface PhotoFiles {
  /**
   * Copies a file and returns its size in bytes. For display, browsers also store a smaller version of about `edge`
   * pixels.
   */
  copy(from: string, name: string, edge: number): Promise<number>
  write(name: string, bytes: Uint8Array, edge: number): Promise<void>
  /** Null if the file can't be read. */
  read(name: string): Promise<Uint8Array | null>
  /** Does nothing if the file is missing. */
  remove(name: string): Promise<void>
  removeAll(): Promise<void>
  /** The names of all files with the time when each was written. */
  list(): Promise<{ name: string; at: number }[]>
  /** Loads files, so that `address` and `original` can return their URIs. */
  open(names: readonly string[]): Promise<void>
  /** The URI from which to draw a picture. */
  address(name: string): string | undefined
  /** The URI of the original file, in full size. */
  original(name: string): string | undefined
}

const folder = () => new Directory(Paths.document, 'unit-photos')
const place = (name: string) => new File(folder(), name)

/** The path for a new file. Creates the folder with the first picture. */
function newPlace(name: string): File {
  folder().create({ intermediates: true, idempotent: true })
  return place(name)
}

// The original file also serves for small pictures: the system itself reads a large file in a smaller size.
const address = (name: string) => place(name).uri

export const photoFiles: PhotoFiles = {
  address,
  original: address,
  async open() {},
  async copy(from, name) {
    const file = newPlace(name)
    await new File(from).copy(file, { overwrite: true })
    return file.size ?? 0
  },
  async write(name, bytes) {
    newPlace(name).write(bytes)
  },
  read: (name) =>
    place(name)
      .bytes()
      .catch(() => null),
  async remove(name) {
    const file = place(name)
    if (file.exists) file.delete()
  },
  async removeAll() {
    if (folder().exists) folder().delete()
  },
  async list() {
    if (!folder().exists) return []
    return folder()
      .list()
      .flatMap((entry) =>
        entry instanceof File ? { name: entry.name, at: entry.modificationTime ?? Date.now() } : [],
      )
  },
}
