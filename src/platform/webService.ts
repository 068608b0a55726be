/** The address of the product's web service: content packs, data packs and links to lists. Without "/" at its end. */
export const webService: string = process.env.EXPO_PUBLIC_WEB_SERVICE ?? ''
