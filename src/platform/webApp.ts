/** Whether the app runs as a page of the web service. */
export const isWebApp = false
