/** The web app uses the service that it was loaded from, unless a setting names another. */
export const webService: string = process.env.EXPO_PUBLIC_WEB_SERVICE || (globalThis.location?.origin ?? '')
