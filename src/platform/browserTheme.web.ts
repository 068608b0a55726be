/** Colours the browser's bars like the page, those to scroll with, too. */
export function setBrowserTheme(color: string, dark: boolean): void {
  let meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (!meta) {
    meta = document.createElement('meta')
    meta.name = 'theme-color'
    document.head.append(meta)
  }
  meta.content = color
  // The look of the page before the app stood.
  document.getElementById('start')?.remove()
  const { style } = document.documentElement
  style.backgroundColor = color
  style.colorScheme = dark ? 'dark' : 'light'
  try {
    // The page begins with it the next time: installable.mjs.
    localStorage.setItem('start', color)
  } catch {
    // Some browsers keep nothing.
  }
}
