/** Colours the browser's toolbars and scroll bars like the page. */
export function setBrowserTheme(color: string, dark: boolean): void {
  let meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (!meta) {
    meta = document.createElement('meta')
    meta.name = 'theme-color'
    document.head.append(meta)
  }
  meta.content = color
  // Remove the styles of the loading screen (installable.mjs).
  document.getElementById('start')?.remove()
  const { style } = document.documentElement
  style.backgroundColor = color
  style.colorScheme = dark ? 'dark' : 'light'
  try {
    // The page starts with this colour next time (installable.mjs).
    localStorage.setItem('start', color)
  } catch {
    // Some browsers don't allow `localStorage`.
  }
}
