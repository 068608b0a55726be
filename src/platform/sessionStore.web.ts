import { storage } from '@/platform/storage'

/** Keeps the sign-in session where browsers keep the site's data. */
export const sessionStore = {
  getItem: (name: string): Promise<string | null> => storage.get(name),
  setItem: (name: string, text: string): Promise<void> => storage.set(name, text),
  removeItem: (name: string): Promise<void> => storage.remove(name),
}
