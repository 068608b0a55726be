import { webService } from '@/platform/webService'

/** The server that the web app comes from carries the backend too, unless a setting names another. */
export const address = process.env.EXPO_PUBLIC_BACKEND_URL || webService || 'http://localhost:4300'
