/**
 * The address of the app's web service, without a "/" at its end. It has content packs, data packs and links to lists.
 */
export const webService: string = process.env.EXPO_PUBLIC_WEB_SERVICE ?? ''
