/** Whether this is the web app, which runs in a browser, and not the phone app. */
export const isWebApp = false
