import { webService } from './webService'

/** The web service's address as people write it, without "https://". */
export const webHost: string = webService.replace(/^https?:\/\//, '')
