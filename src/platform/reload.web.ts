export async function reloadApp(): Promise<void> {
  // Offline, the browser would show its own error page instead of the app, unless a service worker has stored the app.
  if (!navigator.onLine && !navigator.serviceWorker?.controller)
    throw new Error('Offline: the page cannot be loaded again')
  window.location.reload()
}
