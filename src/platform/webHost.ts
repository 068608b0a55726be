import { webService } from './webService'

/** The web service as it is printed and typed. */
export const webHost: string = webService.replace(/^https?:\/\//, '')
