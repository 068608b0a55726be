export const isWebApp = true
