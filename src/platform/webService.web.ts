/** The web app comes from the service itself, unless a setting names another. */
export const webService: string = process.env.EXPO_PUBLIC_WEB_SERVICE || (globalThis.location?.origin ?? '')
