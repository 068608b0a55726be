export async function reloadApp(): Promise<void> {
  // Without a connection the browser would put its own error page in the app's place, unless it keeps the app.
  if (!navigator.onLine && !navigator.serviceWorker?.controller)
    throw new Error('Offline: the page cannot be loaded again')
  window.location.reload()
}
