import { storage } from '@/platform/storage'

/** Stores the sign-in session with the rest of the app's data. */
export const sessionStore = {
  getItem: (name: string): Promise<string | null> => storage.get(name),
  setItem: (name: string, text: string): Promise<void> => storage.set(name, text),
  removeItem: (name: string): Promise<void> => storage.remove(name),
}
