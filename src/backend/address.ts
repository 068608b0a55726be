import { webService } from '@/platform/webService'

/** The web app uses the server that it was loaded from as its backend, unless a setting names another. */
export const address = process.env.EXPO_PUBLIC_BACKEND_URL || webService || 'http://localhost:4300'
